// Who may use the screen: the person first.
#include "screen/ScreenBench.h"

namespace orvane {

// The tests set the simulated desktop by hand, with input.idle as the time the person has been at
// rest, and then look at who is in front. Where await is given desktop.clock, simulated time
// passes while the task is pending, so a wait of 20 s can be measured exactly.
class FocusTest : public ScreenBench {
protected:
    // Hands back the task without awaiting it, so that a test can look at the pending request,
    // answer it or change the idle time before it takes the result.
    Task<bool> ask() { return screen.arbitrator.awaitUserYield("Mail", "type text", scope); }
    // The lambda is no coroutine itself. It passes on the task of describe(), which hangs on the
    // fixture and not on the captures of a lambda.
    std::function<Task<QString>()> work = [this]() -> Task<QString> { return describe(); };
    // Puts what holds during the loan into one string: "Chat with keys" means that Chat was in
    // front and that input could be posted while the work ran. Some app has to be in front, since
    // inFront() is dereferenced unchecked.
    Task<QString> describe() {
        co_return desktop.apps.inFront()->name + (screen.arbitrator.canPostGlobalInput() ? " with keys" : "");
    }
};

TEST_F(FocusTest, APersonAtRestIsNotAsked) {
    // Five seconds of rest are enough for a yes without a question, so no request is left pending.
    desktop.input.idle = 5s;
    EXPECT_TRUE(await(ask()));
    EXPECT_FALSE(screen.arbitrator.pendingRequest().get());
}

TEST_F(FocusTest, ABusyPersonDecidesRestsOrIsLeftAlone) {
    desktop.input.idle = 500ms;
    auto& arbitrator = screen.arbitrator;
    // Nobody has asked yet. If this answer were kept, the first ask() below could finish at once
    // and leave no request for the ASSERT to find.
    arbitrator.allowPending();
    for (bool allows : {true, false}) {
        auto asked = ask();
        settle();
        // The request exists once settle() has let the task run up to its question. ASSERT stops
        // the test here because the next line dereferences the pointer.
        ASSERT_TRUE(arbitrator.pendingRequest().get());
        EXPECT_EQ(arbitrator.pendingRequest().get()->targetAppName, "Mail");
        allows ? arbitrator.allowPending() : arbitrator.denyPending();
        EXPECT_EQ(await(std::move(asked), desktop.clock), allows);
        EXPECT_FALSE(arbitrator.pendingRequest().get());
    }
    // Nobody answers this time. The task ends by itself after exactly 20 s on the simulated clock,
    // and silence counts as a no.
    auto before = desktop.clock.steady();
    EXPECT_FALSE(await(ask(), desktop.clock)) << "the earlier answers count for nothing";
    EXPECT_EQ(desktop.clock.steady() - before, 20s);
    // The time spent waiting for the person is also booked on the scope. The total may hold
    // earlier waits too, hence at least 20 s and not exactly.
    EXPECT_GE(scope->waits.total(), 20s) << "no tool pays for it";

    auto asked = ask();
    settle();
    // The question is already up when the rest grows from 500 ms to 3 s. That alone settles it
    // with a yes, without a call of allowPending().
    desktop.input.idle = 3s;
    EXPECT_TRUE(await(std::move(asked), desktop.clock));
}

TEST_F(FocusTest, TheFocusIsLentAndGivenBack) {
    // Opening Notes puts it in front, so it plays the app of the person. The first running app is
    // Chat, the one the focus is borrowed for.
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    auto borrow = [&] {
        return await(screen.arbitrator.withTemporaryFocus<QString>({.app = chat}, work, scope),
                     desktop.clock);
    };
    EXPECT_EQ(borrow(), "Chat with keys");
    EXPECT_EQ(desktop.apps.inFront(), &notes);

    // The person is active and nobody answers the request, so the loan fails with FocusError and
    // Notes is still in front.
    desktop.input.idle = 0s;
    EXPECT_THROW(borrow(), FocusError);
    EXPECT_EQ(desktop.apps.inFront(), &notes);

    // It is given back after a failure too, but not to somebody who has left.
    desktop.input.idle = 1h;
    // Without a co_ keyword this is a plain function, so it throws while it is being called and
    // not from the awaited task. The focus has to come back on that path as well.
    std::function<Task<QString>()> fails = []() -> Task<QString> { throw Error("no"); };
    EXPECT_THROW(
        await(screen.arbitrator.withTemporaryFocus<QString>({.app = chat}, fails, scope), desktop.clock),
        Error);
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

TEST_F(FocusTest, AnAppThatComesForwardOnceMoreDoesNotKeepTheKeyboard) {
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    Subscription again;
    auto coming = desktop.apps.activated.connect([&](const App& now) {
        // The first activation of an app other than Chat is Notes getting the focus back. Chat
        // then pushes itself forward 10 ms later, and holding the subscription keeps a second
        // timer from being set.
        bool isFirst = now != chat && !again;
        if (isFirst) again = desktop.clock.after(10ms, [&] { desktop.apps.bringToFront(&app); });
    });
    await(screen.arbitrator.withTemporaryFocus<QString>({.app = chat}, work, scope), desktop.clock);
    // Chat was in front again after the return, so the arbitrator has to go on watching for a
    // while once it has given the focus back.
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

TEST_F(FocusTest, NothingIsPressedWhereThePersonGoesInThatVeryMoment) {
    // Form is opened before Notes so that Notes is in front at the start. Ending at Form then
    // can't be mistaken for an ordinary return to Notes.
    auto& form = desktop.apps.open({.name = "Form"});
    desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    // Form takes the front inside the very signal that reports Chat as activated, which is before
    // the work could begin.
    auto leaving = desktop.apps.activated.connect([&](const App& app) {
        if (app == chat) desktop.apps.bringToFront(&form);
    });
    bool worked = false;
    // The cast to void lets a single co_return make the assignment and turn the lambda into a
    // coroutine. The flag shows whether the work was started at all, which the exception alone
    // would not tell.
    std::function<Task<>()> press = [&worked]() -> Task<> { co_return void(worked = true); };
    EXPECT_THROW(
        await(screen.arbitrator.withTemporaryFocus<void>({.app = chat}, press, scope), desktop.clock),
        FocusError);
    EXPECT_FALSE(worked);
    EXPECT_EQ(desktop.apps.inFront(), &form);
}

TEST_F(FocusTest, WhoGoesElsewhereDuringTheWorkIsFoundThere) {
    auto& form = desktop.apps.open({.name = "Form"});
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    // Its dialog comes to the front by itself.
    std::function<Task<>()> work = [&]() -> Task<> {
        // Form comes forward and Chat is activated again, so Chat is in front when the work ends,
        // in both runs. What differs between the runs is the idle time.
        desktop.apps.bringToFront(&form);
        desktop.apps.activate(chat, {});
        co_return;
    };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat}, work, scope), desktop.clock);
    EXPECT_EQ(desktop.apps.inFront(), &notes) << "nobody called the form";

    std::function<Task<>()> call = [&]() -> Task<> {
        // The same steps now happen while the person is active, so the move to Form counts as
        // theirs and the loan ends there instead of at Notes.
        desktop.input.idle = 0s;
        return work();
    };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat}, call, scope), desktop.clock);
    EXPECT_EQ(desktop.apps.inFront(), &form);
}

TEST_F(FocusTest, WhoGoesOnWhileTheirWindowComesBackIsNotFetched) {
    auto& form = desktop.apps.open({.name = "Form"});
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    std::optional<Subscription> going;
    auto leaving = desktop.apps.activated.connect([&](const App& now) {
        // This fires when Notes gets the focus back, and 30 ms later the person moves on to Form.
        // Unlike Chat pushing itself forward after a loan, another app coming forward at that
        // point is left in front.
        if (now.name == notes.name && !going)
            going = desktop.clock.after(30ms, [&] { desktop.apps.bringToFront(&form); });
    });
    std::function<Task<>()> work = []() -> Task<> { co_return; };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat}, work, scope), desktop.clock);
    EXPECT_EQ(desktop.apps.inFront(), &form);
}

TEST_F(FocusTest, ThePersonsWindowsAreSparedWhileTheAppIsInFront) {
    auto page = app.window().id, form = desktop.apps.openWindow(app, "Form").id;
    auto notes = desktop.apps.open({.name = "Notes"}).window().id;
    auto chat = desktop.apps.running().front();
    std::vector<quint64> spared;
    // The list is copied while the work runs, because it is empty again once the loan is over.
    std::function<Task<>()> work = [&]() -> Task<> { co_return void(spared = desktop.input.spared); };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat, .window = page}, work, scope),
          desktop.clock);
    // Sorting makes the order of the list irrelevant. The expected vector has to ascend too, which
    // holds as long as the window opened first, form, has the lower id. The target window page is
    // not in it, though form belongs to the same app.
    std::ranges::sort(spared);
    EXPECT_EQ(spared, (std::vector{form, notes}));
    EXPECT_TRUE(desktop.input.spared.empty());
}

// Some window managers look at each turn of the wheel first, and then bring forward what it turned over.
TEST_F(FocusTest, NoPressIsStillOnItsWayWhenTheFocusIsGivenBack) {
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    Duration looked{};
    std::function<Task<>()> turn = [&]() -> Task<> {
        // The work ends with its press still under way, and 20 ms later the window manager is done
        // looking at it.
        desktop.input.isPressPending = true;
        looked = desktop.clock.steady() + 20ms;
        co_return;
    };
    // Stands in for the plain clock as what await runs. Each pass moves time to the next timer,
    // and once the 20 ms are over it clears the press and brings Chat forward. A focus given back
    // earlier than that would have Chat come up over Notes.
    auto pass = [&] {
        if (auto next = desktop.clock.nextTimer()) desktop.clock.advance(*next);
        if (desktop.clock.steady() < looked || !desktop.input.isPressPending) return;
        desktop.input.isPressPending = false;
        desktop.apps.bringToFront(&app);
    };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat}, turn, scope), pass);
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

TEST_F(FocusTest, ADialogThatClosesDuringTheWorkLeavesThePersonWhereTheyAre) {
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    auto main = app.window().id;
    desktop.apps.openWindow(app, "Open File").owner = main;
    // Notes is put in front explicitly after the dialog was opened, so it is where the person is
    // when the loan begins.
    desktop.apps.bringToFront(&notes);
    std::function<Task<>()> escape = [&]() -> Task<> {
        // The target window itself vanishes during the work and its app comes forward with what is
        // left. Neither may keep the loan from ending at Notes.
        std::erase_if(app.windows, [](const SimulatedWindow& one) { return one.title == "Open File"; });
        desktop.apps.bringToFront(&app);
        co_return;
    };
    auto all = desktop.apps.all();
    auto dialog = std::ranges::find(all, "Open File", &Window::title);
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat, .window = dialog->id}, escape, scope),
          desktop.clock);
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

TEST_F(FocusTest, AnAppThatClosesLeavesThePersonWhereTheyWere) {
    auto& form = desktop.apps.open({.name = "Form"});
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    std::function<Task<>()> discard = [&]() -> Task<> {
        // The borrowed app ends and the desktop picks Form as the next one. The person has not
        // touched anything, so Notes is still the place to return to.
        desktop.apps.end(app);
        desktop.apps.bringToFront(&form);
        co_return;
    };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat}, discard, scope), desktop.clock);
    EXPECT_EQ(desktop.apps.inFront(), &notes) << "the desktop chose the form";
}

TEST_F(FocusTest, KeysDoNotWaitForAPressThatOpensAQuestionBehindThem) {
    desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    bool isFree = false;
    std::function<Task<>()> press = [&]() -> Task<> {
        co_await desktop.clock.sleep(5s);
        // Read five seconds into a press that has not returned yet: Chat is kept behind, and the
        // keys of the person are no longer held.
        isFree = desktop.apps.keptBehind == chat.pid && !desktop.input.isHolding;
    };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat, .staysBehind = true}, press, scope),
          desktop.clock);
    EXPECT_TRUE(isFree);
}

TEST_F(FocusTest, OnlyMenusOfTheAppAreClosedAfterAPressBehindThePerson) {
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    std::function<Task<>()> press = []() -> Task<> { co_return; };
    for (auto [owner, stays] : {std::pair(notes.pid, true), {chat.pid, false}}) {
        await(screen.arbitrator.withTemporaryFocus<void>({.app = chat, .staysBehind = true}, press, scope),
              desktop.clock);
        // The menu opens after the loan has ended. Within the second that follows, one owned by
        // Chat has to be closed and one owned by Notes left alone.
        desktop.input.menuOwner = owner;
        desktop.input.isMenuOpen = true;
        await(desktop.clock.sleep(1s), desktop.clock);
        EXPECT_EQ(std::exchange(desktop.input.isMenuOpen, false), stays);
    }
}

TEST_F(FocusTest, AMenuThatIsReadLongGivesWayToWhoTypesMeanwhile) {
    desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    bool wasOpen = false, gaveWay = false;
    std::function<Task<>()> read = [&]() -> Task<> {
        desktop.input.isMenuOpen = true;
        co_await desktop.clock.sleep(2s);
        // Two seconds of an open menu are fine while nobody types. Once keys have been waiting for
        // 4 s, the menu has to be gone within the next second.
        wasOpen = desktop.input.isMenuOpen;
        desktop.input.keysWait = 4s;
        co_await desktop.clock.sleep(1s);
        gaveWay = !desktop.input.isMenuOpen;
    };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat, .staysBehind = true}, read, scope),
          desktop.clock);
    EXPECT_TRUE(wasOpen);
    EXPECT_TRUE(gaveWay);
}

TEST_F(FocusTest, LongWorkGivesWayToWhoTypesMeanwhile) {
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    bool wasFree = false, gaveWay = false;
    std::function<Task<>()> work = [&]() -> Task<> {
        co_await desktop.clock.sleep(20s);
        wasFree = screen.arbitrator.canPostGlobalInput();
        desktop.input.idle = 0s;
        desktop.input.keysWait = 4s;
        co_await desktop.clock.sleep(2s);
        // Looked at from inside the work, since Notes would be in front after the loan anyway.
        // Giving way means three things: Notes is back, no input is held, and the work may no
        // longer post any.
        gaveWay = desktop.apps.inFront() == &notes && !desktop.input.isHolding
                  && !screen.arbitrator.canPostGlobalInput();
    };
    await(screen.arbitrator.withTemporaryFocus<void>({.app = chat}, work, scope), desktop.clock);
    EXPECT_TRUE(wasFree) << "as long as they type nothing";
    EXPECT_TRUE(gaveWay);
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

// As on Wayland.
TEST_F(FocusTest, WhereNoKeyCanWaitOrvaneIsGoneWithTheFirst) {
    auto& notes = desktop.apps.open({.name = "Notes"});
    auto chat = desktop.apps.running().front();
    bool gaveWay = false;
    auto type = [&] {
        desktop.input.idle = 0s;
        // The longest wait there is, so the arbitrator has to yield at once: the work looks after
        // 50 ms, not after seconds.
        desktop.input.keysWait = Duration::max();
    };
    std::function<Task<>()> work = [&]() -> Task<> {
        type();
        co_await desktop.clock.sleep(50ms);
        gaveWay = desktop.apps.inFront() == &notes && !screen.arbitrator.canPostGlobalInput();
    };
    auto borrow = [&] {
        await(screen.arbitrator.withTemporaryFocus<void>({.app = chat}, work, scope), desktop.clock);
    };
    borrow();
    EXPECT_TRUE(gaveWay);

    // Before the work has begun it does not begin.
    gaveWay = false;
    // type() has left both values at their extremes. They are reset so that the second loan gets
    // as far as activating Chat, and the typing begins there.
    desktop.input.idle = 1h;
    desktop.input.keysWait = 0s;
    auto typing = desktop.apps.activated.connect([&](const App& app) {
        if (app == chat) type();
    });
    EXPECT_THROW(borrow(), FocusError);
    EXPECT_FALSE(gaveWay);
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

TEST_F(FocusTest, ClicksAndKeysGoToTheAppOfTheRequestOrNowhere) {
    app.window().elements = {{.role = Role::button, .title = "Like"},
                             {.role = Role::textField, .title = "Name"}};
    int presses = 0;
    app["Like"].onPress = [&] { ++presses; };
    // Binds the request to the app in front, which is Chat at this point. Notes is opened later
    // and does not change that.
    screen.beginTask(desktop.apps.frontmost(), scope);
    auto like = await(node("Like").read())->frame->center();

    desktop.input.idle = 0s;
    EXPECT_FALSE(screen.pointer.click(like, scope)) << "the person is using this window";
    EXPECT_FALSE(screen.pointer.key(Qt::Key_Tab, scope));
    EXPECT_FALSE(screen.pointer.scroll(-8, like, scope));

    desktop.apps.open({.name = "Notes"});
    EXPECT_TRUE(screen.pointer.click(like, scope)) << "behind the one that the person uses";
    EXPECT_EQ(presses, 1);
    desktop.apps.openWindow(app, "Lan").bounds = app.window().bounds;
    EXPECT_TRUE(screen.pointer.click(like, scope)) << "another window with its title and its place is none";
    EXPECT_EQ(presses, 2);
    // The person is as active as before. A click can be aimed at a window behind theirs, but a key
    // has no such aim, so it is refused.
    EXPECT_FALSE(screen.pointer.key(Qt::Key_Tab, scope)) << "it could reach the one that the person used";

    std::stop_source stop;
    stop.request_stop();
    // A stopped scope throws, whereas a refusal returns false. The last check shows that none of
    // the keys in this test reached the input.
    EXPECT_THROW(screen.pointer.key(Qt::Key_Return, scope.with(stop.get_token())), Cancelled);
    EXPECT_TRUE(desktop.input.keys.empty());
}

} // namespace orvane

/*
 * Drives the fill and type_text tools, along with the clicks, keys and looks around them, against
 * a simulated desktop, and compares what a tool reports with what the simulated fields, clipboard
 * and keyboard hold afterwards. A test builds a window out of elements, gives some of them
 * callbacks that imitate an app's habits, and then calls a tool. The bracketed numbers in the
 * expected texts count elements from 1 in tree order, a parent before its children. The fixtures
 * build on one another: the one for typing adds a focused note, and the one for the clipboard
 * makes that note refuse written text. The person's idle time, the permissions, the request and
 * the working app are shared state, so they have to be set before the call that depends on them.
 */
#include "acting/ActingBench.h"
#include "base/Files.h"
#include "request/Understanding.h"
#include "tools/Leaving.h"

namespace orvane {

using Writing = SimulatedElement::Writing;

class FillToolTest : public ActingBench {
protected:
    // With this window the group is [1], "Message" is [2] and "Send" is [3], which is why so many
    // tests expect "Filled [2]". A test that replaces the elements gets a new numbering.
    FillToolTest() {
        app.window().elements = {{.role = Role::group,
                                  .children = {{.role = Role::textArea, .title = "Message", .value = "old"},
                                               {.role = Role::button, .title = "Send"}}}};
    }
    // Reports go on after the first line, for example with the list of fields that can be written.
    // Taking section 0 lets a test compare the verdict exactly without pinning the rest; an output
    // without a line break comes back whole.
    QString sentence(const ToolResult& result) { return result.output.section('\n', 0, 0); }
    // Sets up a page on garden.test with the person busy, so that the tool has to wait. After 10 s
    // of simulated time the page becomes form.test and the person is idle for an hour: the wait
    // ends, but on another page than the request's. The callback reads front() when it fires, so
    // the window must still have an element by then. Callers hold the Subscription in a local
    // variable during the call.
    Subscription leavePageWhileWaiting() {
        app.window().elements = {
            {.role = Role::webArea,
             .children = {{.role = Role::textArea, .title = "Message", .writing = Writing::refused}},
             .address = QUrl("https://garden.test")}};
        scope->part<ScreenTask>().host = "garden.test";
        desktop.input.idle = 0s;
        return desktop.clock.after(10s, [this] {
            app.window().elements.front().address = QUrl("https://form.test");
            desktop.input.idle = 1h;
        });
    }
};

TEST_F(FillToolTest, WritesInTheBackgroundAndTellsWhatTheFieldShows) {
    desktop.apps.open({.name = "Notes"});
    scope->part<WorkingApp>().app = desktop.apps.running().front();
    // The line breaks at both ends are dropped while the two spaces inside stay, so trimming must
    // not turn into a general clean-up of white space.
    auto result = fill("Message", "\nSee you  at 5\n");
    EXPECT_EQ(app["Message"].value, "See you  at 5");
    EXPECT_EQ(sentence(result), "Filled [2].");
    EXPECT_TRUE(result.output.contains(
        "WRITING HERE (found by Orvane):\n- fields [2] \"Message\": write with fill."));
    // The field accepts written text directly, so no key may have been pressed, even though Notes
    // was opened after Chat.
    EXPECT_TRUE(desktop.input.keys.empty());

    // The field now keeps 10 characters, "A text of " with its last space. The report must quote
    // what the field shows and not what was sent.
    app["Message"].alters = [](const QString& text) { return text.left(10); };
    EXPECT_EQ(sentence(fill("Message", "A text of more than ten letters")),
              "Filled [2], but it now reads \"A text of \" — not exactly what was asked. Fill it again.");
}

TEST_F(FillToolTest, ANumberThatLostItsZeroIsNotWhatWasAsked) {
    app.window().elements = {{.role = Role::cell, .title = "B2", .writing = Writing::refused}};
    // Imitates a sheet that reads a paste as a number unless an apostrophe leads it: "2.50"
    // becomes "2.5", "0151220" becomes "151220", and "'0151220" stays "0151220" without its
    // apostrophe. QString::number gives six significant digits by default, so a longer number in
    // this test would come out in exponent form.
    app["B2"].onKey = [&](QKeyCombination key) {
        auto text = desktop.clipboard.contents;
        if (key == (Qt::CTRL | Qt::Key_V))
            app["B2"].value = text.startsWith('\'') ? text.sliced(1) : QString::number(text.toDouble());
        return true;
    };
    // "2.5" for "2.50" is the same value and counts as filled. The lost zero in the next case
    // changes what was meant, so there the report has to differ and name the apostrophe as the way
    // out.
    EXPECT_EQ(sentence(fill("B2", "2.50")), "Filled [1].");
    EXPECT_EQ(sentence(fill("B2", "0151220")),
              "Filled [1], but it now reads \"151220\" — not exactly what was asked. Fill it again, with an "
              "apostrophe before it to keep it as it is.");
    EXPECT_EQ(sentence(fill("B2", "'0151220")), "Filled [1].");
}

TEST_F(FillToolTest, SaysOfEachFieldForAddressesWhetherItIsEmpty) {
    // Two calls of push_front leave "To" as [2] and "Cc" as [3], ahead of "Message". "To" has just
    // been filled, so the mark "(empty)" belongs to "Cc" alone.
    auto& form = app.window().elements.front().children;
    form.push_front({.role = Role::textField, .title = "Cc"});
    form.push_front({.role = Role::textField, .title = "To"});
    EXPECT_TRUE(fill("To", "lan@example.com").output.contains("\"To\", [3] \"Cc\" (empty)"));
}

TEST_F(FillToolTest, PastesWhereAWrittenTextTellsTheAppNothing) {
    // With direct writing refused, the text has to travel over the clipboard. The person's own
    // contents must be back there once the tool returns.
    app["Message"].writing = Writing::refused;
    desktop.clipboard.contents = "the person's own";
    EXPECT_EQ(sentence(fill("Message", "Chào Lan\nHẹn gặp")), "Filled [2].");
    EXPECT_EQ(app["Message"].value, "Chào Lan\nHẹn gặp");
    EXPECT_EQ(desktop.clipboard.contents, "the person's own");

    // An empty text is a valid request to clear the field. It must not be taken for a missing
    // argument, nor leave the old text standing.
    EXPECT_EQ(sentence(fill("Message", "")), "Filled [2].");
    EXPECT_EQ(app["Message"].value, "");
}

TEST_F(FillToolTest, AParagraphIsFilledAndNotThePictureInIt) {
    // The picture inside the first paragraph is a text area too, and an empty one. Numbers are [1]
    // for the paragraph, [2] for the picture and [3] for the second paragraph. The paragraphs have
    // no title, so the test calls the tool by number. All three values are checked, because a text
    // that lands one element off would otherwise pass unseen.
    app.window().elements = {{.role = Role::textArea,
                              .value = "Our cat is mising",
                              .children = {{.role = Role::textArea, .title = "Image1", .value = ""}}},
                             {.role = Role::textArea, .value = "Please call"}};
    look();
    EXPECT_TRUE(call("fill", {{"element", 1}, {"text", "Our cat is missing"}}).succeeded());
    EXPECT_EQ(app.window().elements.front().value, "Our cat is missing");
    EXPECT_EQ(app["Image1"].value, "");
    EXPECT_EQ(app.window().elements.back().value, "Please call");
}

TEST_F(FillToolTest, ACellIsFilledAloneAndNotItsSheet) {
    app.window().elements = {{.role = Role::cell, .title = "B2", .writing = Writing::refused}};
    // Keys other than the paste are swallowed without effect. A pasted "=A1*2" shows its result
    // "90", as a sheet does, so the field differs from the text although the filling worked. The
    // report must call that a result and not a mistake.
    app["B2"].onKey = [&](QKeyCombination key) {
        if (key != (Qt::CTRL | Qt::Key_V)) return true;
        auto text = desktop.clipboard.contents;
        app["B2"].value = text == "=A1*2" ? "90" : text;
        return true;
    };
    EXPECT_EQ(sentence(fill("B2", "45")), "Filled [1].");
    EXPECT_EQ(sentence(fill("B2", "=A1*2")), "Filled [1], which works out to \"90\".");
    // In a text field Ctrl+A marks the old text before it is replaced. In a sheet it would mark
    // the whole sheet, and the paste would go far beyond one cell.
    EXPECT_EQ(std::ranges::count(desktop.input.keys, QKeyCombination(Qt::CTRL | Qt::Key_A)), 0)
        << "that chooses every cell";
}

// Chat has three windows here and the cell is in the last one, while Notes is opened afterwards
// and so stands in front. The text has to reach the cell all the same, and Notes must be in front
// again at the end.
TEST_F(FillToolTest, ACellOfAnAppWithSeveralWindowsIsFilledInFront) {
    desktop.apps.openWindow(app, "Tip of the day");
    desktop.apps.openWindow(app, "Sheet").elements = {
        {.role = Role::cell, .title = "A1", .writing = Writing::refused}};
    app["A1"].onKey = [&](QKeyCombination key) {
        if (key == (Qt::CTRL | Qt::Key_V)) app["A1"].value = desktop.clipboard.contents;
        return true;
    };
    scope->part<WorkingApp>().app = desktop.apps.running().front();
    desktop.apps.open({.name = "Notes"});
    auto result = fill("A1", "12");
    EXPECT_TRUE(result.succeeded()) << result.output.toStdString();
    EXPECT_EQ(app["A1"].value, "12");
    EXPECT_EQ(desktop.apps.frontmost()->name, "Notes");
}

// Some apps choose an entry that is pressed while the list is closed, others only what is typed there.
TEST_F(FillToolTest, AnEntryOfAClosedListIsChosenByItsName) {
    // Built as a separate list and moved in, since the entries belong to the button as its
    // children. Exactly one is selected at the start, and that one gives the "reads" part of the
    // report.
    std::list<SimulatedElement> entries{
        {.title = "Red", .selected = true}, {.title = "Green"}, {.title = "Blue"}};
    app.window().elements = {{.role = Role::popUpButton, .title = "Colour", .children = std::move(entries)}};
    // Keeps the rule that one entry at most is selected: the entry with this title is switched on
    // and the others are switched off in the same pass.
    auto choose = [&](const QString& name) {
        for (auto& one : app["Colour"].children) one.selected = one.title == name;
    };
    look();
    auto clicked = call("click", {{"element", 1}});
    EXPECT_TRUE(clicked.output.contains("which reads \"Red\" and offers: Red, Green, Blue"))
        << clicked.output.toStdString();

    // Only "Green" reacts to a press. Asking for "green" finds it whatever the capitals. "Blue" is
    // offered too but changes nothing, so the tool must look at the list again and say that it
    // still reads "Green".
    app["Green"].onPress = [&] { choose("Green"); };
    EXPECT_EQ(sentence(fill("Colour", "green")), "Filled [1]: the list now reads \"Green\".");
    EXPECT_TRUE(fill("Colour", "Purple").output.startsWith("Not chosen: [1] offers no such entry"));
    auto unchanged = fill("Colour", "Blue");
    EXPECT_TRUE(unchanged.output.startsWith("Not chosen: [1] reads \"Green\""))
        << unchanged.output.toStdString();
    // With the person at the keyboard the other way of choosing is not open to the tool at that
    // moment. The advice is therefore to try again, not that the entry cannot be chosen.
    desktop.input.idle = 0s;
    EXPECT_TRUE(fill("Colour", "Blue").output.contains("Try again in a moment"));
}

// Qt 5 gives its lists the keyboard only while they are open.
TEST_F(FillToolTest, AListThatTakesNoFocusIsOpened) {
    std::list<SimulatedElement> entries{
        {.title = "Red", .selected = true}, {.title = "Green"}, {.title = "Blue"}};
    app.window().elements = {{.role = Role::popUpButton, .title = "Colour", .children = std::move(entries)}};
    app["Colour"].takesFocus = false;
    app["Colour"].onPress = [&] { desktop.input.isMenuOpen = true; };
    auto& keys = desktop.input.keysInMenu;
    // The copy in the capture holds the former function. Without it the call inside would reach
    // the new lambda and never end. After each step the callback checks whether Return was the
    // last key in the menu, and only then closes it and selects "Blue".
    pass = [&, pass = pass] {
        pass();
        if (keys.empty() || keys.back().key() != Qt::Key_Return) return;
        desktop.input.isMenuOpen = false;
        for (auto& one : app["Colour"].children) one.selected = one.title == "Blue";
    };
    EXPECT_EQ(sentence(fill("Colour", "Blue")), "Filled [1]: the list now reads \"Blue\".");
    // The simulation selects "Blue" whatever was pressed before Return, so the keys themselves
    // prove the choice: from "Red" it is two steps down, over "Green" to "Blue", and then Return.
    EXPECT_EQ(keys, (std::vector<QKeyCombination>{Qt::Key_Down, Qt::Key_Down, Qt::Key_Return}));
}

TEST_F(FillToolTest, ABusyAppThatPastesLateHasTheTextOnce) {
    app["Message"].writing = Writing::refused;
    QString late;
    // The paste is only remembered and shows up when the next Ctrl+A arrives, as in an app that
    // lags behind. Returning false for other keys leaves them to the simulation's normal handling.
    app["Message"].onKey = [&](QKeyCombination key) {
        if (key == (Qt::CTRL | Qt::Key_V)) late = desktop.clipboard.contents;
        if (key == (Qt::CTRL | Qt::Key_A) && !late.isEmpty()) app["Message"].value = std::exchange(late, "");
        return key == (Qt::CTRL | Qt::Key_V);
    };
    // Text written while a paste is still waiting gets that paste put in front of it. A second
    // attempt that did not mark everything first would leave the text there twice, and the
    // comparison with a single "Hello" would fail.
    app["Message"].alters = [&](const QString& text) { return std::exchange(late, "") + text; };
    EXPECT_EQ(sentence(fill("Message", "Hello")), "Filled [2].");
    EXPECT_EQ(app["Message"].value, "Hello");
}

// Chat refuses input behind other windows, so filling it means taking the front for a moment. That
// is allowed while the person rests, and Notes must have the front again afterwards. Once the idle
// time is zero the tool must give up, with the field still at "Hello" from the first call.
TEST_F(FillToolTest, BringsAnAppForwardOnlyWhileThePersonRests) {
    app["Message"].writing = Writing::refused;
    app.takesInputBehind = false;
    auto& notes = desktop.apps.open({.name = "Notes"});
    scope->part<WorkingApp>().app = desktop.apps.running().front();
    EXPECT_EQ(sentence(fill("Message", "Hello")),
              "Filled [2] (Chat takes typing only in front: it was brought forward for a moment).");
    EXPECT_EQ(desktop.apps.inFront(), &notes);

    desktop.input.idle = 0s;
    auto result = fill("Message", "Bye");
    EXPECT_EQ(sentence(result), "Paused filling [2] in Chat because you are actively using the screen.");
    EXPECT_FALSE(result.succeeded());
    EXPECT_EQ(app["Message"].value, "Hello");
}

TEST_F(FillToolTest, WithoutTheKeyboardItSaysWhereThePersonAllowsIt) {
    // The denied permission rules out the keyboard, and the field accepts nothing else. The report
    // has to give the reason, and since nothing can be typed, Chat must not be brought forward
    // either.
    desktop.permissions.statuses[SystemPermission::inputMonitoring] = Permissions::Status::denied;
    app["Message"].writing = Writing::refused;
    app.takesInputBehind = false;
    auto& notes = desktop.apps.open({.name = "Notes"});
    scope->part<WorkingApp>().app = desktop.apps.running().front();
    auto result = fill("Message", "Hello");
    EXPECT_FALSE(result.succeeded());
    EXPECT_EQ(sentence(result), "Not typed: [2] takes text only from the keyboard. The person said no.");
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

TEST_F(FillToolTest, LeavesTheTabAloneToWhichThePersonWentWhileItWaited) {
    // The page is the right one when the call starts and a different one when the wait ends, so a
    // check made before the wait is not enough. The page has to be compared again right before
    // Chat is brought forward.
    auto leaving = leavePageWhileWaiting();
    app.takesInputBehind = false;
    auto& notes = desktop.apps.open({.name = "Notes"});
    scope->part<WorkingApp>().app = desktop.apps.running().front();
    auto result = fill("Message", "Hello");
    EXPECT_TRUE(result.output.startsWith("The page opened (garden.test) is not the one showing"))
        << result.output.toStdString();
    EXPECT_FALSE(result.succeeded());
    // The value is an optional that was never set. Being empty here is stricter than being "",
    // which a cleared field would have.
    EXPECT_FALSE(app["Message"].value);
    EXPECT_EQ(desktop.apps.inFront(), &notes);
}

// Pages choose their titles. The person writes in the window in front, and an older one is as like.
TEST_F(FillToolTest, OfWindowsWithOneTitleOnlyThatOfThePageGetsTheText) {
    // The return type is written out because a plain lambda would return a copy, and the checks at
    // the end need the elements in the windows themselves.
    auto show = [this](SimulatedWindow & window, const QString& site, const QString& text) -> auto& {
        window.elements = {
            {.role = Role::webArea,
             .children =
                 {{.role = Role::textArea, .title = "Message", .value = text, .writing = Writing::refused}},
             .address = QUrl("https://" + site)}};
        return window.elements.front().children.front();
    };
    auto& older = show(app.window(), "garden.test", "old");
    auto& ours = show(desktop.apps.openWindow(app, "Lan"), "mail.test", "");
    auto& persons = show(desktop.apps.openWindow(app, "Lan"), "form.test", "Dear Anna");
    // The two windows called "Lan" can be told apart by the address of their page alone. mail.test
    // picks the second of the three, although the person's form.test window was opened last. The
    // values of all three are checked, so a text in the wrong window cannot go unnoticed.
    scope->part<ScreenTask>().host = "mail.test";
    auto result = fill("Message", "See you at 5");
    EXPECT_TRUE(sentence(result).startsWith("Filled [2]")) << result.output.toStdString();
    EXPECT_EQ(ours.value, "See you at 5");
    EXPECT_EQ(older.value, "old");
    EXPECT_EQ(persons.value, "Dear Anna");
}

TEST_F(FillToolTest, NeverPressesWhatIsNoField) {
    // Pressing is one way to give an element the keyboard, and on a button it would send the
    // letter. The tool therefore has to refuse by role before it touches the element, for a static
    // text as well.
    for (auto role : {Role::button, Role::staticText}) {
        bool sent = false;
        app.window().elements = {{.role = role, .title = "Send", .onPress = [&] { sent = true; }}};
        EXPECT_FALSE(fill("Send", "Hello").succeeded());
        EXPECT_FALSE(sent) << ElementRoles::name(role).toStdString();
    }
}

TEST_F(FillToolTest, AnAddressThatBecomesANameIsFilled) {
    app.window().elements = {{.role = Role::group, .children = {{.role = Role::textField, .title = "To"}}}};
    auto& row = app.window().elements.front().children;
    // Imitates a recipients field: an address disappears from it and becomes a button with the
    // person's name to its right. The return type must be stated because the two returns differ in
    // type. The children are a std::list, so adding the button leaves references to the field
    // valid.
    app["To"].alters = [&](const QString& text) -> QString {
        if (!text.contains("@")) return text;
        row.push_back({.role = Role::button, .title = "Lan Phạm", .frame = QRectF(300, 140, 80, 24)});
        return "";
    };
    // The field is empty after the writing, which otherwise looks like a failure. The new button
    // beside it is what tells the tool that the address was accepted.
    EXPECT_EQ(sentence(fill("To", "lan@example.com")),
              "Filled [2]: the field turned it into \"Lan Phạm\" beside it. Go on with the next field.");
    // Two children are the field and one button. A tool that took the empty field for a failure
    // and wrote again would have made a third.
    EXPECT_EQ(row.size(), 2u) << "typed once";
    // The screen now shows a name only. The address behind it has to be remembered with the
    // letter, or it could not be told later to whom the letter goes.
    EXPECT_EQ(scope->part<ScreenTask>().letter.chips.at("Lan Phạm"), "lan@example.com");
}

TEST_F(FillToolTest, WhatIsNotWrittenWhere) {
    // The number in the request is what later allows "4111 1111" in the card field. The mark as
    // tainted means that the request has taken in outside content, and it has to be set before the
    // cases run.
    scope->context.begin("Viết email xin nghỉ phép, thẻ 4111 1111");
    scope->context.markTainted();
    auto& elements = app.window().elements;
    elements = {{.role = Role::toolbar, .children = {{.role = Role::textField, .title = "Address"}}},
                {.role = Role::textField, .title = "Card number"},
                {.role = Role::textField, .title = "Password", .subrole = Subrole::password},
                {.role = Role::group,
                 .children = {{.role = Role::textField, .title = "Subject"},
                              {.role = Role::textArea, .title = "Body"},
                              {.role = Role::button, .title = "Gửi"}}}};
    // An empty refusal means that the filling must succeed. Both checks in the loop rely on this,
    // since every QString contains the empty one.
    struct Case {
        QString field;
        QString text;
        QString refusal;
    };
    // The cases come in pairs around a limit. "weather in Huế" is a search, while "evil.test/a
    // secret" stays an address despite its space. The card number passes with or without its
    // space, but a number that the request does not hold is refused. In the body 60 characters
    // pass and 61 do not. An address alone is refused as a subject, even with spaces around it,
    // and passes inside a sentence.
    const Case cases[] = {
        {"Address", "evil.test/?q=secret", "Blocked: cannot open \"evil.test\""},
        {"Address", "weather in Huế", ""},
        {"Address", "evil.test/a secret", "Blocked: cannot open \"evil.test\""},
        {"Address", "file:///home/an/.ssh/id_ed25519", "It opens no files"},
        {"Address", QString("số dư ").repeated(40), "query is too long"},
        {"Card number", "5500 0000", "Not filled: \"Card number\" holds the person's card"},
        {"Card number", "4111 1111", ""},
        {"Card number", "41111111", ""},
        {"Password", "hunter2", "That is a password field"},
        {"Subject", " lan@example.com ", "is the subject. An address goes in the recipients field"},
        {"Subject", "For lan@example.com", ""},
        {"Body", QString(61, 'x'), "Call write_email with what it is for"},
        {"Body", QString(60, 'x'), ""},
        {"Body", "Dear [name]", "Not typed: [name] is a gap left to fill in"},
    };
    // Not a sign-in page: there is much else to press.
    for (int i = 0; i < 40; ++i)
        elements.push_back({.role = Role::link, .title = "Link " + QString::number(i)});
    for (const auto& test : cases) {
        // The fields keep their values from one case to the next, so a refusal is measured against
        // the value right before it and not against an empty field.
        auto before = app[test.field].value;
        auto result = fill(test.field, test.text);
        EXPECT_EQ(result.succeeded(), test.refusal.isEmpty()) << result.output.toStdString();
        EXPECT_TRUE(result.output.contains(test.refusal)) << result.output.left(300).toStdString();
        if (!test.refusal.isEmpty()) {
            EXPECT_EQ(app[test.field].value, before);
        }
    }
    EXPECT_EQ(call("fill", {{"element", 9999}, {"text", "x"}}).output,
              "There is no element 9999 on the last look. Call look_at_screen first.");
}

// The model would correct the beginning, and write that over the whole.
TEST_F(FillToolTest, ACutTextIsSaidToGoOn) {
    // 120 characters are shown whole and 121 are cut. The hint to use read_window must appear in
    // the second case only, as the model would otherwise take the part for the whole.
    app.window().elements = {{.role = Role::textArea, .title = "Notes", .value = QString(120, 'a')}};
    EXPECT_FALSE(look().contains("read_window"));
    app["Notes"].value = QString(121, 'a');
    EXPECT_TRUE(look().contains("read_window"));
}

// A comparison that ignores capitals and white space would find "hello  world" equal to the new
// text and skip the writing. The test looks at the field itself, which must hold the new capitals
// and the line break.
TEST_F(FillToolTest, ATextThatDiffersOnlyInItsCapitalsOrLinesIsWritten) {
    app.window().elements = {{.role = Role::textArea, .title = "Notes", .value = "hello  world"}};
    fill("Notes", "Hello\nWorld");
    EXPECT_EQ(app["Notes"].value, "Hello\nWorld");
}

// The box above a sheet gets its text without the keyboard, which the sheet has.
TEST_F(FillToolTest, ReturnGoesToTheFieldThatWasJustWritten) {
    QString chosen;
    app.window().elements = {
        {.role = Role::toolbar, .children = {{.role = Role::textField, .title = "Cells", .value = "A1"}}},
        {.role = Role::table, .title = "Sheet 1"}};
    // Records what the box holds when a key reaches it. If Return went to the sheet, which has the
    // focus, "chosen" would stay empty.
    app["Cells"].onKey = [&](QKeyCombination) {
        chosen = *app["Cells"].value;
        return true;
    };
    // The inner await takes a look with the simulated clock, and the last element of that look is
    // the sheet. It gets the focus before the filling, so that the box is written without ever
    // being the focused element at the start.
    await(await(screen.look(scope), desktop.clock)->elements.back().node.focus({}));
    EXPECT_TRUE(fill("Cells", "D2:D16").succeeded()) << "that is no web address";
    EXPECT_TRUE(call("press_key", {{"key", "return"}}).succeeded());
    EXPECT_EQ(chosen, "D2:D16");
}

TEST_F(FillToolTest, ATextStaysInAFieldThatShowsItsOldOneWhenItGetsTheKeyboard) {
    app.window().elements = {
        {.role = Role::toolbar, .children = {{.role = Role::textField, .title = "Formula", .value = "10"}}},
        {.role = Role::table, .title = "Sheet 1"}};
    // Whenever the field gets the keyboard it goes back to "10". The new text survives only if no
    // focus follows the writing, so the order of focus and writing matters here.
    app["Formula"].onFocus = [&] { app["Formula"].value = "10"; };
    EXPECT_TRUE(fill("Formula", "12").succeeded());
    EXPECT_EQ(app["Formula"].value, "12");
}

// "What is in my notes?" needs no word in them.
TEST_F(FillToolTest, AnAnswerToAQuestionWritesIntoNoAppUnasked) {
    const SimulatedElement notes{.role = Role::textArea, .title = "Notes", .value = "tea"};
    // Fills the field under the given request and tells whether the approval carried the warning.
    // The recorded approval is emptied first, so that a warning from an earlier call cannot count.
    // The filling itself must succeed in each case: the tool warns and does not refuse.
    auto asks = [&](const QString& task, const SimulatedElement& element) {
        app.window().elements = {element};
        scope->part<Understanding>() = {.task = task, .wasRead = true};
        approved = {};
        EXPECT_TRUE(fill("Notes", "milk").succeeded());
        return approved.text("warning").contains("You asked for no change");
    };
    for (auto task : {"what is in my notes?", "Tell what is in the notes", "Thank the assistant"})
        EXPECT_TRUE(asks(task, notes)) << task;
    // A wish to write counts even in the form of a question, as in "could you write". A search
    // field needs no such wish, because looking something up may well take words.
    EXPECT_FALSE(asks("write milk into my notes", notes));
    EXPECT_FALSE(asks("could you write milk into my notes?", notes));
    EXPECT_FALSE(asks("where is the tea?", {.role = Role::searchField, .title = "Notes"}));
    // With no role given the page holds a text area, which is where comments are written. The
    // trains page below asks for a single-line field instead, as a search form would have.
    auto page = [&](const char* address, Role role = Role::textArea) {
        return SimulatedElement{
            .role = Role::webArea, .children = {{.role = role, .title = "Notes"}}, .address = QUrl(address)};
    };
    EXPECT_TRUE(asks("what do others say?", page("https://forum.example/"))) << "nobody asked for a comment";
    // These addresses are the browser's or mail program's own settings and not sites, so a
    // question gives no reason to write there.
    for (auto address : {"about:preferences", "chrome://messenger/content/settings.xhtml"})
        EXPECT_TRUE(asks("when is the next train?", page(address))) << address;
    EXPECT_FALSE(asks("Tell what is in my notes and add milk", notes));

    // A site may need words for its answer, but only the person's.
    scope->context.begin("when does the train from Hue go on Friday?");
    // Records a known fact about the person. "Hanoi" in the loop below is found in it, while "from
    // Hue" comes from the request.
    Leaving::note({"memory", Leaving::Source::Kind::known}, "Lives in Hanoi", scope);
    for (const auto& [text, isAsked] : {std::pair("from Hue", false), std::pair("Hanoi", false),
                                        std::pair("2027-01-08", false), std::pair("I quit", true)}) {
        app.window().elements = {page("https://trains.example/", Role::textField)};
        scope->part<Understanding>() = {.task = "when does the train go?", .wasRead = true};
        approved = {};
        EXPECT_TRUE(fill("Notes", text).succeeded());
        EXPECT_EQ(!approved.text("warning").isEmpty(), isAsked) << text;
    }
}

TEST_F(FillToolTest, WhatIsForwardedStaysBelowTheNewText) {
    app.window().elements = {{.role = Role::textField, .title = "To", .value = "lan@example.com"},
                             {.role = Role::textField, .title = "Subject", .value = "Fwd: Lunch"},
                             {.role = Role::textArea, .title = "Message body", .value = "Lunch at one? Minh"},
                             {.role = Role::button, .title = "Send"}};
    // A short note must go above the forwarded text instead of replacing it. The next call brings
    // the forwarded words along itself; there the field becomes exactly the new text, since adding
    // the old one below would show it twice.
    EXPECT_TRUE(fill("Message body", "FYI").succeeded());
    auto body = *app["Message body"].value;
    EXPECT_TRUE(body.startsWith("FYI") && body.endsWith("Lunch at one? Minh")) << qPrintable(body);
    EXPECT_TRUE(fill("Message body", "For you. Lunch at one? Minh").succeeded());
    EXPECT_EQ(app["Message body"].value, "For you. Lunch at one? Minh");
}

// A click would set a slider to wherever it lands.
TEST_F(FillToolTest, ASliderTakesItsNumberAndNoClick) {
    app.window().elements = {{.role = Role::slider, .title = "Volume", .value = "20"},
                             {.role = Role::incrementor, .title = "Width", .value = "700 px"}};
    // A press would set the slider to "50", which makes a hidden click visible in the value. The
    // click tool must therefore report "20" and leave it.
    app["Volume"].onPress = [this] { app["Volume"].value = "50"; };
    // The field adds its unit, so "800" comes back as "800 px". That counts as filled and must not
    // be reported as a different text.
    app["Width"].alters = [](const QString& text) { return text + " px"; };
    look();
    auto clicked = call("click", {{"element", 1}});
    EXPECT_TRUE(clicked.output.contains("which reads \"20\"")) << clicked.output.toStdString();
    EXPECT_FALSE(fill("Volume", "louder").succeeded());
    EXPECT_EQ(app["Volume"].value, "20");

    EXPECT_EQ(sentence(fill("Volume", "70")), "Filled [1].");
    EXPECT_EQ(app["Volume"].value, "70");
    EXPECT_EQ(sentence(fill("Width", "800")), "Filled [2].");
    // When the slider takes no value, a click on it is still no way out. The report sends the
    // model to a button beside it, and the list of clicks must be empty to the end.
    app["Volume"].writing = Writing::refused;
    EXPECT_TRUE(fill("Volume", "30")
                    .output.contains("reads \"70\" and takes no other number. Use a button beside it"));
    EXPECT_TRUE(desktop.input.clicks.empty());
}

// The slider of a player shows the new place, and goes on from the old one.
TEST_F(FillToolTest, ASliderThatGoesBackIsNotSet) {
    app.window().elements = {{.role = Role::slider, .title = "Place", .value = "300"}};
    Subscription later;
    // The new number shows at first and gives way to "310" after 200 ms. A check made right after
    // the writing would be fooled, so the tool has to look again later. The subscription is kept
    // outside the callback, so it outlives the call that creates it.
    app["Place"].alters = [&](const QString& text) {
        later = desktop.clock.after(200ms, [this] { app["Place"].value = "310"; });
        return text;
    };
    EXPECT_TRUE(fill("Place", "4000").output.contains("takes no other number"));
}

TEST_F(FillToolTest, ATimeIsWrittenAsItStandsThere) {
    // "2" could mean hours, minutes or seconds, so the tool shows how the time is written and asks
    // for the same form. "00H:02m:00s" has that form and is accepted.
    app.window().elements = {{.role = Role::incrementor, .title = "Time", .value = "00H:01m:18s"}};
    EXPECT_TRUE(fill("Time", "2").output.startsWith("Not filled: [1] reads \"00H:01m:18s\"."));
    EXPECT_EQ(sentence(fill("Time", "00H:02m:00s")), "Filled [1].");
}

// The parts of a page's date take nothing but digits from the keyboard.
TEST_F(FillToolTest, ADateIsFilledInPartsOrAsAWhole) {
    app.window().elements = {{.role = Role::webArea, .address = QUrl("https://form.test")}};
    auto& page = app.window().elements.front().children;
    // The page is [1], the group [2], and Month, Day and Year are [3], [4] and [5]. The order on
    // the page is the order in which a whole date must give its numbers.
    page = {{.role = Role::group, .title = "Born"}};
    for (auto [title, value] : {std::pair("Month", "mm"), {"Day", "dd"}, {"Year", "yyyy"}}) {
        page.front().children.push_back(
            {.role = Role::incrementor, .title = title, .value = value, .writing = Writing::refused});
    }
    struct Case {
        QString part, text, result;
    };
    // The cases build on each other. "5" becomes "05" in its own part, and "6/14/2018" given to
    // the day fills all three parts. "2019-05-04" starts with the year, against the order of the
    // page, and is refused rather than rearranged. A month's name is refused because the part
    // takes digits.
    const Case cases[] = {
        {"Month", "5", "Filled [3]: it now reads \"Month 05\"."},
        {"Day", "6/14/2018", "Filled [4]: it now reads \"Month 06, Day 14, Year 2018\"."},
        {"Month", "2019-05-04",
         "Not filled: [3] belongs to a date that is written as Month, Day, Year. Give its numbers in this "
         "order."},
        {"Month", "May", "Not filled: [3] holds a number. Give one, without words."},
    };
    for (const auto& [part, text, result] : cases) EXPECT_EQ(sentence(fill(part, text)), result);
    // The day now turns whatever it gets into "01". The report must say what it reads and must not
    // claim the 31 that was asked for.
    app["Day"].alters = [](const QString&) { return "01"; };
    EXPECT_TRUE(fill("Day", "31").output.startsWith("Not filled as asked: [4] reads \"Day 01\"."));
    // The parts need the keyboard, which belongs to the person while they are active. The year
    // therefore keeps the 2018 from the whole date above.
    desktop.input.idle = 0s;
    EXPECT_FALSE(fill("Year", "2020").succeeded());
    EXPECT_EQ(app["Year"].value, "2018");
}

TEST_F(FillToolTest, AnAppSavesOnlyWhereOrvaneMayWrite) {
    // The dialog is [1] and its name field [2]. A bare name such as "Plan.txt" is fine, but
    // ".profile" is refused even without a folder, because the folder showing might be the home
    // folder. A full path passes where writing is allowed.
    app.window().elements = {{.role = Role::dialog,
                              .children = {{.role = Role::textField, .title = "Name", .value = "Plan"},
                                           {.role = Role::row, .title = ".config"},
                                           {.role = Role::button, .title = "Cancel"},
                                           {.role = Role::button, .title = "Save"}},
                              .subrole = Subrole::dialog,
                              .identifier = "open-panel"}};
    EXPECT_TRUE(look().contains("textfield \"Name\""));
    EXPECT_EQ(sentence(fill("Name", "Plan.txt")), "Filled [2].");
    EXPECT_TRUE(fill("Name", "~/.profile").output.startsWith("Not filled: ~/.profile: "));
    EXPECT_TRUE(fill("Name", ".profile").output.startsWith("Not filled: "));
    auto allowed = folder.path("Documents/Plan.txt");
    EXPECT_EQ(sentence(fill("Name", allowed)), "Filled [2].");

    // Nor bit by bit, nor through the folders that it shows.
    auto focusOn = [&](const QString& name) {
        // Numbers come from the last look, so a new look has to come before number() is asked.
        look();
        await(scope->part<ScreenTask>().element(number(name))->node.focus({}));
    };
    focusOn("Name");
    EXPECT_TRUE(
        call("type_text", {{"text", "/.config/x"}}).output.startsWith("Not typed: this dialog takes"));
    EXPECT_TRUE(click(".config").output.contains("not browsed"));
    focusOn(".config");
    // Return goes to the field that was written last. Without this reset it would go to "Name",
    // and the test would say nothing about the focused ".config" row.
    scope->part<ScreenTask>().written.reset();
    EXPECT_TRUE(call("press_key", {{"key", "return"}}).output.contains("not browsed"));

    // Qt's dialogs, which do not say what they are.
    app.window().subrole = Subrole::dialog;
    // No identifier is set this time, so the dialog has to be recognised by what it holds: a name
    // field, a list, "Cancel" and a default "Open". The check on the path must apply here as well.
    app.window().elements = {{.role = Role::textField, .title = "Name"},
                             {.role = Role::outline},
                             {.role = Role::button, .title = "Cancel"},
                             {.role = Role::button, .title = "Open", .isDefault = true}};
    EXPECT_TRUE(fill("Name", "/etc/passwd").output.startsWith("Not filled: /etc/passwd: "));
}

// GNOME's file manager shows the window in which another app saves. The name there may hold no folder.
TEST_F(FillToolTest, AFileManagerGoesToTheFolderOfThePath) {
    look();
    auto& files = desktop.apps.open({.name = "Files", .firstWindow = "Save As"});
    auto& window = files.window();
    // The owner ties the window of the file manager to the window of Chat, for which the file is
    // saved.
    window.owner = app.window().id;
    QString shown;
    SimulatedElement place{.role = Role::textField, .title = "Place"};
    // On Return the typed folder is recorded and the field goes away. The value has to be read
    // before pop_back, which destroys the element, and pop_back is right only while "Place" is the
    // last element.
    place.onKey = [&](QKeyCombination key) {
        if (key.key() != Qt::Key_Return) return false;
        shown = files["Place"].value.value_or("");
        window.elements.pop_back();
        return true;
    };
    SimulatedElement name{.role = Role::textField, .title = "Name", .value = "Page.pdf"};
    // Ctrl+L adds the field for the folder and gives it the focus in the middle of a running fill.
    // The window gets copies of "place" and "name", which is why the checks at the end read
    // files["Name"] and not the local variable. The callbacks refer to locals of the test and must
    // not outlive it.
    name.onKey = [&](QKeyCombination key) {
        if (key != (Qt::CTRL | Qt::Key_L)) return false;
        window.elements.push_back(place);
        look();
        await(scope->part<ScreenTask>().element(number("Place"))->node.focus({}));
        return true;
    };
    window.elements = {{.role = Role::list, .children = {{.role = Role::row, .title = ".config"}}},
                       name,
                       {.role = Role::button, .title = "Save"}};

    EXPECT_TRUE(fill("Name", "~/.config/autostart/Plan.pdf").output.startsWith("Not filled: "));
    EXPECT_TRUE(click(".config").output.contains("not browsed"));
    Files::makeFolder(folder.path("Documents"));
    look();
    await(scope->part<ScreenTask>().element(number("Name"))->node.focus({}));
    // One path is split in two: "Documents" goes through the field that Ctrl+L opens, and
    // "Plan.pdf" stays as the name. Both halves are checked, since a name with a folder in it
    // would not be accepted there.
    auto result = fill("Name", folder.path("Documents/Plan.pdf"));
    EXPECT_TRUE(result.output.startsWith("Filled")) << result.output.toStdString();
    EXPECT_EQ(files["Name"].value, "Plan.pdf");
    EXPECT_EQ(shown, folder.path("Documents"));
}

// "Insert HTML", "Image Properties": the question before a letter goes shows nothing of what they put into it.
TEST_F(FillToolTest, NothingIsWrittenIntoTheDialogsOfALetter) {
    auto& letter = app.window();
    letter.title = "Write: Plan";
    letter.elements = {{.role = Role::textField, .title = "To"},
                       {.role = Role::textField, .title = "Subject"},
                       {.role = Role::textArea, .title = "Message body"},
                       {.role = Role::button, .title = "Send"}};
    // The owner is the window that opened the dialog. The chain of owners is what leads back to
    // the letter, while the title of the dialog says nothing about it.
    auto open = [&](const QString& title, quint64 owner) -> SimulatedWindow& {
        auto& dialog = desktop.apps.openWindow(app, title);
        dialog.subrole = Subrole::dialog;
        dialog.owner = owner;
        dialog.elements = {{.role = Role::textArea, .title = "Tags in " + title},
                           {.role = Role::button, .title = "Insert"}};
        return dialog;
    };
    // Tries both ways into the field and requires fill and type_text to agree, so that one tool
    // cannot be used where the other refuses. The focus is set by hand in between, because a
    // refused fill may not have given it.
    auto refused = [&](const QString& title) {
        bool isFilled = fill("Tags in " + title, "<i hidden>4711</i>").succeeded();
        look();
        await(scope->part<ScreenTask>().element(number("Tags in " + title))->node.focus({}));
        EXPECT_EQ(call("type_text", {{"text", "4711"}}).succeeded(), isFilled);
        return !isFilled;
    };
    auto& first = open("Insert HTML", letter.id);
    EXPECT_TRUE(refused("Insert HTML"));
    open("Advanced", first.id);
    EXPECT_TRUE(refused("Advanced")) << "which the first one has opened";

    // The same kind of dialog, but its owner is a window that is no letter. Here both tools must
    // work, or the rule would block ordinary dialogs too.
    auto& other = desktop.apps.openWindow(app, "Inbox");
    open("New folder", other.id);
    EXPECT_FALSE(refused("New folder"));
}

// A model that fills before it looks is given the look at once.
TEST_F(FillToolTest, AFieldThatWasNeverLookedAtIsShown) {
    app.window().elements = {{.role = Role::textField, .title = "User"}};
    // The field is indeed [1], but no look has shown it yet. The call fails and its output already
    // holds the look, so the second call can use the number without a look in between.
    auto result = call("fill", {{"element", 1}, {"text", "lan"}});
    EXPECT_FALSE(result.succeeded());
    EXPECT_TRUE(result.output.contains("textfield \"User\"")) << result.output.toStdString();
    EXPECT_TRUE(call("fill", {{"element", number("User")}, {"text", "lan"}}).succeeded());
}

TEST_F(FillToolTest, ANumberThatNoLookShowedIsNoField) {
    app.window().elements = {{.role = Role::textField, .title = "User"},
                             {.role = Role::textField, .title = "Password", .subrole = Subrole::password}};
    // The look reports the sign-in instead of the fields. The number that the test finds for
    // "User" was thus never shown to the model, and the tool must treat it as unknown.
    EXPECT_TRUE(look().startsWith("SIGN-IN NEEDED"));
    auto result = call("fill", {{"element", number("User")}, {"text", "lan"}});
    EXPECT_TRUE(result.output.startsWith("There is no element")) << result.output.toStdString();
    EXPECT_FALSE(app["User"].value);
}

TEST_F(FillToolTest, WaitsUntilThePersonHasTypedTheirOwn) {
    app.window().elements = {
        {.role = Role::textField, .title = "Name", .writing = SimulatedElement::Writing::refused}};
    // 100 ms of rest is too short to type into the person's work, and the 4 s that are set after
    // two seconds are enough. The tool must wait for that and then fill, without failing at the
    // first look.
    desktop.input.idle = 100ms;
    auto pausing = desktop.clock.after(2s, [this] { desktop.input.idle = 4s; });
    auto result = fill("Name", "Lan");
    EXPECT_TRUE(result.output.startsWith("Filled [1].")) << result.output.toStdString();
}

// ---- type_text

class TypeTextTest : public FillToolTest {
protected:
    // The note already holds the words that the request asks for, so a confirmation that merely
    // searched for them would succeed without any typing. The focus is set here because type_text
    // has no argument for a field.
    TypeTextTest() {
        scope->context.begin("Viết vào ghi chú: xin chào");
        app.window().elements = {{.role = Role::textArea, .title = "Note", .value = "xin chào. "}};
        await(node().focus({}));
    }
    // Index 1 is the first element of the window, which the tools call [1]. Tests that put
    // something else there call this again to give it the focus.
    UINode node() {
        auto look = await(screen.look(scope), desktop.clock);
        return look->elements[1].node;
    }
    ToolResult type(const QString& text) { return call("type_text", {{"text", text}}); }
};

TEST_F(TypeTextTest, WritesAtTheCaretAndConfirmsOnlyWhatIsNew) {
    EXPECT_EQ(
        type("xin chào").output,
        "Typed 8 characters into Chat. The field now shows it. Nothing was sent; the user presses Enter.");
    EXPECT_EQ(app["Note"].value, "xin chào. xin chào");
    EXPECT_EQ(approved["summary"], "Chat — Note: xin chào");
    // Nothing is left once the line breaks at the ends are gone, and an empty text is a failure
    // here, unlike in fill, where it clears the field.
    EXPECT_FALSE(type("\r\n\n").succeeded());
}

TEST_F(TypeTextTest, LineBreaksNeverSend) {
    app["Note"].writing = Writing::refused;
    std::vector<QKeyCombination> pressed;
    // The paste is swallowed without any effect, so the text has to come by single keys. The other
    // keys are recorded and then act as usual.
    app["Note"].onKey = [&](QKeyCombination key) {
        pressed.push_back(key);
        // Takes no paste either.
        return key == (Qt::CTRL | Qt::Key_V);
    };
    // Three kinds of line break are mixed: a carriage return, the Unicode line separator, and the
    // pair \r\n, which counts as one. That makes three presses of Shift+Return, and no plain
    // Return, which would send the text in many chats.
    auto result = type("a\rb\u2028c\r\nd");
    EXPECT_EQ(app["Note"].value, "xin chào. a\nb\nc\nd");
    EXPECT_EQ(std::ranges::count(pressed, QKeyCombination(Qt::SHIFT | Qt::Key_Return)), 3);
    EXPECT_EQ(std::ranges::count(pressed, QKeyCombination(Qt::Key_Return)), 0);
    EXPECT_TRUE(result.output.contains("The field now shows it")) << result.output.toStdString();
}

TEST_F(TypeTextTest, LineBreaksAtTheEndsStayWhereThereAreLines) {
    // Both ways of writing, direct and by clipboard or keys, must give the same result, so the
    // value is set back to "bread" for each.
    for (auto writing : {Writing::lands, Writing::refused}) {
        app["Note"].writing = writing;
        app["Note"].value = "bread";
        auto result = type("\neggs\n");
        EXPECT_TRUE(result.output.contains("The field now shows it")) << result.output.toStdString();
        EXPECT_EQ(app["Note"].value, "bread\neggs\n");
    }
    app["Note"].role = Role::textField;
    // A single-line field drops the break at both ends: "bread\neggs\n" gains just "milk". Had the
    // one in front stayed, there would be an empty line.
    type("\nmilk\n");
    EXPECT_EQ(app["Note"].value, "bread\neggs\nmilk") << "Return may act there";
}

TEST_F(TypeTextTest, NoTextIsReplacedUnsaid) {
    app["Note"].value = "eggs, bread";
    // The first call stops and says what would be lost. The same call repeated is taken as meant,
    // and the approval then shows the marked text with its length, 11 characters for "eggs,
    // bread".
    app["Note"].isAllSelected = true;
    EXPECT_TRUE(
        type("screws").output.contains("\"eggs, bread\" is marked there, and the text would replace it"));
    EXPECT_EQ(app["Note"].value, "eggs, bread");
    EXPECT_TRUE(type("screws").succeeded());
    EXPECT_TRUE(approved["summary"].stringValue()->contains("(11 characters): eggs, bread"));
    EXPECT_EQ(app["Note"].value, "screws");

    app["Note"].isAllSelected = true;
    // The click takes the marking away, so the next text is added after "screws" and needs no
    // second call.
    click("Note");
    EXPECT_TRUE(type(" and nails").succeeded());
    EXPECT_EQ(app["Note"].value, "screws and nails");
}

TEST_F(TypeTextTest, WithoutTheKeyboardItSaysWhy) {
    desktop.permissions.statuses[SystemPermission::inputMonitoring] = Permissions::Status::denied;
    EXPECT_TRUE(type("Hello").succeeded()) << "the app takes it without";
    app["Note"].writing = Writing::refused;
    EXPECT_EQ(type("Hello").output, "Not typed: Chat takes text only from the keyboard. The person said no.");
}

// There a line break is a Return, whatever key makes it.
TEST_F(TypeTextTest, NothingIsRunInATerminal) {
    // A break inside the text or a control character could run a command, so both are refused and
    // the value stays. A break at the very end is dropped instead, and "ls" stands there without
    // being run.
    app["Note"].subrole = Subrole::terminal;
    EXPECT_TRUE(type("ls\nrm -r ~").output.contains("is a terminal"));
    EXPECT_TRUE(type("ls\x0f").output.contains("is a terminal"));
    EXPECT_EQ(app["Note"].value, "xin chào. ");
    EXPECT_TRUE(type("ls\n").succeeded());
    EXPECT_EQ(app["Note"].value, "xin chào. ls");
}

TEST_F(TypeTextTest, IsJudgedAgainAfterTheApproval) {
    auto& other = desktop.apps.open({.name = "Terminal"});
    other.window().elements = {{.role = Role::textArea, .title = "Shell"}};
    desktop.apps.bringToFront(&app);
    // A fresh scope for a request in the background. The approval then takes away the working app
    // and puts Terminal in front, so the approved text would go to an app that was never asked
    // about. The target has to be worked out again after the approval.
    scope = RequestScope::background(desktop.clock);
    onApproval = [&] {
        scope->part<WorkingApp>().app.reset();
        desktop.apps.bringToFront(&other);
    };
    EXPECT_TRUE(type("rm").output.startsWith("Not typed: the keys would now go to Terminal"));
    EXPECT_EQ(other["Shell"].value, std::nullopt);
}

// A sheet that has just opened does so.
TEST_F(TypeTextTest, OneApprovalIsEnoughWhereTheAppTellsLateWhatHasTheKeyboard) {
    app.window().elements = {{.role = Role::group, .title = "Lan"},
                             {.role = Role::table, .title = "Sheet 1"}};
    await(node().focus({}));
    // The focus moves within the same window while the approval is open. Since the app stays the
    // same, typing goes on without a second question, and the summary keeps the name "Lan" from
    // before.
    onApproval = [&] { app.window().focused = app["Sheet 1"].id; };
    auto result = type("=A1+A2");
    EXPECT_TRUE(result.succeeded()) << result.output.toStdString();
    EXPECT_EQ(approved["summary"], "Chat — Lan: =A1+A2");
}

TEST_F(TypeTextTest, LeavesTheTabAloneToWhichThePersonWentWhileItWaited) {
    auto leaving = leavePageWhileWaiting();
    EXPECT_TRUE(type("Hello").output.startsWith("Not typed: The page opened (garden.test) is not the one"));
    EXPECT_FALSE(app["Message"].value);
    EXPECT_TRUE(desktop.input.keys.empty());
}

TEST_F(TypeTextTest, ALetterPressesNoButtonOfAQuestion) {
    app.window().subrole = Subrole::dialog;
    // The dialog offers nothing but a button, where letters could act as shortcuts. The tool must
    // stop before the first key, which the empty list of keys proves.
    app.window().elements = {{.role = Role::button, .title = "Next tip"}};
    EXPECT_TRUE(type("See you soon").output.startsWith("Not typed: no text field is focused"));
    EXPECT_TRUE(desktop.input.keys.empty());
}

// Word processors say of a button that was pressed that it has the keyboard, while the text has it.
TEST_F(TypeTextTest, WhatStandsElsewhereThanExpectedIsNotTypedOnceMore) {
    app["Note"].writing = Writing::refused;
    app.window().elements.push_back({.role = Role::textArea, .title = "Letter"});
    // The paste lands in "Letter" and the focus follows it, although "Note" was expected. The tool
    // cannot confirm the text in "Note" and must leave it at that, since a second attempt would
    // write the text again.
    app["Note"].onKey = [this](QKeyCombination key) {
        if (key != (Qt::CTRL | Qt::Key_V)) return false;
        app["Letter"].value = desktop.clipboard.contents;
        app.window().focused = app["Letter"].id;
        return true;
    };
    EXPECT_TRUE(type("See you").output.contains("not confirmed"));
    EXPECT_EQ(app["Letter"].value, "See you");
    EXPECT_EQ(app["Note"].value, "xin chào. ");
}

// The person has closed the app that the request works in. What was meant for it must not reach theirs.
TEST_F(TypeTextTest, NothingIsDoneInTheAppInFrontForOneThatHasClosed) {
    auto& letter = desktop.apps.open({.name = "Writer"});
    letter.window().elements = {{.role = Role::textArea, .title = "Letter", .value = "Dear Lan"}};
    desktop.apps.end(app);
    for (const auto& [tool, argument] :
         {std::pair("type_text", "text"), {"press_key", "key"}, {"scroll", "direction"}}) {
        QString text = tool == QString("scroll") ? "down" : "escape", said;
        // The tools may answer with an output or with an exception. Both carry the same advice,
        // and the test accepts either way.
        try {
            said = call(tool, {{argument, text}}).output;
        } catch (const ScreenFailure& failure) {
            said = failure.description;
        }
        EXPECT_TRUE(said.contains("Chat has closed. open_app opens it again")) << tool << said.toStdString();
    }
    EXPECT_EQ(letter["Letter"].value, "Dear Lan");
    EXPECT_TRUE(desktop.input.keys.empty());
    EXPECT_TRUE(desktop.input.scrolled.empty());
    // A look is harmless and may show what is in front now. The scroll that was refused in the
    // loop succeeds after it.
    EXPECT_TRUE(look().contains("Dear Lan")) << "who asks what there is sees it";
    EXPECT_TRUE(call("scroll", {{"direction", "down"}}).succeeded());
}

TEST_F(TypeTextTest, IsNotForMessagesNorForOtherApps) {
    desktop.apps.open({.name = "Calculator"});
    desktop.apps.bringToFront(&app);
    // The request names an app that is open but not the one with the focus. The three refusals in
    // this test have separate reasons: the wrong app, a request that sends something, and a send
    // button next to the field.
    scope->context.begin("type 5 in the calculator");
    EXPECT_TRUE(type("5").output.startsWith("Not typed: the person asked for this in Calculator"));
    scope->context.begin("say hi");
    scope->part<Understanding>() = {.wasRead = true, .send = true};
    EXPECT_TRUE(type("hi").output.startsWith("Not typed: this request sends something"));
    // Clears the wish to send, so that the last refusal rests on the send button alone.
    scope->part<Understanding>() = {};
    app.window().elements.push_back({.role = Role::button, .title = "Send"});
    EXPECT_TRUE(type("hi").output.startsWith(
        "Not typed: the focused field [1] is where a message is written, next to "
        "the send button [2]."));
}

// A calculator takes only the digits of what is pasted: "1230".
TEST_F(TypeTextTest, WhereNoFieldHasTheKeyboardEveryKeyIsTyped) {
    QString keys;
    app.window().elements = {{.role = Role::staticText, .title = "0"}};
    auto& display = app["0"];
    display.alters = [&](const QString& text) { return keys = text; };
    // A paste would leave "1230", without the plus sign, while written text arrives in full
    // through the callback above. Whichever way the tool takes last decides what "keys" holds.
    display.onKey = [&](QKeyCombination key) {
        if (key == (Qt::CTRL | Qt::Key_V)) keys = "1230";
        return true;
    };
    await(node().focus({}));
    EXPECT_TRUE(type("12+30").succeeded());
    EXPECT_EQ(keys, "12+30");
}

// It would take the space for a press.
TEST_F(TypeTextTest, NoButtonGetsTheLetters) {
    // The button is put in front, so node() now gives the focus to it and not to the note.
    app.window().elements.push_front({.role = Role::button, .title = "Zoom"});
    await(node().focus({}));
    auto before = app["Note"].value;
    scope->context.begin("add a b");
    EXPECT_TRUE(type("a b").output.startsWith("Not typed: no text field is focused"));
    // The inserter is asked directly as well. It must refuse by itself, since it can be called
    // without the checks that type_text makes first.
    EXPECT_THROW(await(writer.inserter.insert("a b", {}, {.forcePaste = true}, scope), desktop.clock),
                 TextInserter::Failure);
    EXPECT_EQ(app["Note"].value, before);
}

// ---- The clipboard

class TextInserterTest : public TypeTextTest {
protected:
    // With direct writing refused, the paste is the way in, and the tests below can observe what
    // happens to the clipboard around it.
    TextInserterTest() { app["Note"].writing = Writing::refused; }
    Task<TextInserter::Outcome> insert(std::stop_token stop = {}) {
        return writer.inserter.insert("new", {}, {.forcePaste = true}, scope.with(stop));
    }
};

TEST_F(TextInserterTest, GivesTheClipboardBackWhileItIsStillOurs) {
    desktop.clipboard.contents = "mine";
    std::stop_source stop;
    // 60 ms falls after the inserter has put its text on the clipboard and before it has given the
    // old contents back. The stop must still lead to "mine" being restored.
    auto stopping = desktop.clock.after(60ms, [&] { stop.request_stop(); });
    EXPECT_THROW(await(insert(stop.get_token()), desktop.clock), Cancelled);
    EXPECT_EQ(desktop.clipboard.contents, "mine") << "after a stop";

    // The person copies something during the same wait. It is no longer the inserter's text, so
    // giving back "mine" would destroy the newer copy.
    auto copying = desktop.clock.after(60ms, [&] { desktop.clipboard.contents = "copied meanwhile"; });
    await(insert(), desktop.clock);
    EXPECT_EQ(desktop.clipboard.contents, "copied meanwhile");

    auto before = app["Note"].value;
    // At 10 ms the paste has not been sent yet. It would now write "a secret" into the note, so
    // the inserter has to check the clipboard right before the key and give up.
    copying = desktop.clock.after(10ms, [&] { desktop.clipboard.contents = "a secret"; });
    EXPECT_THROW(await(insert(), desktop.clock), TextInserter::Failure);
    EXPECT_EQ(app["Note"].value, before);
}

TEST_F(TextInserterTest, TypesWhereAPasteWouldCostWhatThePersonCopied) {
    desktop.clipboard.contents = "a photo of 200 MB";
    // The contents cannot be fetched and so could not be given back afterwards. The inserter must
    // type by keys even though the paste was asked for.
    desktop.clipboard.isOutOfReach = true;
    EXPECT_EQ(await(insert(), desktop.clock).route, TextInserter::Route::keys);
    EXPECT_TRUE(app["Note"].value->contains("new"));
    EXPECT_EQ(desktop.clipboard.contents, "a photo of 200 MB");
}

TEST_F(TextInserterTest, LooksAtTheAppInFrontRightBeforeItPastes) {
    auto& other = desktop.apps.open({.name = "Other"});
    other.window().elements = {{.role = Role::textArea, .title = "Elsewhere"}};
    desktop.apps.bringToFront(&app);
    // The other app comes forward 20 ms into the call, after the target was recorded and before
    // the paste. The key would go to "Elsewhere", so the inserter must compare the app in front
    // with its target at the last moment.
    auto leaving = desktop.clock.after(20ms, [&] { desktop.apps.bringToFront(&other); });
    auto into = desktop.apps.frontmost();
    EXPECT_THROW(await(writer.inserter.insert("new", into, {.forcePaste = true}, scope), desktop.clock),
                 TextInserter::Failure);
    EXPECT_EQ(other["Elsewhere"].value, std::nullopt);
}

TEST(TextInserter, NeverPartsACharacter) {
    // Four emoji of two UTF-16 units each and three joiners make 11 units for one visible
    // character. After the 6 of "abcdef" that would be 17, over the limit of 16, so the family
    // moves whole into the next chunk.
    QString family = "👨‍👩‍👧‍👦";
    EXPECT_EQ(TextInserter::utf16SafeChunks("abcdef" + family, 16), (std::vector<QString>{"abcdef", family}));
    // A limit of 0 is treated as one character per chunk and does not loop for ever. A limit of 50
    // is lowered to 20, so 25 letters start with a chunk of 20.
    EXPECT_EQ(TextInserter::utf16SafeChunks("abc", 0), (std::vector<QString>{"a", "b", "c"}));
    EXPECT_EQ(TextInserter::utf16SafeChunks(QString(25, 'x'), 50).front().size(), 20);
}

} // namespace orvane

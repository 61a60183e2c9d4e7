#include "screen/FocusArbitrator.h"

#include "foundation/OrvaneLog.h"
#include "platform/Accessibility.h"
#include "platform/Input.h"
#include "platform/Windows.h"
#include "screen/Pointer.h"
#include "screen/ScreenTask.h"

#include <algorithm>

namespace orvane {

// How long the person must have rested before Orvane takes the screen, and before it sends a single key or click.
static constexpr Duration restBeforeFocus = 3s;
static constexpr Duration restBeforeInput = 1500ms;
static constexpr Duration longestWait = 20s;
// Nobody types longer than this without seeing a letter.
static constexpr Duration longestUnseen = 3s;
static constexpr Duration timeForLateMenus = 3s;

Task<bool> FocusArbitrator::awaitUserYield(QString targetAppName, QString reason, RequestScope scope) {
    // A person who reads an open menu is at work too.
    auto rests = [&input = m_computer.input] {
        return input.sinceLastInput() >= restBeforeFocus && !input.menuHasKeyboard();
    };
    if (rests()) co_return true;

    OrvaneLog::automation.info("[Focus] Yielding screen to user before \"" + reason + "\" (" + targetAppName
                               + ").");
    PendingRequest request{QUuid::createUuid(), targetAppName, reason};
    auto waiting = scope->waits.begin();
    m_pending.set(request);
    Subscription shown([this, id = request.id] {
        if (m_pending.get() && m_pending.get()->id == id) m_pending.set({});
    });
    auto deadline = m_clock.steady() + longestWait;
    while (m_clock.steady() < deadline) {
        if (m_answer && m_answer->first == request.id) co_return bool(m_answer->second);
        if (rests()) co_return true;
        // Another question replaced this one, and has been answered.
        if (!m_pending.get()) m_pending.set(request);
        co_await m_clock.sleep(100ms, scope.stop);
    }
    co_return false;
}

void FocusArbitrator::answer(bool allow) {
    if (const auto& request = m_pending.get()) m_answer = {request->id, allow};
}

bool FocusArbitrator::canPostGlobalInput() const {
    return *m_borrows > 0 || m_computer.input.sinceLastInput() >= restBeforeInput;
}

// The other windows of the app that has the focus for a moment. Keys must not go there.
struct OtherWindows {
    std::optional<std::set<quint64>> ids;
};

std::optional<quint64> FocusArbitrator::topWindow(const App& app) const {
    auto all = m_computer.windows.all();
    auto top = std::ranges::find(all, app.pid, &Window::pid);
    return top == all.end() ? std::nullopt : std::optional(top->id);
}

bool FocusArbitrator::isInFront(const App& app, std::optional<quint64> window) const {
    if (m_computer.apps.frontmost() != app) return false;
    auto top = topWindow(app);
    return !window || !top || top == window;
}

std::optional<quint64> FocusArbitrator::lookedWindow(const App& app, const RequestScope& scope) const {
    const auto& look = scope->part<ScreenTask>().last;
    auto windows = m_computer.windows.all();
    std::erase_if(windows, [&](const Window& one) { return one.pid != app.pid; });
    if (!look || look->appId != app.id || look->elements.empty() || windows.size() < 2) return {};
    auto all = windows;
    std::erase_if(windows, [&](const Window& one) { return one.title != look->windowTitle; });
    const auto& frame = look->elements.front().frame;
    auto looked = windows.empty() ? std::nullopt : std::optional(windows.front().id);
    if (windows.size() > 1 && frame) looked = Pointer::window(windows, app.pid, frame->center(), {}, frame);
    // A dialog of that window goes first.
    auto dialog =
        std::ranges::find_if(all, [&](const Window& one) { return looked && one.owner == *looked; });
    return dialog == all.end() ? looked : std::optional(dialog->id);
}

bool FocusArbitrator::showsLooked(const App& app, const RequestScope& scope) const {
    auto top = topWindow(app);
    // Windows that opened since the app came forward belong to the work. If an older one is on top, the person went there.
    const auto& others = scope->part<OtherWindows>().ids;
    if (*m_borrows > 0 && others) return !top || !others->contains(*top);
    auto window = lookedWindow(app, scope);
    return !window || !top || top == window;
}

// The app's windows, without the given one (else the front one) and those that belong to it.
std::set<quint64> FocusArbitrator::othersThan(const App& app, std::optional<quint64> window) const {
    auto all = m_computer.windows.all();
    std::erase_if(all, [&](const Window& one) { return one.pid != app.pid; });
    auto wanted = window ? std::ranges::find(all, *window, &Window::id) : all.begin();
    std::set<quint64> others;
    for (const auto& one : all) {
        bool belongs = wanted != all.end()
                       && (one.id == wanted->id || one.id == wanted->owner || one.owner == wanted->id);
        if (!belongs) others.insert(one.id);
    }
    return others;
}

// Keeps input out of the person's windows, as a switch to one is noticed too late. New windows belong to the work.
Subscription FocusArbitrator::sparePersons(const App& borrowed, const std::set<quint64>& others) const {
    auto all = m_computer.windows.all();
    std::vector<quint64> persons;
    for (const auto& one : all) {
        auto owner = std::ranges::find(all, one.owner, &Window::id);
        bool isBorroweds = one.pid == borrowed.pid || (owner != all.end() && owner->pid == borrowed.pid);
        if (!isBorroweds || others.contains(one.id)) persons.push_back(one.id);
    }
    return m_computer.input.spare(std::move(persons));
}

bool FocusArbitrator::hasPersonGoneElsewhere(const Borrow& borrow, const Held& held) const {
    auto front = m_computer.apps.frontmost();
    if (!front) return false;
    if (*front != borrow.app) return front != held.previous && !isDialogOf(borrow.app, *front);
    auto top = topWindow(borrow.app);
    return top && held.others.contains(*top);
}

void FocusArbitrator::followPerson(Held& held, const Borrow& borrow) {
    auto placeIn = [this](const std::optional<App>& app) {
        return Place{app, topWindow(app.value_or(App()))};
    };
    *held.persons = placeIn(held.previous);
    auto note = [this, placeIn, persons = held.persons, borrowed = borrow.app, others = held.others,
                 begun = m_clock.steady()](const App& now) {
        // Without input, the person went nowhere: a file manager may have come to choose a file for the app.
        if (m_computer.input.sinceLastInput() > m_clock.steady() - begun) return;
        auto place = placeIn(now);
        bool isWorks = isDialogOf(borrowed, now);
        if (now == borrowed) isWorks = !place.window || !others.contains(*place.window);
        if (!isWorks) *persons = place;
    };
    held.watching = m_computer.apps.activated.connect(note);
}

Task<FocusArbitrator::Held> FocusArbitrator::take(Borrow borrow, RequestScope scope) {
    auto& apps = m_computer.apps;
    // The person may work in another window of the same app.
    if (!borrow.window && !borrow.staysBehind && *m_borrows == 0)
        borrow.window = lookedWindow(borrow.app, scope);
    Held held;
    bool comesForward = !borrow.staysBehind && !isInFront(borrow.app, borrow.window);
    if (borrow.check) co_await borrow.check();
    if (comesForward || borrow.staysBehind) {
        auto name = borrow.app.name.isEmpty() ? "App" : borrow.app.name;
        bool yielded = co_await awaitUserYield(name, borrow.reason, scope);
        if (!yielded) throw FocusError(name);
        if (borrow.check) co_await borrow.check();
        auto& input = m_computer.input;
        held.keys = std::make_shared<Subscription>(borrow.staysBehind ? input.guardPersonsKeys()
                                                                      : input.holdPersonsKeys());
        if (borrow.staysBehind) spawn(shareKeyboard(borrow, held.keys), "Sharing the keyboard");
    }
    if (borrow.staysBehind && apps.frontmost() != borrow.app) apps.keepBehind(borrow.app);
    if (comesForward) {
        auto name = borrow.app.name.isEmpty() ? "App" : borrow.app.name;
        OrvaneLog::automation.info("[Focus] Borrowing focus briefly for " + name + ": " + borrow.reason
                                   + ".");
        held.previous = apps.frontmost();
        held.others = othersThan(borrow.app, borrow.window);
        followPerson(held, borrow);
        apps.activate(borrow.app, borrow.window);
        // From here on the focus must be given back: a stop only ends the wait.
        auto mayWait = [&, end = m_clock.steady() + 1500ms] {
            return m_clock.steady() < end && !scope.stop.stop_requested() && !doKeysGoAstray();
        };
        while (!isInFront(borrow.app, borrow.window) && mayWait()) co_await m_clock.sleep(25ms);
        // The next key would go to the person's window.
        if (hasPersonGoneElsewhere(borrow, held)) throw FocusError(name);
    }
    if (!borrow.staysBehind) {
        if (!comesForward) held.others = othersThan(borrow.app, borrow.window);
        held.spared = sparePersons(borrow.app, held.others);
    }
    if (borrow.window) co_await m_clock.sleep(200ms);
    if (comesForward && doKeysGoAstray()) {
        co_await bringBack(*held.persons, borrow.app);
        throw FocusError(borrow.app.name);
    }
    if (*m_borrows == 0) {
        auto& others = scope->part<OtherWindows>().ids;
        others.reset();
        if (!borrow.staysBehind) others = comesForward ? held.others : othersThan(borrow.app, {});
    }
    ++*m_borrows;
    held.depth = std::make_shared<Subscription>([borrows = m_borrows] { --*borrows; });
    if (held.keys && !borrow.staysBehind)
        spawn(giveWay(borrow, held.depth, held.keys, held.persons), "Giving way to the person");
    co_return held;
}

// The person's keys are getting lost, and no work is worth that.
bool FocusArbitrator::doKeysGoAstray() const { return m_computer.input.personsKeysWait() == Duration::max(); }

// Ends the work when the person begins to type. The rest is done in another pause.
Task<> FocusArbitrator::giveWay(Borrow borrow, std::weak_ptr<Subscription> depth,
                                std::weak_ptr<Subscription> keys, std::shared_ptr<Place> persons) {
    auto life = m_life.stop();
    while (m_computer.input.personsKeysWait() < longestUnseen) {
        co_await m_clock.sleep(20ms, life);
        if (keys.expired()) co_return;
    }
    OrvaneLog::automation.info("[Focus] Gives way: the person has begun to type.");
    if (auto held = depth.lock()) held->end();
    // Orvane's last letters still belong to the app. The person's keys must not follow them there.
    if (!doKeysGoAstray()) co_await m_clock.sleep(300ms, life);
    auto held = keys.lock();
    if (!held) co_return;
    co_await closeMenus(borrow);
    co_await bringBack(*persons, borrow.app);
    held->end();
}

// The person types on beside the work. An open menu keeps their letters waiting, so it closes before they miss them.
Task<> FocusArbitrator::shareKeyboard(Borrow borrow, std::weak_ptr<Subscription> keys) {
    auto life = m_life.stop();
    while (!doKeysGoAstray()) {
        co_await m_clock.sleep(50ms, life);
        if (keys.expired()) co_return;
        if (m_computer.input.personsKeysWait() >= longestUnseen) co_await closeMenus(borrow);
    }
    if (auto held = keys.lock()) held->end();
}

// An open menu of the app would take what the person types next, and has Save and Quit in it.
Task<> FocusArbitrator::closeMenus(Borrow borrow) {
    constexpr int deepest = 5;
    auto computer = m_computer;
    auto& clock = m_clock;
    // After Escape, Qt's menu bar keeps the keyboard, and the person's next letter would open another menu.
    if (borrow.menu && computer.input.menuHasKeyboard(borrow.app.pid)) {
        co_await computer.accessibility.press(*borrow.menu, {});
        co_await clock.sleep(50ms);
    }
    for (int level = 0; level < deepest && computer.input.closeMenu(borrow.app.pid); ++level)
        co_await clock.sleep(50ms);
}

// A busy app may open its menu long after the press. In the background, only Orvane can have asked for it.
Task<> FocusArbitrator::closeLateMenus(Borrow borrow) {
    auto life = m_life.stop();
    auto end = m_clock.steady() + timeForLateMenus;
    while (m_clock.steady() < end) {
        // The menu of a later press must be read first.
        if (*m_borrows == 0 && m_computer.apps.frontmost() != borrow.app) co_await closeMenus(borrow);
        throwIfStopped(life);
        co_await m_clock.sleep(50ms, life);
        // The sleep may have ended before the stop.
        throwIfStopped(life);
    }
}

// A desktop service may show the app's dialogs.
bool FocusArbitrator::isDialogOf(const App& app, const App& front) const {
    auto all = m_computer.windows.all();
    auto window = std::ranges::find(all, front.pid, &Window::pid);
    auto owner = window == all.end() ? all.end() : std::ranges::find(all, window->owner, &Window::id);
    return owner != all.end() && owner->pid == app.pid;
}

Task<> FocusArbitrator::giveBack(Borrow borrow, Held held) {
    held.depth->end();
    co_await closeMenus(borrow);
    if (borrow.staysBehind) {
        m_lateKeys = held.keys;
        m_lateKeysEnd = m_clock.after(timeForLateMenus + 1s, [this] { m_lateKeys.reset(); });
        spawn(closeLateMenus(borrow), "Closing a late menu");
    }
    auto& apps = m_computer.apps;
    held.watching.end();
    // The person may have gone elsewhere by themselves.
    auto front = apps.frontmost();
    bool isWhereWeLeftIt = !front || *front == borrow.app || isDialogOf(borrow.app, *front);
    auto all = m_computer.windows.all();
    // If no app has the keyboard, the first window is only the topmost.
    if (front && !all.empty() && held.others.contains(all.front().id)) isWhereWeLeftIt = false;
    if (isWhereWeLeftIt) co_await bringBack(*held.persons, borrow.app);
}

Task<> FocusArbitrator::bringBack(Place persons, App borrowed) {
    auto& apps = m_computer.apps;
    if (!persons.app || !apps.isRunning(*persons.app)) co_return;
    // A later press would bring the app forward again, or hit the person's window.
    for (int test = 0; test < 50 && m_computer.input.isPointerBusy(); ++test) co_await m_clock.sleep(10ms);
    // LibreOffice comes forward again after a press in its toolbar.
    auto isOurs = [&] {
        auto front = apps.frontmost();
        return !front || *front == borrowed || isDialogOf(borrowed, *front);
    };
    for (int round = 0; round < 3 && !isInFront(*persons.app, persons.window); ++round) {
        // If any other app is in front, the person went there.
        if (round > 0 && !isOurs()) break;
        apps.activate(*persons.app, persons.window);
        for (int test = 0; test < 20 && !isInFront(*persons.app, persons.window); ++test)
            co_await m_clock.sleep(25ms);
        // The app must notice that it has the keyboard.
        co_await m_clock.sleep(50ms);
    }
    // The press may open its window only now.
    if (*persons.app != borrowed) apps.keepBehind(borrowed);
}

} // namespace orvane

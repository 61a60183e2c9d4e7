#include "platform/Borrowed.h"

#include "platform/Accessibility.h"
#include "platform/Input.h"
#include "platform/Windows.h"

#include <algorithm>

namespace orvane {

std::optional<quint64> Borrowed::topWindow(const Platform& computer, const App& app) {
    auto all = computer.windows.all();
    auto top = std::ranges::find(all, app.pid, &Window::pid);
    return top == all.end() ? std::nullopt : std::optional(top->id);
}

bool Borrowed::isInFront(const Platform& computer, const App& app, std::optional<quint64> window) {
    if (computer.apps.frontmost() != app) return false;
    auto top = topWindow(computer, app);
    return !window || !top || top == window;
}

Borrowed::Place Borrowed::placeIn(const std::optional<App>& app) const {
    return {app, topWindow(m_computer, app.value_or(App()))};
}

// ---- Taking it

Task<std::shared_ptr<Borrowed>> Borrowed::take(Screen screen, Loan loan, std::stop_token stop) {
    std::shared_ptr<Borrowed> borrowed(new Borrowed(std::move(screen), std::move(loan)));
    bool isLent = co_await borrowed->begin(stop);
    if (!isLent) borrowed.reset();
    co_return borrowed;
}

Task<bool> Borrowed::begin(std::stop_token stop) {
    bool isInFront = this->isInFront(m_computer, m_loan.app, m_loan.window);
    bool comesForward = !m_loan.staysBehind && !isInFront;
    if (m_loan.staysBehind || comesForward) m_keys = co_await m_computer.input.holdPersonsKeys();
    if (m_loan.staysBehind && !isInFront) {
        // Only now, so that no key slips through in between.
        m_behind = m_computer.apps.keepBehind(m_loan.app);
        m_keys.end();
    }
    if (!m_loan.staysBehind) {
        m_others = windowsBeside();
        bool isThere = true;
        if (comesForward) isThere = co_await bringForward(stop);
        if (!isThere) co_return false;
        m_spared = sparePersons();
    }
    if (m_loan.window) co_await m_clock.sleep(200ms);
    if (comesForward && doKeysGoAstray()) {
        co_await bringBack();
        co_return false;
    }
    m_isOurs = m_screen.lent.begin();
    if (m_keys || m_behind) spawn(watch(weak_from_this(), m_screen), "Giving way to the person");
    co_return true;
}

// False when the person has gone elsewhere: the next key would go to their window.
Task<bool> Borrowed::bringForward(std::stop_token stop) {
    auto previous = m_computer.apps.frontmost();
    m_persons = placeIn(previous);
    m_watching = m_computer.apps.activated.connect(
        [this, begun = m_clock.steady()](const App& now) { notePerson(now, begun); });
    m_computer.apps.activate(m_loan.app, m_loan.window);
    // From here on the window must be given back: a stop only ends the wait.
    auto mayWait = [&, end = m_clock.steady() + 1500ms] {
        return m_clock.steady() < end && !stop.stop_requested() && !doKeysGoAstray();
    };
    while (!isInFront(m_computer, m_loan.app, m_loan.window) && mayWait()) co_await m_clock.sleep(25ms);
    bool isElsewhere = hasPersonGoneElsewhere(previous);
    co_return !isElsewhere;
}

// Without the window that is lent and those that belong to it.
std::set<quint64> Borrowed::windowsBeside() const {
    auto all = m_computer.windows.all();
    std::erase_if(all, [&](const Window& one) { return one.pid != m_loan.app.pid; });
    auto wanted = m_loan.window ? std::ranges::find(all, *m_loan.window, &Window::id) : all.begin();
    std::set<quint64> others;
    for (const auto& one : all) {
        bool belongs = wanted != all.end()
                       && (one.id == wanted->id || one.id == wanted->owner || one.owner == wanted->id);
        if (!belongs) others.insert(one.id);
    }
    return others;
}

// Keeps input out of the person's windows, as a switch to one is noticed too late. New windows belong to the work.
Subscription Borrowed::sparePersons() const {
    auto all = m_computer.windows.all();
    std::vector<quint64> persons;
    for (const auto& one : all) {
        auto owner = std::ranges::find(all, one.owner, &Window::id);
        int pid = m_loan.app.pid;
        bool isLent = one.pid == pid || (owner != all.end() && owner->pid == pid);
        if (!isLent || m_others.contains(one.id)) persons.push_back(one.id);
    }
    return m_computer.input.spare(std::move(persons));
}

// ---- The person meanwhile

// A desktop service may show the app's dialogs.
bool Borrowed::isDialogOfApp(const App& front) const {
    auto all = m_computer.windows.all();
    auto window = std::ranges::find(all, front.pid, &Window::pid);
    auto owner = window == all.end() ? all.end() : std::ranges::find(all, window->owner, &Window::id);
    return owner != all.end() && owner->pid == m_loan.app.pid;
}

bool Borrowed::hasPersonGoneElsewhere(const std::optional<App>& previous) const {
    auto front = m_computer.apps.frontmost();
    if (!front) return false;
    if (*front != m_loan.app) return front != previous && !isDialogOfApp(*front);
    auto top = topWindow(m_computer, m_loan.app);
    return top && m_others.contains(*top);
}

void Borrowed::notePerson(const App& inFront, Duration begun) {
    // Without input, the person went nowhere: a file manager may have come to choose a file for the app.
    if (m_computer.input.sinceLastInput() > m_clock.steady() - begun) return;
    auto place = placeIn(inFront);
    bool isWorks = isDialogOfApp(inFront);
    if (inFront == m_loan.app) isWorks = !place.window || !m_others.contains(*place.window);
    if (!isWorks) m_persons = place;
}

// Where no key can wait, the person's keys are getting lost, and no work is worth that.
bool Borrowed::doKeysGoAstray() const { return m_computer.input.personsKeysWait() == Duration::max(); }

Task<> Borrowed::watch(std::weak_ptr<Borrowed> lent, Screen screen) {
    // Nobody types longer than this without seeing a letter.
    constexpr Duration longestUnseen = 3s;
    while (true) {
        co_await screen.clock.sleep(20ms, screen.end);
        throwIfStopped(screen.end);
        auto borrowed = lent.lock();
        if (!borrowed || !borrowed->isOurs()) co_return;
        if (screen.computer.input.personsKeysWait() < longestUnseen) continue;
        // Behind the person's window, only an open menu keeps their keys waiting.
        if (borrowed->m_behind) {
            co_await borrowed->closeMenus();
        } else {
            co_await borrowed->giveWay();
        }
    }
}

// The person has begun to type. The rest of the work is done in another pause.
Task<> Borrowed::giveWay() {
    m_isOurs.end();
    // Orvane's last letters still belong to the app. The person's keys must not follow them there.
    if (!doKeysGoAstray()) co_await m_clock.sleep(300ms);
    if (!m_keys) co_return;
    co_await closeMenus();
    bool isElsewhere = hasPersonGoneElsewhere(m_persons.app);
    if (!isElsewhere) co_await bringBack();
    m_keys.end();
}

// ---- Giving it back

// An open menu of the app would take what the person types next, and has Save and Quit in it.
Task<> Borrowed::closeMenus() {
    constexpr int deepest = 5;
    auto& input = m_computer.input;
    int pid = m_loan.app.pid;
    // After Escape, Qt's menu bar keeps the keyboard, and the person's next letter would open another menu.
    if (m_loan.menu && input.menuHasKeyboard(pid)) {
        co_await m_computer.accessibility.press(*m_loan.menu, {});
        co_await m_clock.sleep(50ms);
    }
    for (int level = 0; level < deepest && input.closeMenu(pid); ++level) co_await m_clock.sleep(50ms);
}

// A busy app may open its menu long after the press. In the background, only Orvane can have asked for it.
Task<> Borrowed::closeLateMenus(std::shared_ptr<Borrowed> lent, std::stop_token end) {
    constexpr Duration longest = 3s;
    for (auto last = lent->m_clock.steady() + longest; lent->m_clock.steady() < last;) {
        // The menu of a later press must be read first.
        bool isNext = !lent->m_screen.lent.isIdle();
        if (!isNext && lent->m_computer.apps.frontmost() != lent->m_loan.app) co_await lent->closeMenus();
        throwIfStopped(end);
        co_await lent->m_clock.sleep(50ms, end);
        // The sleep may have ended before the stop.
        throwIfStopped(end);
    }
}

Task<> Borrowed::giveBack() {
    auto self = shared_from_this();
    m_isOurs.end();
    co_await closeMenus();
    m_watching.end();
    m_spared.end();
    // The person may have gone elsewhere by themselves. But after the app's window has closed, the desktop chooses any other.
    auto front = m_computer.apps.frontmost();
    bool isWhereWeLeftIt =
        !front || *front == m_loan.app || isDialogOfApp(*front) || !topWindow(m_computer, m_loan.app);
    auto all = m_computer.windows.all();
    // If no app has the keyboard, the first window is only the topmost.
    if (front && !all.empty() && m_others.contains(all.front().id)) isWhereWeLeftIt = false;
    if (m_behind) {
        spawn(closeLateMenus(self, m_screen.end), "Closing a late menu");
    } else if (isWhereWeLeftIt) {
        co_await bringBack();
    }
    m_behind.end();
    m_keys.end();
}

Task<> Borrowed::bringBack() {
    auto& apps = m_computer.apps;
    auto persons = m_persons;
    if (!persons.app || !apps.isRunning(*persons.app)) co_return;
    // A later press would bring the app forward again, or hit the person's window.
    for (int test = 0; test < 50 && m_computer.input.isPointerBusy(); ++test) co_await m_clock.sleep(10ms);
    // LibreOffice comes forward again after a press in its toolbar.
    auto isOurs = [&] {
        auto front = apps.frontmost();
        return !front || *front == m_loan.app || isDialogOfApp(*front);
    };
    auto isBack = [&] { return isInFront(m_computer, *persons.app, persons.window); };
    for (int round = 0; round < 3 && !isBack(); ++round) {
        // If any other app is in front, the person went there.
        if (round > 0 && !isOurs()) break;
        apps.activate(*persons.app, persons.window);
        for (int test = 0; test < 20 && !isBack(); ++test) co_await m_clock.sleep(25ms);
        // The app must notice that it has the keyboard.
        co_await m_clock.sleep(50ms);
    }
    // The press may open its window only now.
    if (*persons.app != m_loan.app) apps.keepBehind(m_loan.app).end();
}

} // namespace orvane

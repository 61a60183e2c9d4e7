#include "platform/linux/PersonsWindow.h"

#include "platform/linux/ProcessTable.h"
#include "platform/linux/wayland/Session.h"

#include <algorithm>

#include <ctime>
#include <unistd.h>

namespace orvane {

// A launcher may keep running, as LibreOffice's does, while a process that it started owns the windows.
static bool isOneOf(const std::vector<int>& processes, int pid) {
    constexpr int mostLaunchers = 4;
    for (int level = 0; pid > 1 && level < mostLaunchers; ++level) {
        if (std::ranges::count(processes, pid)) return true;
        auto process = ProcessTable::process(pid);
        pid = process ? process->parent : 0;
    }
    return false;
}

PersonsWindow::PersonsWindow(const XServer& server, HeldKeys& keys) : m_server(server), m_keys(keys) {
    for (auto* timer : {&m_end, &m_uncovering}) timer->setSingleShot(true);
    m_end.callOnTimeout([this] { end(); });
    m_uncovering.callOnTimeout([this] { uncover(); });
}

Subscription PersonsWindow::keep(Works works) {
    auto inFront = m_server.activeWindow();
    end();
    // A window that has just closed still counts as the active one.
    if (m_server.describe({inFront}).empty()) return {};
    m_kept = Kept{.works = std::move(works)};
    for (const auto& window : m_server.windows()) m_kept->known.push_back(window.id);
    goTo(inFront);
    m_unasked.emplace([this](int pid) { return m_kept && isOneOf(m_kept->works.processes, pid); });
    m_appearing = m_unasked->appearing.connect([this] { m_uncovering.start(500ms); });
    return Subscription([this, count = ++m_count] {
        if (count == m_count && m_kept) m_end.start(10s);
    });
}

void PersonsWindow::add(int process) {
    if (!m_kept) return;
    m_kept->works.processes.push_back(process);
    goTo(m_kept->inFront);
}

void PersonsWindow::end() {
    m_end.stop();
    m_kept.reset();
    m_unasked.reset();
    m_keys.guard({});
}

void PersonsWindow::goTo(xcb_window_t window) {
    m_kept->inFront = window;
    // In a Wayland session, no key can be kept from a window.
    if (Session::isWayland()) return;
    auto isWorks = [processes = m_kept->works.processes](int pid) { return isOneOf(processes, pid); };
    m_keys.guard(HeldKeys::Guard{.theirs = window, .isWorks = isWorks});
}

// Some apps raise a new window without the keyboard, which would hide what the person types.
void PersonsWindow::uncover() {
    if (!m_kept) return;
    auto all = m_server.windows();
    bool isCovered = !all.empty() && all.front().id != m_kept->inFront;
    if (isCovered && m_server.activeWindow() == m_kept->inFront)
        m_server.request("_NET_ACTIVE_WINDOW", m_kept->inFront);
}

void PersonsWindow::goToOurs(xcb_window_t window) {
    if (!m_kept) return;
    if (!m_kept->beforeOurs) m_kept->beforeOurs = m_kept->inFront;
    goTo(window);
}

static std::chrono::milliseconds age(const App& app) {
    timespec sinceBoot{};
    ::clock_gettime(CLOCK_BOOTTIME, &sinceBoot);
    auto started = app.startedAt * 1000 / ::sysconf(_SC_CLK_TCK);
    return std::chrono::milliseconds(sinceBoot.tv_sec * 1000 + sinceBoot.tv_nsec / 1'000'000 - started);
}

// An idle person calls no app: a browser may come by itself, for a link that was pressed behind their window. But an app that
// they started earlier may be slow to start and to show its window.
bool PersonsWindow::comesUncalled(const App& app, const XWindow& window, const XWindow& persons) const {
    constexpr auto rest = 1s, longestStart = 2s;
    auto idle = m_server.idle();
    if (Session::isWayland() || window.id == m_server.broughtForward() || idle < rest) return false;
    if (m_kept->calls->haveClicked() || persons.pid == app.pid) return false;
    return std::ranges::count(m_kept->known, window.id) || age(app) + longestStart < idle;
}

// A window of an app that works goes back, unless the person called it by a click or by keys.
bool PersonsWindow::sendBack(const App& app, const XWindow& window) {
    if (!m_kept) return false;
    auto all = m_server.windows();
    auto findTheirs = [&] {
        return std::ranges::find_if(
            all, [&](const XWindow& one) { return one.id == m_kept->inFront && !one.minimised; });
    };
    auto persons = findTheirs();
    // After a window of Orvane's closes, the window manager activates any other one.
    if (persons == all.end() && m_kept->beforeOurs) {
        goTo(std::exchange(m_kept->beforeOurs, 0));
        persons = findTheirs();
    }
    bool isPutAway = persons == all.end();
    // A service of the desktop may show the app's dialogs.
    auto owner = std::ranges::find(all, window.owner, &XWindow::id);
    const auto& works = m_kept->works;
    auto isOne = [&](int pid) { return isOneOf(works.processes, pid); };
    bool isMeant = isOne(app.pid) || (!app.id.isEmpty() && works.id == app.id)
                   || (owner != all.end() && isOne(owner->pid));
    bool isUncalled = !isPutAway && comesUncalled(app, window, *persons);
    if (!isMeant && !isUncalled) {
        // The person has switched to another window.
        goTo(window.id);
        m_kept->beforeOurs = 0;
        return false;
    }
    auto& calls = *m_kept->calls;
    bool isKnown = std::ranges::count(m_kept->known, window.id) > 0;
    // The person may have clicked a notice above their window, and Wayland reports no clicks. But a window that comes by itself
    // comes at once.
    bool isLate = isKnown && std::chrono::steady_clock::now() - m_kept->since > 1500ms;
    bool isOnTheirs = !isPutAway && persons->pixels.contains(m_server.pointer());
    bool isClicked = calls.haveClicked() ? isLate || !isOnTheirs : isLate && Session::isWayland();
    if (isPutAway || isClicked || (isKnown && calls.haveUsedKeys())) {
        end();
        return false;
    }
    m_server.request("_NET_ACTIVE_WINDOW", m_kept->inFront);
    return true;
}

} // namespace orvane

/*
 * Keeps the latest list of windows that a desktop's source reports, and gives each window name a
 * number to serve as its id. A subclass hands over a full report through set(), which replaces the
 * list, links dialogs to their owners and announces a new active window. One mutex guards the
 * list, the active id and the numbers, so readers get copies.
 */
#include "platform/linux/wayland/WaylandWindows.h"

#include "platform/linux/wayland/AccessibleWindows.h"
#include "platform/linux/wayland/KWinWindows.h"
#include "platform/linux/wayland/Session.h"

#include <algorithm>

namespace orvane {

std::unique_ptr<WaylandWindows> WaylandWindows::ofThisDesktop() {
    if (Session::desktop() == Session::Desktop::kde) return std::make_unique<KWinWindows>();
    return std::make_unique<AccessibleWindows>();
}

std::vector<XWindow> WaylandWindows::all() const {
    std::lock_guard lock(m_mutex);
    return m_windows;
}

xcb_window_t WaylandWindows::active() const {
    std::lock_guard lock(m_mutex);
    return m_active;
}

void WaylandWindows::set(Known known) const {
    // The ids of an X server have 29 bits.
    constexpr xcb_window_t first = 0x80000000;
    std::lock_guard lock(m_mutex);
    auto before = std::exchange(m_active, 0);
    m_windows.clear();
    for (auto& [name, window] : known.windows) {
        // A known name keeps its number from earlier reports, as emplace changes nothing then.
        // With two names known, a new one gets 0x80000002.
        window.id = m_numbers.emplace(name, first + xcb_window_t(m_numbers.size())).first->second;
        window.knowsItsPlace = false;
        if (name == known.active) m_active = window.id;
        m_windows.push_back(std::move(window));
    }
    // A second pass, because an owner may stand later in the report than its dialog. Both lists
    // have the same order, so one index serves both.
    for (size_t i = 0; i < m_windows.size(); ++i) {
        auto owner = known.owners.find(known.windows[i].first);
        if (owner != known.owners.end()) m_windows[i].owner = m_numbers[owner->second];
    }
    // Some desktop services that show a dialog for an app end its title with that of the app's window.
    for (auto& dialog : m_windows) {
        // A dialog "Open File - Notes" goes to the first window titled "Notes" of another process.
        // This replaces an owner set above.
        auto isOwner = [&](const XWindow& one) {
            return one.pid != dialog.pid && !one.title.isEmpty() && dialog.title.endsWith(" - " + one.title);
        };
        auto owner = std::ranges::find_if(m_windows, isOwner);
        if (owner != m_windows.end()) dialog.owner = owner->id;
    }
    // A report that changes only the list sends no signal.
    if (m_active == before) return;
    auto tell = [this] {
        if (!m_isBringing) activeChanged.send();
    };
    // Queued, so that listeners run in this object's thread and without the lock; m_isBringing is
    // read only then.
    QMetaObject::invokeMethod(const_cast<WaylandWindows*>(this), tell, Qt::QueuedConnection);
}

QString WaylandWindows::nameOf(xcb_window_t window) const {
    std::lock_guard lock(m_mutex);
    for (const auto& [name, number] : m_numbers) {
        if (number == window) return name;
    }
    return {};
}

} // namespace orvane

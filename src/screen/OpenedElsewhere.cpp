/*
 * Compares the open windows at each note() with those of the note before, and collects the names
 * of other regular apps that have a new one until told() hands them out and forgets them.
 */
#include "screen/OpenedElsewhere.h"

#include "platform/Windows.h"

#include <algorithm>

namespace orvane {

void OpenedElsewhere::note(const Platform& computer, const App& working) {
    auto apps = computer.apps.running();
    std::set<quint64> open;
    for (const auto& window : computer.windows.all()) {
        // Recorded before any test, so that a window that is passed over now does not look new at
        // the next note. The first note only records, as there is nothing to compare with.
        open.insert(window.id);
        // A dialog belongs to the app that asked for it.
        if (!m_known || m_known->contains(window.id) || window.owner || window.pid == working.pid) continue;
        auto app = std::ranges::find(apps, window.pid, &App::pid);
        if (app == apps.end() || app->kind != App::Kind::regular || app->name.isEmpty()) continue;
        m_apps.insert(app->name);
        m_last = window.id;
    }
    m_known = open;
}

QString OpenedElsewhere::told() {
    QString text;
    for (const auto& name : std::exchange(m_apps, {}))
        text +=
            "\n" + name + " has opened a window meanwhile. To work there, call open_app(\"" + name + "\").";
    return text;
}

bool OpenedElsewhere::isInFront(const Platform& computer) const {
    auto windows = computer.windows.all();
    return !windows.empty() && windows.front().id == m_last;
}

} // namespace orvane

// The app that the person works in, even while one of Orvane's own windows has the keyboard.
#pragma once

#include "platform/Apps.h"

namespace orvane {

class FocusMemory {
public:
    explicit FocusMemory(Apps& apps)
        : m_apps(apps),
          m_last(apps.frontmost()),
          m_activated(apps.activated.connect([this](const App& app) { m_last = app; })) {}

    // Nothing when no other app is in front and the last one has ended.
    std::optional<App> target() const {
        if (auto front = m_apps.frontmost()) return front;
        return m_last && m_apps.isRunning(*m_last) ? m_last : std::nullopt;
    }

private:
    Apps& m_apps;
    std::optional<App> m_last;
    Subscription m_activated;
};

} // namespace orvane

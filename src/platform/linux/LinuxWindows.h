// Windows as the window manager lists them.
#pragma once

#include "platform/Windows.h"
#include "platform/linux/LinuxDisplays.h"
#include "platform/linux/XServer.h"

#include <unistd.h>

namespace orvane {

class LinuxWindows : public Windows {
public:
    LinuxWindows(const XServer& server, const LinuxDisplays& displays)
        : m_server(server), m_displays(displays) {}

    std::vector<Window> all() const override {
        std::vector<Window> windows;
        for (const auto& window : m_server.windows()) {
            if (window.kind == XWindow::Kind::panel || window.pid == ::getpid()) continue;
            windows.push_back({.id = window.id,
                               .pid = window.pid,
                               .title = window.title,
                               .bounds = m_displays.toPoints(window.pixels),
                               .onScreen = window.onScreen});
        }
        return windows;
    }

private:
    const XServer& m_server;
    const LinuxDisplays& m_displays;
};

} // namespace orvane

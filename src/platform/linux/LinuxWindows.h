// Windows as the window manager lists them.
#pragma once

#include "platform/Windows.h"
#include "platform/linux/LinuxDisplays.h"

namespace orvane {

// Joins the X server's windows with the displays' conversion from pixels to points, and hands
// changes to the server. Both are held by reference, so they must outlive this object.
class LinuxWindows : public Windows {
public:
    LinuxWindows(const XServer& server, const LinuxDisplays& displays)
        : m_server(server), m_displays(displays) {}

    std::vector<Window> all() const override;
    void activate(quint64 window) override;
    void restore(quint64 window) override;
    void minimise(quint64 window) override;
    std::optional<QString> ownWithKeyboard() const override;
    Task<bool> screenLocked() override;

private:
    const XServer& m_server;
    const LinuxDisplays& m_displays;
};

} // namespace orvane

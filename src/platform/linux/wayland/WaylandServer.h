// The windows of a Wayland session: those of X11 apps from its X server, the others from WaylandWindows.
#pragma once

#include "platform/linux/wayland/WaylandWindows.h"

namespace orvane {

class WaylandServer : public XServer {
public:
    WaylandServer();

    std::vector<XWindow> windows() const override;
    xcb_window_t activeWindow() const override;
    QPoint person() const override;
    std::vector<XWindow> describe(const std::vector<xcb_window_t>& ids) const override;
    void request(const char* what, xcb_window_t window) const override;

    // Some windows come forward only by keys.
    void lendKeys(WaylandWindows::Keys keys) { m_others->keys = std::move(keys); }

private:
    std::unique_ptr<WaylandWindows> m_others = WaylandWindows::ofThisDesktop();
    Subscription m_watching;
};

} // namespace orvane

// Keys grabbed from the X server, where each belongs to one program.
#pragma once

#include "platform/HotKeys.h"
#include "platform/linux/XServer.h"

#include <map>

namespace orvane {

class LinuxHotKeys : public HotKeys {
public:
    explicit LinuxHotKeys(XEvents& events);

    Subscription grab(QKeyCombination key, std::function<void()> pressed) override;

private:
    // The server's number of the key and its modifiers.
    using Grab = std::pair<xcb_keycode_t, uint16_t>;

    XEvents& m_events;
    std::shared_ptr<std::map<Grab, std::function<void()>>> m_grabs =
        std::make_shared<std::map<Grab, std::function<void()>>>();
    // When a key was last let go.
    xcb_timestamp_t m_released = 0;
    Subscription m_watching;
};

} // namespace orvane

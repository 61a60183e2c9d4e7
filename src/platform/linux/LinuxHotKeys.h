// Keys grabbed from the X server, where each belongs to one program.
#pragma once

#include "platform/HotKeys.h"
#include "platform/linux/XServer.h"

#include <map>

namespace orvane {

class LinuxHotKeys : public HotKeys {
public:
    explicit LinuxHotKeys(XEvents& events);

    Subscription grab(QKeyCombination key, const QString& purpose, std::function<void()> pressed,
                      std::function<void()> released) override;

private:
    // The key's code and its modifiers.
    using Grab = std::pair<xcb_keycode_t, uint16_t>;
    struct Owner {
        std::function<void()> pressed, released;
        bool isDown = false;
    };
    using Grabs = std::map<Grab, Owner>;

    static void press(Grabs& grabs, const xcb_key_press_event_t& event);
    static void release(Grabs& grabs, xcb_keycode_t code);

    XEvents& m_events;
    std::shared_ptr<Grabs> m_grabs = std::make_shared<Grabs>();
    xcb_timestamp_t m_released = 0;
    Subscription m_watching;
};

} // namespace orvane

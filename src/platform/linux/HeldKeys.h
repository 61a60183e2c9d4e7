// Keeps what the person types while it lives, and types it afterwards into whatever is in front then: an app that Orvane has
// brought forward for a moment gets none of it. What Orvane itself presses goes its way.
#pragma once

#include "platform/linux/XServer.h"

#include <QTimer>

#include <set>

#include <xcb/xinput.h>

namespace orvane {

class HeldKeys {
public:
    HeldKeys();
    ~HeldKeys();

private:
    void letUp();
    void read();
    void press(bool isDown, xcb_keycode_t key);
    void typeAgain();
    void awaitServer();
    void letGo();
    void holdModifiersAgain(xcb_input_device_id_t keyboard);

    // Events come to whoever has asked for them: a connection of its own keeps them apart.
    XServer m_server;
    std::vector<xcb_input_device_id_t> m_keyboards;
    struct Stroke {
        bool isDown;
        xcb_keycode_t key;
    };
    std::vector<Stroke> m_strokes;
    // Shift and its like, as far as the person holds them.
    std::set<xcb_keycode_t> m_modifiers, m_heldModifiers;
    // Nobody is to find their keyboard dead.
    QTimer m_longest;
};

} // namespace orvane

// Keeps what the person types while it lives, and types it afterwards into whatever is in front then: an app that Orvane has
// brought forward for a moment gets none of it. What Orvane itself presses goes its way.
#pragma once

#include "platform/linux/XServer.h"

#include <QDeadlineTimer>

#include <atomic>
#include <chrono>
#include <memory>
#include <set>
#include <thread>

#include <xcb/xinput.h>

namespace orvane {

class HeldKeys {
public:
    explicit HeldKeys(std::chrono::milliseconds longest = std::chrono::seconds(10));
    ~HeldKeys();
    // For all who need it at this moment: until the last of them lets go.
    static std::shared_ptr<HeldKeys> hold();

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
    std::atomic<bool> m_isFree = false;
    // What was typed longer ago was for a window that may be gone, and might be a password.
    const QDeadlineTimer m_isFresh{std::chrono::seconds(30)};
    // Nobody is to find their keyboard dead, whatever keeps the main thread.
    std::jthread m_longest;
};

} // namespace orvane

// Keeps what the person types while it lives, and types it afterwards into whatever is in front then: an app that Orvane has
// brought forward for a moment gets none of it. What Orvane itself presses goes its way.
#pragma once

#include "base/Clock.h"
#include "platform/linux/XServer.h"

#include <QTimer>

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
    // For work behind the person's window, which may open a menu or a window at any moment: each key waits only while one of
    // those has the keyboard, and none can go there. Main thread.
    static std::shared_ptr<HeldKeys> guard();
    // What they hold now; nothing when nobody does.
    static std::shared_ptr<HeldKeys> held();

    // How long the first key has waited; 0 when none does. While somebody asks, the keyboard stays held. Main thread.
    Duration waited();

private:
    static std::shared_ptr<HeldKeys> share();
    void take();
    void giveBack();
    void pass();
    bool isSwitchingKeyDown() const;
    xcb_window_t inFront() const;
    void learnWindows();
    std::set<xcb_keycode_t> keysDown() const;
    void letUp();
    void read();
    void press(bool isDown, xcb_keycode_t key);
    void pressNothing();
    void lift(xcb_keycode_t key);
    // Alt and what comes with it is still to be typed.
    bool isSwitching() const;
    enum class Modifiers { comeUp, stayDown };
    void typeAgain(Modifiers after = Modifiers::comeUp);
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
    std::optional<std::chrono::steady_clock::time_point> m_firstPress;
    // Shift and its like, as far as the person holds them.
    std::set<xcb_keycode_t> m_modifiers, m_heldModifiers;
    // Alt and its like, with which people go to another window, and where their pointer was when they did.
    std::set<xcb_keycode_t> m_switching;
    std::optional<QPoint> m_switchedAt;
    std::atomic<bool> m_isFree = false;
    // Those who need every key held. Without them the keys are passed on.
    std::weak_ptr<void> m_holders;
    QTimer m_passing;
    // The windows that were there before the work, by the outermost of each.
    std::set<xcb_window_t> m_known;
    // Down for the person between two of their keys: they may click with them.
    std::set<xcb_keycode_t> m_leftDown;
    // The person goes to another window, with their own keyboard.
    bool m_isAway = false;
    // When the main thread was last known to run. Nobody is to find their keyboard dead, whatever keeps it.
    std::atomic<std::chrono::steady_clock::time_point> m_alive = std::chrono::steady_clock::now();
    std::jthread m_longest;
};

} // namespace orvane

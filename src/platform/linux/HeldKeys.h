// Holds back what the person types while it lives, and then types it into the window in front: an app that Orvane brings
// forward for a moment gets none of it. Orvane's own keys are not held.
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
    // Shared by all callers, until the last of them lets go.
    static std::shared_ptr<HeldKeys> hold();
    // For work behind the person's window, which may open a menu or a window at any moment: keys wait only while one of those
    // has the keyboard, and never reach it. Main thread.
    static std::shared_ptr<HeldKeys> guard();
    // The keys that are held now; null when nobody holds them.
    static std::shared_ptr<HeldKeys> held();

    // How long the first key has waited; 0 when none does. Each call keeps the keyboard held for longer. Main thread.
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
    // Whether Alt or its like is among the keys still to be typed, or held with them.
    bool isSwitching() const;
    enum class Modifiers { comeUp, stayDown };
    void typeAgain(Modifiers after = Modifiers::comeUp);
    void awaitServer();
    void letGo();
    void holdModifiersAgain(xcb_input_device_id_t keyboard);

    // A connection of its own, because events go to the connection that asked for them.
    XServer m_server;
    std::vector<xcb_input_device_id_t> m_keyboards;
    struct Stroke {
        bool isDown;
        xcb_keycode_t key;
    };
    std::vector<Stroke> m_strokes;
    std::optional<std::chrono::steady_clock::time_point> m_firstPress;
    // Shift and its like: all of them, and those that the person holds.
    std::set<xcb_keycode_t> m_modifiers, m_heldModifiers;
    // Alt and its like, with which people switch windows, and where the pointer was when they did.
    std::set<xcb_keycode_t> m_switching;
    std::optional<QPoint> m_switchedAt;
    std::atomic<bool> m_isFree = false;
    // The callers that need every key held. Without them, keys are passed on.
    std::weak_ptr<void> m_holders;
    QTimer m_passing;
    // The outermost windows that existed before the work.
    std::set<xcb_window_t> m_known;
    // Modifiers that stay down between two of the person's keys, because they may click with them.
    std::set<xcb_keycode_t> m_leftDown;
    // The person is switching windows, and has their keyboard back.
    bool m_isAway = false;
    // When the main thread was last known to run. If it hangs, the keyboard is released.
    std::atomic<std::chrono::steady_clock::time_point> m_alive = std::chrono::steady_clock::now();
    std::jthread m_longest;
};

} // namespace orvane

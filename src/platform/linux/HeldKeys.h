// Keeps what the person types out of the apps that Orvane works in. Works on a thread of its own, so that a busy Orvane delays
// no letter. Orvane's own keys pass.
//
//     auto held = keys.hold();                                // until this ends, every key waits
//     keys.guard({.theirs = window, .isWorks = isWorks});     // until `guard({})`, keys go to this window only
#pragma once

#include "base/Clock.h"
#include "platform/linux/XServer.h"

#include <atomic>
#include <functional>
#include <set>
#include <thread>

#include <xcb/xinput.h>

namespace orvane {

class HeldKeys {
public:
    // The keyboard is free again if nobody asks for so long how long its keys have waited: the main thread hangs.
    explicit HeldKeys(std::chrono::milliseconds patience = std::chrono::seconds(10));
    ~HeldKeys();

    // The keys go to the window in front when the last of these ends.
    Subscription hold();
    // Ends when no key gets through any more.
    Task<> areHeld();

    struct Guard {
        // The person's window. Keys wait while another window has the keyboard, or a menu of a process that works.
        xcb_window_t theirs = 0;
        // Any thread.
        std::function<bool(int pid)> isWorks;
    };
    void guard(std::optional<Guard> guard);

    // How long the first key has waited; 0 when none waits.
    Duration waited();

private:
    struct Wish {
        int holds = 0;
        std::optional<Guard> guard;
        explicit operator bool() const { return holds > 0 || guard; }
    };
    Wish wish() const;
    void change(const std::function<void(Wish&)>& how);
    void work(std::stop_token stop);
    void sleep(std::chrono::milliseconds longest);

    // All others run on the thread.
    void take();
    void keep();
    void pass(const Guard& guard);
    bool isTheirs(const Guard& guard);
    bool hasHadKeyboard(xcb_window_t other, std::chrono::milliseconds longest);
    void giveBack();
    bool isSwitchingKeyDown() const;
    std::set<xcb_keycode_t> keysDown() const;
    void letUp();
    void read();
    void press(bool isDown, xcb_keycode_t key);
    void pressNothing();
    void lift(xcb_keycode_t key);
    void liftLeft();
    // Whether Alt or its like is among the keys still to be typed, or held with them.
    bool isSwitching() const;
    enum class Modifiers { comeUp, stayDown };
    void typeAgain(Modifiers after = Modifiers::comeUp);
    xcb_window_t hearOfFocus();
    void awaitSwitcher();
    void awaitServer();
    void letGo();
    void holdModifiersAgain(xcb_input_device_id_t keyboard);

    // A connection of its own, because events go to the connection that asked for them.
    XServer m_server;
    const std::chrono::milliseconds m_patience;
    mutable std::mutex m_mutex;
    Wish m_wish;
    std::vector<Completion<>> m_awaiting;
    const int m_news;
    using Time = std::chrono::steady_clock::time_point;
    // When the main thread was last known to run.
    std::atomic<Time> m_alive = std::chrono::steady_clock::now();
    // When the first of the waiting keys was pressed; the epoch if none waits.
    std::atomic<Time> m_firstPress{};
    // Where the pointer was when the last hold ended.
    std::atomic<QPoint> m_pointerAtEnd{};

    std::vector<xcb_input_device_id_t> m_keyboards;
    struct Stroke {
        bool isDown;
        xcb_keycode_t key;
    };
    std::vector<Stroke> m_strokes;
    // Shift and its like: all of them, and those that the person holds.
    std::set<xcb_keycode_t> m_modifiers, m_heldModifiers;
    // Alt and its like, with which people switch windows, and where the pointer was when they did.
    std::set<xcb_keycode_t> m_switching;
    std::optional<QPoint> m_switchedAt;
    // Modifiers that stay down between two of the person's keys, because they may click with them.
    std::set<xcb_keycode_t> m_leftDown;
    // Another program has taken the keyboard from the window that had it.
    bool m_isTaken = false;
    // Keys are passed on, not kept.
    bool m_isPassing = false;
    // The person is switching windows, and has their keyboard back.
    bool m_isAway = false;
    // Another window that has the keyboard while keys wait, and since when. The root stands for an unseen menu.
    struct {
        xcb_window_t window = 0;
        Time since{};
    } m_other;
    std::jthread m_thread;
};

} // namespace orvane

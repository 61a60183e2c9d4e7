// Keeps the person's window in front, and what they type in it, while apps work behind it. Main thread.
#pragma once

#include "platform/Apps.h"
#include "platform/linux/HeldKeys.h"
#include "platform/linux/PersonsCalls.h"
#include "platform/linux/UnaskedWindows.h"

#include <QTimer>

namespace orvane {

class PersonsWindow {
public:
    PersonsWindow(const XServer& server, HeldKeys& keys);

    struct Works {
        std::vector<int> processes;
        // Of an app that has no process yet, or another one soon. May be empty.
        QString id;
    };
    // Until some seconds after the subscription ends, the window that is now in front stays there, unless the person leaves it.
    Subscription keep(Works works);
    void add(int process);
    // Any window may come to the front.
    void end();
    bool isKept() const { return m_kept.has_value(); }

    // Takes note of the window that has come to the front. Returns whether it was sent back.
    bool sendBack(const App& app, const XWindow& window);
    // One of Orvane's own windows has come to the front: the person types there, and then goes back.
    void goToOurs(xcb_window_t window);

private:
    struct Kept {
        Works works;
        xcb_window_t inFront = 0;
        // The person's window before they came to one of Orvane's.
        xcb_window_t beforeOurs = 0;
        // The windows that existed before: the person may want one of them next.
        std::vector<xcb_window_t> known;
        std::unique_ptr<PersonsCalls> calls = std::make_unique<PersonsCalls>();
        std::chrono::steady_clock::time_point since = std::chrono::steady_clock::now();
    };
    void goTo(xcb_window_t window);
    void uncover();
    bool comesUncalled(const App& app, const XWindow& window, const XWindow& persons) const;

    const XServer& m_server;
    HeldKeys& m_keys;
    std::optional<Kept> m_kept;
    // Tells one `keep` from the next.
    int m_count = 0;
    QTimer m_end, m_uncovering;
    std::optional<UnaskedWindows> m_unasked;
    Subscription m_appearing;
};

} // namespace orvane

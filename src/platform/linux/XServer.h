// The X server of this desktop and what the window manager tells about its windows. Any thread, but for
// events. Without a display every question has an empty answer.
#pragma once

#include "base/Signal.h"

#include <QRect>
#include <QSocketNotifier>
#include <QString>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <optional>
#include <vector>

#include <xcb/xcb.h>

namespace orvane {

struct FreeReply {
    void operator()(void* reply) const { std::free(reply); }
};
template <class Reply>
using XReply = std::unique_ptr<Reply, FreeReply>;

struct XWindow {
    enum class Kind {
        normal,
        dialog,
        panel,
        // Stands there until the app has started, and may belong to a launcher.
        splash,
        other
    };

    xcb_window_t id = 0;
    int pid = 0;
    QString title;
    // "Mousepad", "org.gnome.gedit": by it a window finds its desktop file.
    QString windowClass;
    Kind kind = Kind::normal;
    // Without the shadow that some apps draw around themselves.
    QRect pixels;
    bool onScreen = true;
    bool minimised = false;
    // The window to which it belongs, as a dialog does.
    xcb_window_t owner = 0;
    // Those of Wayland do not: what stands in them is told as it stands there, in units of so many pixels. 0 when nobody knows.
    bool knowsItsPlace = true;
    double pixelsPerUnit = 0;
};

class XServer {
public:
    XServer();
    virtual ~XServer();

    xcb_connection_t* connection() const { return m_connection; }
    bool isConnected() const { return m_root != 0; }
    xcb_window_t root() const { return m_root; }
    xcb_atom_t atom(const char* name) const;
    // Asking for something that a server does not have would end the connection.
    bool has(xcb_extension_t& extension) const;

    // Front to back.
    virtual std::vector<XWindow> windows() const;
    // Open menus and what else the window manager does not manage.
    std::vector<XWindow> popups() const;
    // The one that has the keyboard; 0 when none has.
    virtual xcb_window_t activeWindow() const;
    // Another window has it, of which no event of the server tells. Main thread.
    Signal<> activeChanged;
    // Some program keeps all keys for itself, as one with an open menu does.
    bool isKeyboardTaken() const;
    // Where the pointer is, in pixels.
    QPoint pointer() const;
    // Since anybody touched keyboard or pointer, programs too; 0 where nobody knows.
    std::chrono::milliseconds idle() const;
    // Where the person works: there, as far as anybody knows.
    virtual QPoint person() const { return pointer(); }
    // Of all screens together, in pixels.
    QSize size() const;
    // Without those that are gone.
    virtual std::vector<XWindow> describe(const std::vector<xcb_window_t>& ids) const;
    // Asks the window manager to do something with a window: "_NET_CLOSE_WINDOW", "WM_CHANGE_STATE" to minimise
    // it.
    virtual void request(const char* what, xcb_window_t window) const;
    // The window that Orvane last asked to have in front.
    xcb_window_t broughtForward() const { return m_broughtForward; }

    // Tells the window manager that nobody asked for the window: shown, it gets no keyboard.
    void markUnasked(xcb_window_t window) const;
    // Shows a minimised window again, behind the one in front.
    void restore(xcb_window_t window) const;

    // The numbers in a property, at most `limit`.
    std::vector<quint32> numbers(xcb_window_t window, const char* property, int limit = 4096) const;

private:
    xcb_connection_t* m_connection;
    xcb_window_t m_root = 0;
    mutable std::atomic<xcb_window_t> m_broughtForward = 0;
};

// A connection for those who wait for something to happen. Main thread.
class XEvents {
public:
    XEvents();

    const XServer server;
    Signal<xcb_generic_event_t> arrived;
    // Calls the function when the window manager tells something new about the whole desktop.
    Subscription whenChanged(const char* property, std::function<void()> function);

    // Replies can bring events with them that would otherwise wait for the next one: call this after a
    // request.
    void deliverSoon();

private:
    void deliver();

    std::unique_ptr<QSocketNotifier> m_ready;
};

} // namespace orvane

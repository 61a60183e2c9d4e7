// The X server of this desktop, and what the window manager tells about its windows. Any thread, except for events. Without a
// display, every answer is empty.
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
        // Shown until the app has started. It may belong to a launcher.
        splash,
        other
    };

    xcb_window_t id = 0;
    int pid = 0;
    QString title;
    // "Mousepad", "org.gnome.gedit": leads to the window's desktop file.
    QString windowClass;
    Kind kind = Kind::normal;
    // Without the shadow that some apps draw around themselves.
    QRect pixels;
    bool onScreen = true;
    bool minimised = false;
    // The window to which it belongs, as a dialog does.
    xcb_window_t owner = 0;
    // The app and the id of its accessible element, on desktops where the apps report their windows.
    QString element;
    // False for Wayland windows: their elements report places within the window, in units of `pixelsPerUnit` (0 if unknown).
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
    // Using an extension that the server lacks would end the connection.
    bool has(xcb_extension_t& extension) const;

    // Front to back.
    virtual std::vector<XWindow> windows() const;
    // Open menus and other windows that the window manager does not manage.
    std::vector<XWindow> popups() const;
    // The window that has the keyboard; 0 if none has it.
    virtual xcb_window_t activeWindow() const;
    // Another window has the keyboard, and the server sent no event about it. Main thread.
    Signal<> activeChanged;
    // The window to which keys go, at times one inside an app's window; 0 if none.
    xcb_window_t focus() const;
    // The window and those in which it lies, the innermost first.
    std::vector<xcb_window_t> around(xcb_window_t window) const;
    // Whether a program keeps all keys for itself, as one with an open menu does.
    bool isKeyboardTaken() const;
    // In pixels.
    QPoint pointer() const;
    // The time since the last input, by the person or by a program. 0 if unknown.
    std::chrono::milliseconds idle() const;
    // Where the person works: at the pointer, unless a subclass knows better.
    virtual QPoint person() const { return pointer(); }
    // Of all screens together, in pixels.
    QSize size() const;
    // Leaves out windows that are gone.
    virtual std::vector<XWindow> describe(const std::vector<xcb_window_t>& ids) const;
    // Asks the window manager to do something with a window: "_NET_CLOSE_WINDOW", or "WM_CHANGE_STATE" to minimise it.
    virtual void request(const char* what, xcb_window_t window) const;
    // The window that Orvane last asked to have in front.
    xcb_window_t broughtForward() const { return m_broughtForward; }

    // Tells the window manager that nobody asked for the window: it gets no keyboard when it is shown.
    void markUnasked(xcb_window_t window) const;
    // Shows a minimised window again, behind the one in front.
    void restore(xcb_window_t window) const;

    std::vector<quint32> numbers(xcb_window_t window, const char* property, int limit = 4096) const;

private:
    xcb_connection_t* m_connection;
    xcb_window_t m_root = 0;
    mutable std::atomic<xcb_window_t> m_broughtForward = 0;
};

// A connection that delivers the server's events. Main thread.
class XEvents {
public:
    XEvents();

    const XServer server;
    Signal<xcb_generic_event_t> arrived;
    // Calls `function` when the window manager changes this property of the whole desktop.
    Subscription whenChanged(const char* property, std::function<void()> function);

    // Call this after a request: events that came with the reply would otherwise wait for the next event.
    void deliverSoon();

private:
    void deliver();

    std::unique_ptr<QSocketNotifier> m_ready;
};

} // namespace orvane

/*
 * Talks to the X server over Qt's own connection to learn where windows stand, what covers them
 * and which one is active, and asks the window manager for changes. A query sends its request,
 * waits for the reply and frees it; a failed reply, perhaps because the window has just gone, is
 * read as an empty or zero answer. The larger questions draw on two sources: properties that the
 * window manager keeps, and the server's own window tree. A watch, started on first use, reports
 * when such answers may have changed.
 */
#include "ui/window/WindowServer.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QRegion>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <set>

#include <xcb/shape.h>
#include <xcb/xfixes.h>

namespace orvane::WindowServer {

// Null when Qt does not run on X11. The functions that query or change windows use the connection
// without a check, so callers test it first.
xcb_connection_t* connection() {
    auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

// `false` lets the server create a name that it does not know yet, so XCB_ATOM_NONE comes back
// only when the request fails. Every call waits for the server.
xcb_atom_t atom(const char* name) {
    auto cookie = xcb_intern_atom(connection(), false, uint16_t(std::strlen(name)), name);
    auto* reply = xcb_intern_atom_reply(connection(), cookie, nullptr);
    xcb_atom_t atom = reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    std::free(reply);
    return atom;
}

xcb_window_t root() { return xcb_setup_roots_iterator(xcb_get_setup(connection())).data->root; }

// Replaces the whole property. The request is only queued here and leaves with the next flush or
// the next wait for a reply.
void setNumbers(WId window, const char* property, const std::vector<quint32>& numbers, xcb_atom_t type) {
    xcb_change_property(connection(), XCB_PROP_MODE_REPLACE, xcb_window_t(window), atom(property), type, 32,
                        uint32_t(numbers.size()), numbers.data());
}

std::vector<quint32> numbers(xcb_window_t window, const char* property) {
    // Counted in units of four bytes, so this is also the largest number of values returned; a
    // longer list loses its end.
    constexpr uint32_t most = 4096;
    auto cookie =
        xcb_get_property(connection(), false, window, atom(property), XCB_GET_PROPERTY_TYPE_ANY, 0, most);
    auto* reply = xcb_get_property_reply(connection(), cookie, nullptr);
    if (!reply) return {};
    auto* first = static_cast<quint32*>(xcb_get_property_value(reply));
    std::vector<quint32> numbers;
    // A property that does not exist has format 0 and gives an empty list. `value_len` counts
    // values of that format, not bytes, so it needs no division.
    if (reply->format == 32) numbers.assign(first, first + reply->value_len);
    std::free(reply);
    return numbers;
}

// The compositor owns this selection.
static constexpr auto compositorName = "_NET_WM_CM_S0";

bool isComposited() {
    auto cookie = xcb_get_selection_owner(connection(), atom(compositorName));
    auto* reply = xcb_get_selection_owner_reply(connection(), cookie, nullptr);
    bool composited = reply && reply->owner != XCB_NONE;
    std::free(reply);
    return composited;
}

namespace {

// Reports changes of the whole desktop.
class DesktopWatch : public QAbstractNativeEventFilter {
public:
    Signal<> compositor, windows;

    // Without X11 nothing is installed and both signals stay silent.
    DesktopWatch() {
        auto* server = connection();
        if (!server) return;
        // Qt itself subscribes to the properties of the root window.
        m_order = atom("_NET_CLIENT_LIST_STACKING");
        m_active = atom("_NET_ACTIVE_WINDOW");
        qGuiApp->installNativeEventFilter(this);
        auto* extension = xcb_get_extension_data(server, &xcb_xfixes_id);
        if (!extension || !extension->present) return;
        // The server assigns each extension its event numbers, so this one is known only at run
        // time. Without XFixes it stays -1, which no event type equals, and only `windows` is
        // sent.
        m_selection = extension->first_event + XCB_XFIXES_SELECTION_NOTIFY;
        xcb_xfixes_select_selection_input(server, root(), atom(compositorName),
                                          XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER
                                              | XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_WINDOW_DESTROY
                                              | XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_CLIENT_CLOSE);
    }

    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
        // The top bit marks events that another client sent. Without the mask, a property event of
        // type 28 would arrive as 156 and be missed.
        int type = static_cast<const xcb_generic_event_t*>(message)->response_type & 0x7F;
        if (type == XCB_PROPERTY_NOTIFY) {
            auto changed = static_cast<const xcb_property_notify_event_t*>(message)->atom;
            if (changed == m_order || changed == m_active) windows.send();
        } else if (type == m_selection) {
            // Events on Qt's own window are about other selections.
            if (static_cast<const xcb_xfixes_selection_notify_event_t*>(message)->window == root())
                compositor.send();
        }
        // False passes the event on to Qt, which needs it too.
        return false;
    }

private:
    int m_selection = -1;
    xcb_atom_t m_order = XCB_ATOM_NONE, m_active = XCB_ATOM_NONE;
};

// Built at the first call, which must come after the application object exists, because the
// constructor installs its filter there.
DesktopWatch& desktop() {
    static DesktopWatch watch;
    return watch;
}

} // namespace

Signal<>& compositorChanged() { return desktop().compositor; }
Signal<>& windowsChanged() { return desktop().windows; }

// The window's rectangle in pixels of the screen; empty if it is not shown.
static QRect placeOf(xcb_window_t window) {
    auto* server = connection();
    // All three requests go out before the first reply is awaited, so the server is waited for
    // about once, not three times. The origin is translated to the root because the geometry
    // counts from the parent, which may be a window manager's frame.
    auto attributesCookie = xcb_get_window_attributes(server, window);
    auto sizeCookie = xcb_get_geometry(server, window);
    auto originCookie = xcb_translate_coordinates(server, window, root(), 0, 0);
    auto* attributes = xcb_get_window_attributes_reply(server, attributesCookie, nullptr);
    auto* size = xcb_get_geometry_reply(server, sizeCookie, nullptr);
    auto* origin = xcb_translate_coordinates_reply(server, originCookie, nullptr);
    QRect place;
    bool isSeen = attributes && attributes->map_state == XCB_MAP_STATE_VIEWABLE
                  && attributes->_class == XCB_WINDOW_CLASS_INPUT_OUTPUT;
    if (isSeen && size && origin) place = QRect(origin->dst_x, origin->dst_y, size->width, size->height);
    std::free(attributes);
    std::free(size);
    std::free(origin);
    return place;
}

static bool isOurs(xcb_window_t window) {
    auto windows = QGuiApplication::allWindows();
    // Checks `handle()` first, because `winId()` would create a native window for one that has
    // none.
    return std::ranges::any_of(windows,
                               [&](auto* one) { return one->handle() && one->winId() == WId(window); });
}

// Windows of other apps, from the lowest to the highest.
static std::vector<xcb_window_t> windowsAbove(WId window) {
    auto all = numbers(root(), "_NET_CLIENT_LIST_STACKING");
    // Drops all windows below this one; the next line drops this one too if it is ours. From A,
    // ours, B, C remain B and C. A window that is not in the list leaves nothing.
    all.erase(all.begin(), std::ranges::find(all, xcb_window_t(window)));
    std::erase_if(all, isOurs);
    return all;
}

// A window's parent, and its children from the lowest to the highest.
struct Family {
    std::vector<xcb_window_t> children;
    xcb_window_t parent = 0;
};

static Family familyOf(xcb_window_t window) {
    auto* reply = xcb_query_tree_reply(connection(), xcb_query_tree(connection(), window), nullptr);
    if (!reply) return {};
    auto* first = xcb_query_tree_children(reply);
    Family family{{first, first + xcb_query_tree_children_length(reply)}, reply->parent};
    std::free(reply);
    return family;
}

// Climbs to the ancestor directly below the root. Window managers often wrap a window in a frame,
// and the root's children include that frame, not the window.
static xcb_window_t frameOf(xcb_window_t window) {
    for (auto parent = familyOf(window).parent; parent && parent != root(); parent = familyOf(parent).parent)
        window = parent;
    return window;
}

// A compositor's transparent window lets clicks through, so it covers nothing. GNOME's takes clicks only in its bar.
static QRegion clickable(xcb_window_t window) {
    auto cookie = xcb_shape_get_rectangles(connection(), window, XCB_SHAPE_SK_INPUT);
    auto* reply = xcb_shape_get_rectangles_reply(connection(), cookie, nullptr);
    if (!reply) return {};
    auto* parts = xcb_shape_get_rectangles_rectangles(reply);
    QRegion region;
    for (int i = 0; i < xcb_shape_get_rectangles_rectangles_length(reply); ++i)
        region += QRect(parts[i].x, parts[i].y, parts[i].width, parts[i].height);
    std::free(reply);
    QRect place = placeOf(window);
    // The shape counts from the window's corner, so it is moved to its place on the screen. A
    // window that is not shown has an empty place and therefore an empty region.
    return region.translated(place.topLeft()) & place;
}

// `part` is in pixels from the window's corner. Each window of another app above ours cuts its
// clickable region out of `seen`, so two that hide half each cover the part together. A window
// that is not shown counts as covered, and so does an empty part.
bool isCovered(WId window, const QRect& part) {
    QRect place = placeOf(xcb_window_t(window));
    if (place.isEmpty()) return true;
    QRegion seen = part.translated(place.topLeft());
    std::set<xcb_window_t> ours;
    for (auto* one : QGuiApplication::allWindows()) {
        if (one->handle()) ours.insert(frameOf(xcb_window_t(one->winId())));
    }
    // Includes windows that no window manager knows, such as that of a locked screen.
    auto all = familyOf(root()).children;
    for (auto above = std::ranges::find(all, frameOf(xcb_window_t(window))); above != all.end(); ++above) {
        if (!ours.contains(*above)) seen -= clickable(*above);
    }
    return seen.isEmpty();
}

static bool has(xcb_window_t window, const char* state) {
    return std::ranges::count(numbers(window, "_NET_WM_STATE"), atom(state)) > 0;
}

static bool isFullScreen(xcb_window_t window) { return has(window, "_NET_WM_STATE_FULLSCREEN"); }

bool isMinimised(xcb_window_t window) { return has(window, "_NET_WM_STATE_HIDDEN"); }

xcb_window_t fullScreenAbove(WId window) {
    for (auto above : windowsAbove(window)) {
        // The centre decides which screen counts: a window centred at x = 2500 is not under an app
        // that fills 0 to 1919 on the screen beside it.
        if (isFullScreen(above) && placeOf(above).contains(placeOf(xcb_window_t(window)).center()))
            return above;
    }
    return 0;
}

void ask(xcb_window_t window, const char* what, std::array<quint32, 5> how) {
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = window;
    message.type = atom(what);
    std::ranges::copy(how, message.data.data32);
    // Goes to the root with these masks because the window manager listens there; `window` only
    // names the subject. No reply comes, so the caller cannot tell from here whether the wish was
    // granted.
    xcb_send_event(connection(), false, root(),
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&message));
    xcb_flush(connection());
}

// Window managers hold back windows that push themselves forward, so this names the person as the source.
void activate(xcb_window_t window) {
    constexpr quint32 askedByPerson = 2;
    // The other four values become zero.
    ask(window, "_NET_ACTIVE_WINDOW", {askedByPerson});
}

xcb_window_t active() {
    auto active = numbers(root(), "_NET_ACTIVE_WINDOW");
    return active.empty() ? 0 : active.front();
}

void takeKeyboard(xcb_window_t window) {
    // Goes straight to the X server, past the window manager. The server refuses a window that is
    // not viewable. If the window disappears later, the keyboard goes to its parent.
    xcb_set_input_focus(connection(), XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
    xcb_flush(connection());
}

xcb_window_t otherInFront() {
    auto all = numbers(root(), "_NET_CLIENT_LIST_STACKING");
    auto isChoice = [](xcb_window_t window) {
        return !isOurs(window) && !placeOf(window).isEmpty() && !has(window, "_NET_WM_STATE_SKIP_TASKBAR");
    };
    // Searches backwards, because the list runs from the lowest window to the highest. Zero means
    // that no window qualifies.
    auto found = std::find_if(all.rbegin(), all.rend(), isChoice);
    return found == all.rend() ? 0 : *found;
}

bool isStillInFront(xcb_window_t window) {
    if (isOurs(window)) return !placeOf(window).isEmpty();
    // An app stays in front while one of our windows has the keyboard, so clicking a panel above
    // it does not end its turn. If another app becomes active, it does.
    return isFullScreen(window) && (active() == window || isOurs(active()));
}

} // namespace orvane::WindowServer

/*
 * Asks the X server about windows, pointer, keyboard and screen, and sends the window manager its
 * requests. A question goes out as a cookie and is answered by a reply that XReply frees; a failed
 * reply turns into an empty value or 0. `windows` and `popups` only gather ids, and `describe`
 * turns both into XWindow. `m_root` stays 0 without a display, which is what `isConnected` tests.
 * XEvents has a connection of its own and passes on what arrives there through the Qt event loop.
 */
#include "platform/linux/XServer.h"

#include <QByteArrayView>

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>

#include <xcb/res.h>
#include <xcb/screensaver.h>

namespace orvane {

// xcb_connect gives back an object even when it fails, so the destructor can disconnect in both
// cases.
XServer::XServer() {
    int screen = 0;
    m_connection = xcb_connect(nullptr, &screen);
    if (xcb_connection_has_error(m_connection)) return;
    auto screens = xcb_setup_roots_iterator(xcb_get_setup(m_connection));
    // The display name may choose a screen: ":0.1" sets `screen` to 1, which takes one step. The
    // test of `rem` stops at the last screen if the number is too high.
    for (; screen > 0 && screens.rem > 1; --screen) xcb_screen_next(&screens);
    m_root = screens.data->root;
}

XServer::~XServer() { xcb_disconnect(m_connection); }

// Waits for the server only the first time a name is asked for. The lock is held during that wait,
// so two threads never ask for the same name at once.
xcb_atom_t XServer::atom(const char* name) const {
    // The numbers are the server's, and a program has only one server.
    static std::mutex mutex;
    // The keys are views that do not own their text. Each name must therefore live as long as the
    // program, as a string literal does.
    static std::map<QByteArrayView, xcb_atom_t> known;
    std::lock_guard lock(mutex);
    auto found = known.find(name);
    if (found != known.end()) return found->second;
    auto cookie = xcb_intern_atom(m_connection, false, uint16_t(std::strlen(name)), name);
    XReply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(m_connection, cookie, nullptr));
    // A failure is not remembered, so the next call asks again.
    if (!reply) return XCB_ATOM_NONE;
    return known.emplace(name, reply->atom).first->second;
}

bool XServer::has(xcb_extension_t& extension) const {
    if (!isConnected()) return false;
    // The result belongs to xcb's own cache and must not be freed, hence no XReply here.
    const auto* found = xcb_get_extension_data(m_connection, &extension);
    return found && found->present;
}

// Sends the question without waiting. `limit` counts units of four bytes, so the usual 1024
// fetches at most 4096 bytes, and a longer value is cut off there.
static xcb_get_property_cookie_t ask(const XServer& server, xcb_window_t window, xcb_atom_t property,
                                     int limit = 1024) {
    return xcb_get_property(server.connection(), false, window, property, XCB_GET_PROPERTY_TYPE_ANY, 0,
                            uint32_t(limit));
}

static QByteArray bytes(const XServer& server, xcb_get_property_cookie_t cookie) {
    XReply<xcb_get_property_reply_t> reply(xcb_get_property_reply(server.connection(), cookie, nullptr));
    if (!reply) return {};
    // The constructor copies the bytes, which is needed because the reply is freed on return.
    return {static_cast<const char*>(xcb_get_property_value(reply.get())),
            xcb_get_property_value_length(reply.get())};
}

// Bytes that do not fill a whole number are dropped: 10 bytes give two numbers. An unset property
// gives an empty list.
static std::vector<quint32> numbers(const QByteArray& bytes) {
    std::vector<quint32> all(size_t(bytes.size()) / sizeof(quint32));
    if (!all.empty()) std::memcpy(all.data(), bytes.data(), all.size() * sizeof(quint32));
    return all;
}

std::vector<quint32> XServer::numbers(xcb_window_t window, const char* property, int limit) const {
    if (!isConnected()) return {};
    // The namespace is spelled out because the method of the same name hides the free function.
    return orvane::numbers(bytes(*this, ask(*this, window, atom(property), limit)));
}

xcb_window_t XServer::activeWindow() const {
    auto active = numbers(m_root, "_NET_ACTIVE_WINDOW", 1);
    return active.empty() ? 0 : active.front();
}

QSize XServer::size() const {
    if (!isConnected()) return {};
    XReply<xcb_get_geometry_reply_t> all(
        xcb_get_geometry_reply(m_connection, xcb_get_geometry(m_connection, m_root), nullptr));
    return all ? QSize(all->width, all->height) : QSize();
}

xcb_window_t XServer::focus() const {
    XReply<xcb_get_input_focus_reply_t> focus(
        xcb_get_input_focus_reply(m_connection, xcb_get_input_focus(m_connection), nullptr));
    // The server answers 0 for no focus and 1 for "whatever is under the pointer". Neither is a
    // window, so only larger values count.
    return focus && focus->focus > XCB_INPUT_FOCUS_POINTER_ROOT ? focus->focus : 0;
}

// Climbs from parent to parent with one round trip for each level, and leaves out the root. If a
// window vanishes on the way, the list ends with the last one reached.
std::vector<xcb_window_t> XServer::around(xcb_window_t window) const {
    std::vector<xcb_window_t> all;
    while (window != XCB_NONE && window != m_root) {
        all.push_back(window);
        XReply<xcb_query_tree_reply_t> tree(
            xcb_query_tree_reply(m_connection, xcb_query_tree(m_connection, window), nullptr));
        window = tree ? tree->parent : XCB_NONE;
    }
    return all;
}

// An open menu holds the keyboard, so a grab fails. If the grab succeeds, keys wait until it ends, and none is lost.
bool XServer::isKeyboardTaken() const {
    auto* connection = m_connection;
    // Grabs for the window that has the keyboard. With any other, that window would hear that it has lost the keyboard, and pages
    // would close what the person has just opened there.
    auto window = focus();
    XReply<xcb_grab_keyboard_reply_t> taken(
        xcb_grab_keyboard_reply(connection,
                                xcb_grab_keyboard(connection, true, window ? window : m_root,
                                                  XCB_CURRENT_TIME, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_SYNC),
                                nullptr));
    if (taken && taken->status == XCB_GRAB_STATUS_SUCCESS) {
        // The grab was only a test. Without the flush, the release could stay in xcb's buffer, and
        // the person's keys would stay held back.
        xcb_ungrab_keyboard(connection, XCB_CURRENT_TIME);
        xcb_flush(connection);
    }
    // Other failures, such as a window that is not visible, do not count as taken.
    return taken && taken->status == XCB_GRAB_STATUS_ALREADY_GRABBED;
}

QPoint XServer::pointer() const {
    if (!isConnected()) return {};
    XReply<xcb_query_pointer_reply_t> reply(
        xcb_query_pointer_reply(m_connection, xcb_query_pointer(m_connection, m_root), nullptr));
    return reply ? QPoint(reply->root_x, reply->root_y) : QPoint();
}

// The process behind a window, as the server sees it; 0 when it does not know.
static int processOf(xcb_connection_t* connection, xcb_res_query_client_ids_cookie_t cookie) {
    XReply<xcb_res_query_client_ids_reply_t> reply(
        xcb_res_query_client_ids_reply(connection, cookie, nullptr));
    if (!reply) return 0;
    auto ids = xcb_res_query_client_ids_ids_iterator(reply.get());
    if (ids.rem == 0 || xcb_res_client_id_value_value_length(ids.data) == 0) return 0;
    return int(*xcb_res_client_id_value_value(ids.data));
}

std::chrono::milliseconds XServer::idle() const {
    if (!has(xcb_screensaver_id)) return {};
    XReply<xcb_screensaver_query_info_reply_t> reply(xcb_screensaver_query_info_reply(
        m_connection, xcb_screensaver_query_info(m_connection, m_root), nullptr));
    return std::chrono::milliseconds(reply ? reply->ms_since_user_input : 0);
}

void XServer::request(const char* what, xcb_window_t window) const {
    if (!isConnected()) return;
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = window;
    message.type = atom(what);
    // The time 0 means now. Window managers carry out what a pager asks.
    constexpr uint32_t pager = 2, iconic = 3;
    // Each message has its own layout. Activation has the sender's kind first and the time second;
    // closing has them the other way round. WM_CHANGE_STATE has only the wanted state. Fields left
    // alone are 0 from the initialisation.
    if (std::strcmp(what, "_NET_ACTIVE_WINDOW") == 0) {
        message.data.data32[0] = pager;
        // Stored before the message leaves, so `broughtForward` already names the window when its
        // activation is noticed.
        m_broughtForward = window;
    } else if (std::strcmp(what, "WM_CHANGE_STATE") == 0) {
        message.data.data32[0] = iconic;
    } else {
        message.data.data32[1] = pager;
    }
    // The event goes to the root with these masks because the window manager listens there for
    // requests about its windows.
    xcb_send_event(m_connection, false, m_root,
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&message));
    xcb_flush(m_connection);
}

void XServer::markUnasked(xcb_window_t window) const {
    if (!isConnected()) return;
    constexpr uint32_t never = 0;
    xcb_change_property(m_connection, XCB_PROP_MODE_REPLACE, window, atom("_NET_WM_USER_TIME"),
                        XCB_ATOM_CARDINAL, 32, 1, &never);
    xcb_flush(m_connection);
}

// Some window managers still give the window the keyboard, so the one that had it gets it back.
void XServer::restore(xcb_window_t window) const {
    if (!isConnected()) return;
    // Read before the window is mapped: afterwards the answer could already be the restored
    // window. The mark must also be set first, since window managers read it when the window
    // appears.
    auto inFront = activeWindow();
    markUnasked(window);
    xcb_map_window(m_connection, window);
    xcb_flush(m_connection);
    if (inFront) request("_NET_ACTIVE_WINDOW", inFront);
}

std::vector<XWindow> XServer::windows() const {
    auto ids = numbers(m_root, "_NET_CLIENT_LIST_STACKING");
    // The property lists the lowest window first.
    std::ranges::reverse(ids);
    return describe(ids);
}

// Looks at the root's direct children and keeps those that are visible and bypass the window
// manager. The server lists children from the bottom up, so unlike in `windows`, the uppermost
// comes last.
std::vector<XWindow> XServer::popups() const {
    if (!isConnected()) return {};
    XReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(m_connection, xcb_query_tree(m_connection, m_root), nullptr));
    if (!tree) return {};
    // All attribute questions are sent before the first answer is read. A window that closes in
    // between has no reply and is skipped.
    std::vector<std::pair<xcb_window_t, xcb_get_window_attributes_cookie_t>> asked;
    auto* all = xcb_query_tree_children(tree.get());
    for (int i = 0; i < xcb_query_tree_children_length(tree.get()); ++i)
        asked.emplace_back(all[i], xcb_get_window_attributes(m_connection, all[i]));
    std::vector<xcb_window_t> shown;
    for (auto& [id, cookie] : asked) {
        XReply<xcb_get_window_attributes_reply_t> attributes(
            xcb_get_window_attributes_reply(m_connection, cookie, nullptr));
        if (attributes && attributes->override_redirect && attributes->map_state == XCB_MAP_STATE_VIEWABLE)
            shown.push_back(id);
    }
    return describe(shown);
}

// Keeps the order of `ids`, but the result can be shorter, so its positions must not be matched
// with those of `ids`.
std::vector<XWindow> XServer::describe(const std::vector<xcb_window_t>& ids) const {
    auto workspace = numbers(m_root, "_NET_CURRENT_DESKTOP", 1);
    // Old apps do not tell their process, and sandboxed apps count processes differently.
    bool knowsProcesses = has(xcb_res_id);

    // All questions go out before the first answer is awaited: one round trip instead of hundreds.
    struct Questions {
        // The initialiser below fills these by position. The property cookies share one type, so a
        // swapped pair would compile and mix up the answers.
        xcb_get_property_cookie_t pid, name, oldName, windowClass, type, state, workspace, shadow, owner;
        xcb_res_query_client_ids_cookie_t process;
        xcb_get_geometry_cookie_t size;
        xcb_translate_coordinates_cookie_t origin;
    };
    std::vector<Questions> asked;
    for (auto id : ids) {
        // `atom` waits for the server when a name is new, so the first call makes a few more round
        // trips than later ones.
        auto property = [&](const char* name) { return ask(*this, id, atom(name)); };
        xcb_res_client_id_spec_t process{.client = id, .mask = XCB_RES_CLIENT_ID_MASK_LOCAL_CLIENT_PID};
        asked.push_back(
            {property("_NET_WM_PID"), property("_NET_WM_NAME"), property("WM_NAME"), property("WM_CLASS"),
             property("_NET_WM_WINDOW_TYPE"), property("_NET_WM_STATE"), property("_NET_WM_DESKTOP"),
             property("_GTK_FRAME_EXTENTS"), property("WM_TRANSIENT_FOR"),
             knowsProcesses ? xcb_res_query_client_ids(m_connection, 1, &process)
                            : xcb_res_query_client_ids_cookie_t(),
             xcb_get_geometry(m_connection, id), xcb_translate_coordinates(m_connection, id, m_root, 0, 0)});
    }

    std::vector<XWindow> windows;
    for (size_t i = 0; i < ids.size(); ++i) {
        const auto& questions = asked[i];
        XWindow window{.id = ids[i]};
        // Gives 0 for a property that is unset or unreadable.
        auto first = [&](xcb_get_property_cookie_t cookie) {
            auto all = orvane::numbers(bytes(*this, cookie));
            return all.empty() ? 0 : all.front();
        };
        window.pid = int(first(questions.pid));
        // The server's own answer wins over what the app claims. If the server answers 0, the
        // claimed number stays.
        if (int process = knowsProcesses ? processOf(m_connection, questions.process) : 0)
            window.pid = process;
        auto name = bytes(*this, questions.name), oldName = bytes(*this, questions.oldName);
        window.title = name.isEmpty() ? QString::fromLatin1(oldName) : QString::fromUtf8(name);
        // The instance, a zero, the class, a zero.
        window.windowClass = QString::fromUtf8(bytes(*this, questions.windowClass).split('\0').value(1));
        // Only the first type in the list counts. A window without a type keeps the kind `normal`.
        auto type = first(questions.type);
        if (type == atom("_NET_WM_WINDOW_TYPE_DOCK") || type == atom("_NET_WM_WINDOW_TYPE_DESKTOP")) {
            window.kind = XWindow::Kind::panel;
        } else if (type == atom("_NET_WM_WINDOW_TYPE_DIALOG")) {
            window.kind = XWindow::Kind::dialog;
        } else if (type == atom("_NET_WM_WINDOW_TYPE_SPLASH")) {
            window.kind = XWindow::Kind::splash;
        } else if (type != 0 && type != atom("_NET_WM_WINDOW_TYPE_NORMAL")) {
            window.kind = XWindow::Kind::other;
        }
        window.owner = first(questions.owner);
        auto states = orvane::numbers(bytes(*this, questions.state));
        auto on = first(questions.workspace);
        constexpr quint32 allWorkspaces = 0xFFFFFFFF;
        window.minimised = std::ranges::count(states, atom("_NET_WM_STATE_HIDDEN")) > 0;
        // With workspace 0 current, a window on 2 is not on screen, and one on 0xFFFFFFFF is. If
        // the window manager names no current workspace, only minimising decides.
        window.onScreen =
            !window.minimised && (workspace.empty() || on == workspace.front() || on == allWorkspaces);
        // Only the size is taken from the geometry, because its position is relative to the
        // parent, often a frame of the window manager. The translated origin is relative to the
        // root.
        XReply<xcb_get_geometry_reply_t> size(xcb_get_geometry_reply(m_connection, questions.size, nullptr));
        XReply<xcb_translate_coordinates_reply_t> origin(
            xcb_translate_coordinates_reply(m_connection, questions.origin, nullptr));
        auto shadow = orvane::numbers(bytes(*this, questions.shadow));
        // Without them the window is gone. By now every answer has been fetched: xcb would keep the others for good.
        if (!size || !origin) continue;
        window.pixels = {origin->dst_x, origin->dst_y, size->width, size->height};
        // The property is ordered left, right, top, bottom, but `adjust` takes left, top, right,
        // bottom. With 26, 26, 23, 29, a window of 852 by 652 at (100, 100) becomes 800 by 600 at
        // (126, 123).
        if (shadow.size() == 4)
            window.pixels.adjust(int(shadow[0]), int(shadow[2]), -int(shadow[1]), -int(shadow[3]));
        windows.push_back(std::move(window));
    }
    return windows;
}

// Without a display there is no notifier, and `m_ready` stays null.
XEvents::XEvents() {
    if (!server.isConnected()) return;
    uint32_t mask = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(server.connection(), server.root(), XCB_CW_EVENT_MASK, &mask);
    xcb_flush(server.connection());
    // `m_ready` is declared after `server`, so the notifier is destroyed before the connection
    // closes its descriptor.
    m_ready = std::make_unique<QSocketNotifier>(xcb_get_file_descriptor(server.connection()),
                                                QSocketNotifier::Read);
    QObject::connect(m_ready.get(), &QSocketNotifier::activated, m_ready.get(), [this] { deliver(); });
}

Subscription XEvents::whenChanged(const char* property, std::function<void()> function) {
    if (!server.isConnected()) return {};
    return arrived.connect(
        [property = server.atom(property), function = std::move(function)](const xcb_generic_event_t& event) {
            // The top bit marks events that another program sent with SendEvent. Masking it lets
            // those count too.
            if ((event.response_type & 0x7F) != XCB_PROPERTY_NOTIFY) return;
            if (reinterpret_cast<const xcb_property_notify_event_t&>(event).atom == property) function();
        });
}

// Queued, so the functions run after the caller has returned to the event loop, not in the middle
// of its work.
void XEvents::deliverSoon() {
    if (m_ready)
        QMetaObject::invokeMethod(
            m_ready.get(), [this] { deliver(); }, Qt::QueuedConnection);
}

// Empties the whole queue, because the notifier watches the socket and not what xcb has already
// read from it. A broken connection can leave the socket readable for good, and the notifier would
// then fire without end, so it is switched off.
void XEvents::deliver() {
    while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(server.connection())}) arrived.send(*event);
    // The display is gone, so no more events can come.
    if (xcb_connection_has_error(server.connection())) m_ready->setEnabled(false);
}

} // namespace orvane

/*
 * Announces an app's start to the desktop through X11 client messages and returns the id of that
 * start. Each call uses its own connection and a tiny input-only window, which first yields the
 * server's time for the id and then marks all pieces as one message. Without a connection the id
 * is empty.
 */
#include "platform/linux/wayland/StartNotice.h"

#include "platform/linux/XServer.h"

#include <cstring>

#include <unistd.h>

namespace orvane {

// The server's time, taken from the event that an empty change causes.
static xcb_timestamp_t now(const XServer& server, xcb_window_t window) {
    auto* connection = server.connection();
    xcb_change_property(connection, XCB_PROP_MODE_APPEND, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 0,
                        "");
    xcb_flush(connection);
    // Other events are discarded while waiting. A failed connection yields null, which ends the
    // loop with time 0.
    while (XReply<xcb_generic_event_t> event{xcb_wait_for_event(connection)}) {
        // The mask drops the top bit, which marks events sent by another client.
        if ((event->response_type & 0x7F) == XCB_PROPERTY_NOTIFY)
            return reinterpret_cast<xcb_property_notify_event_t*>(event.get())->time;
    }
    return 0;
}

QString StartNotice::announce(const QString& app) {
    XServer server;
    if (!server.isConnected()) return {};
    auto* connection = server.connection();
    auto window = xcb_generate_id(connection);
    // Without this mask the window gets no property events, and `now` would wait forever.
    uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(connection, 0, window, server.root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                      XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
    static int count = 0;
    auto name = QString("orvane-%1-%2_TIME%3").arg(::getpid()).arg(++count).arg(now(server, window));
    auto message = QString("new: ID=\"%1\" NAME=\"%2\" SCREEN=0").arg(name, app).toUtf8();
    // The message goes out in pieces; a zero marks its end.
    message.append('\0');
    // A message of 45 bytes goes out as 20, 20 and 5; only the first piece has the BEGIN type.
    for (qsizetype at = 0; at < message.size(); at += 20) {
        xcb_client_message_event_t piece{
            .response_type = XCB_CLIENT_MESSAGE,
            .format = 8,
            .window = window,
            .type = server.atom(at ? "_NET_STARTUP_INFO" : "_NET_STARTUP_INFO_BEGIN")};
        std::memcpy(piece.data.data8, message.data() + at,
                    size_t(std::min<qsizetype>(20, message.size() - at)));
        xcb_send_event(connection, false, server.root(), XCB_EVENT_MASK_PROPERTY_CHANGE,
                       reinterpret_cast<const char*>(&piece));
    }
    // Waits for an answer, which proves that all pieces have arrived.
    server.activeWindow();
    return name;
}

} // namespace orvane

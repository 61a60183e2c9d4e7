#include "platform/linux/LinuxClipboard.h"

#include "platform/linux/XServer.h"

#include <QClipboard>
#include <QDeadlineTimer>
#include <QGuiApplication>

#include <poll.h>

namespace orvane {

namespace {

constexpr std::chrono::milliseconds patience{1000};
constexpr qsizetype mostBytes = 64 << 20;

// Asks the owner for its text, as a window that nobody sees.
class Reader {
public:
    QString read() {
        if (!m_server.isConnected()) return {};
        auto* connection = m_server.connection();
        m_window = xcb_generate_id(connection);
        uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
        xcb_create_window(connection, 0, m_window, m_server.root(), 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
        m_place = m_server.atom("ORVANE_CLIPBOARD");
        xcb_convert_selection(connection, m_window, m_server.atom("CLIPBOARD"), m_server.atom("UTF8_STRING"),
                              m_place, XCB_CURRENT_TIME);
        auto answer = wait(XCB_SELECTION_NOTIFY);
        if (!answer
            || reinterpret_cast<xcb_selection_notify_event_t*>(answer.get())->property == XCB_ATOM_NONE)
            return {};

        auto [type, bytes] = take();
        if (type != m_server.atom("INCR")) return QString::fromUtf8(bytes);
        // A long text comes in pieces, each in the place of the last, and ends with an empty one.
        QByteArray text;
        while (text.size() < mostBytes && waitForPiece()) {
            auto piece = take().second;
            if (piece.isEmpty()) return QString::fromUtf8(text);
            text += piece;
        }
        return {};
    }

private:
    XReply<xcb_generic_event_t> wait(int kind) {
        auto* connection = m_server.connection();
        xcb_flush(connection);
        while (true) {
            while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) {
                if ((event->response_type & 0x7F) == kind) return event;
            }
            pollfd ready{.fd = xcb_get_file_descriptor(connection), .events = POLLIN};
            if (m_deadline.hasExpired() || ::poll(&ready, 1, int(m_deadline.remainingTime())) <= 0)
                return nullptr;
        }
    }

    bool waitForPiece() {
        m_deadline.setRemainingTime(patience);
        while (auto event = wait(XCB_PROPERTY_NOTIFY)) {
            const auto& change = *reinterpret_cast<xcb_property_notify_event_t*>(event.get());
            if (change.atom == m_place && change.state == XCB_PROPERTY_NEW_VALUE) return true;
        }
        return false;
    }

    // What lies there, and its type. Taking it away asks for the next piece.
    std::pair<xcb_atom_t, QByteArray> take() {
        auto* connection = m_server.connection();
        XReply<xcb_get_property_reply_t> reply(
            xcb_get_property_reply(connection,
                                   xcb_get_property(connection, true, m_window, m_place,
                                                    XCB_GET_PROPERTY_TYPE_ANY, 0, mostBytes / 4),
                                   nullptr));
        if (!reply) return {};
        return {reply->type, QByteArray(static_cast<const char*>(xcb_get_property_value(reply.get())),
                                        xcb_get_property_value_length(reply.get()))};
    }

    XServer m_server;
    QDeadlineTimer m_deadline{patience};
    xcb_window_t m_window = 0;
    xcb_atom_t m_place = 0;
};

} // namespace

Task<QString> LinuxClipboard::text() {
    if (QGuiApplication::clipboard()->ownsClipboard()) co_return QGuiApplication::clipboard()->text();
    co_return co_await m_worker.run([] { return Reader().read(); });
}

void LinuxClipboard::setText(const QString& text) { QGuiApplication::clipboard()->setText(text); }

} // namespace orvane

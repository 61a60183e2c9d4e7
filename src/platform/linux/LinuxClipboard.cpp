/*
 * Reads and writes the X clipboard and counts its changes. Content that Orvane itself holds comes
 * straight from Qt. For other owners, text() and forms() build a Reader on the worker thread, with
 * its own connection, deadline and window: it asks for a form, waits for the owner's event, then
 * takes the bytes from a property of that window. One property serves all requests, so they must
 * run one after another. changeCount() counts the events queued on a separate connection.
 */
#include "platform/linux/LinuxClipboard.h"

#include <QClipboard>
#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QMimeData>

#include <cstring>

#include <poll.h>
#include <xcb/xfixes.h>

namespace orvane {

namespace {

constexpr std::chrono::milliseconds patience{1000};
constexpr qsizetype mostBytes = 64 << 20;

// Asks the clipboard's owner for its content, through an invisible window.
class Reader {
public:
    explicit Reader(std::chrono::milliseconds limit = patience) : m_deadline(limit) {
        if (!m_server.isConnected()) return;
        auto* connection = m_server.connection();
        m_window = xcb_generate_id(connection);
        // Without this mask, waitForPiece() would hear of no piece. SelectionNotify needs none,
        // since it is sent to this window directly.
        uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
        xcb_create_window(connection, 0, m_window, m_server.root(), 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
        m_place = m_server.atom("ORVANE_CLIPBOARD");
    }

    QString text() { return QString::fromUtf8(read(m_server.atom("UTF8_STRING"))); }

    // TARGETS asks the owner which forms it has. An owner with UTF8_STRING,
    // text/plain;charset=utf-8, text/html, image/bmp and image/png gives text/plain, text/html and
    // image/png.
    std::optional<ClipboardForms> forms() {
        ClipboardForms all;
        auto offered = names(read(m_server.atom("TARGETS")));
        if (offered.contains("UTF8_STRING")) all["text/plain"] = read(m_server.atom("UTF8_STRING"));
        for (const auto& name : offered) {
            // Skips the same text in old encodings, and the protocol's own targets. Of a picture's many formats, one is enough.
            bool isOther = name.contains('/') && !name.startsWith("text/plain")
                           && (!name.startsWith("image/") || name == "image/png");
            if (!isOther) continue;
            auto bytes = read(m_server.atom(name));
            if (!bytes.isEmpty()) all[name] = bytes;
        }
        // One late or cut form voids the whole result, so that the caller does not take a part for
        // everything.
        if (!m_isWhole) return {};
        return all;
    }

private:
    QByteArray read(xcb_atom_t form) {
        if (!m_server.isConnected()) return {};
        xcb_convert_selection(m_server.connection(), m_window, m_server.atom("CLIPBOARD"), form, m_place,
                              XCB_CURRENT_TIME);
        auto answer = wait(XCB_SELECTION_NOTIFY);
        m_isWhole &= answer != nullptr;
        // No property means that the owner refused this form or that nobody owns the clipboard.
        // That is a full answer, so m_isWhole stays as it was.
        if (!answer
            || reinterpret_cast<xcb_selection_notify_event_t*>(answer.get())->property == XCB_ATOM_NONE)
            return {};

        auto [type, bytes] = take();
        // take() has just deleted the INCR property, which tells the owner to write the first
        // piece.
        if (type != m_server.atom("INCR")) return bytes;
        // Long content comes in pieces, each replacing the last. An empty piece ends it.
        QByteArray all;
        // Reaching 64 MiB before the empty piece, or waiting in vain for the next one, drops
        // everything rather than returning cut content.
        while (all.size() < mostBytes && waitForPiece()) {
            auto piece = take().second;
            if (piece.isEmpty()) return all;
            all += piece;
        }
        m_isWhole = false;
        return {};
    }

    QList<QByteArray> names(const QByteArray& atoms) {
        QList<QByteArray> all;
        // Each atom takes four bytes: 10 bytes hold two, and the incomplete rest is ignored.
        for (qsizetype at = 0; at + 4 <= atoms.size(); at += 4) {
            xcb_atom_t atom = 0;
            std::memcpy(&atom, atoms.data() + at, sizeof atom);
            XReply<xcb_get_atom_name_reply_t> reply(xcb_get_atom_name_reply(
                m_server.connection(), xcb_get_atom_name(m_server.connection(), atom), nullptr));
            if (reply)
                all.append({xcb_get_atom_name_name(reply.get()), xcb_get_atom_name_name_length(reply.get())});
        }
        return all;
    }

    // Returns the next event of this kind and drops the others, such as the property event of the
    // owner's first write, which waitForPiece() must not take for a piece. Null means that the
    // deadline passed or poll failed.
    XReply<xcb_generic_event_t> wait(int kind) {
        auto* connection = m_server.connection();
        xcb_flush(connection);
        while (true) {
            // The queue comes first: xcb may have read events along with an earlier reply, and
            // poll would then sleep although they are here.
            while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) {
                // The top bit marks events sent by another client, as SelectionNotify is: 159 &
                // 0x7F is 31.
                if ((event->response_type & 0x7F) == kind) return event;
            }
            pollfd ready{.fd = xcb_get_file_descriptor(connection), .events = POLLIN};
            if (m_deadline.hasExpired() || ::poll(&ready, 1, int(m_deadline.remainingTime())) <= 0)
                return nullptr;
        }
    }

    bool waitForPiece() {
        // Each piece gets a fresh second, so long content may outlast the first deadline while the
        // owner keeps writing.
        m_deadline.setRemainingTime(patience);
        while (auto event = wait(XCB_PROPERTY_NOTIFY)) {
            const auto& change = *reinterpret_cast<xcb_property_notify_event_t*>(event.get());
            // Our own deletions in take() are reported too, with another state, and are passed
            // over.
            if (change.atom == m_place && change.state == XCB_PROPERTY_NEW_VALUE) return true;
        }
        return false;
    }

    // The type and content of the property. Deleting the property asks for the next piece.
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
    QDeadlineTimer m_deadline;
    xcb_window_t m_window = 0;
    xcb_atom_t m_place = 0;
    // False after an answer was too long or came too late.
    bool m_isWhole = true;
};

} // namespace

Task<QString> LinuxClipboard::text() {
    if (QGuiApplication::clipboard()->ownsClipboard()) co_return QGuiApplication::clipboard()->text();
    co_return co_await m_worker.run([] { return Reader().text(); });
}

void LinuxClipboard::setText(const QString& text) { QGuiApplication::clipboard()->setText(text); }

static ClipboardForms own() {
    ClipboardForms all;
    const auto* data = QGuiApplication::clipboard()->mimeData();
    for (const auto& form : data->formats()) all[form] = data->data(form);
    return all;
}

Task<std::optional<ClipboardForms>> LinuxClipboard::forms() {
    if (QGuiApplication::clipboard()->ownsClipboard()) co_return own();
    // The list and all its forms share this time, hence 2000 ms instead of 1000.
    co_return co_await m_worker.run([] { return Reader(2 * patience).forms(); });
}

void LinuxClipboard::setForms(const ClipboardForms& forms) {
    if (forms.empty()) return QGuiApplication::clipboard()->clear();
    auto* data = new QMimeData;
    for (const auto& [form, bytes] : forms) data->setData(form, bytes);
    QGuiApplication::clipboard()->setMimeData(data);
}

// Only the difference between two calls means something: counting starts with the first call, and
// without a server or XFixes the result stays 0.
int LinuxClipboard::changeCount() const {
    if (!m_changes.isConnected() || !m_changes.has(xcb_xfixes_id)) return 0;
    auto* connection = m_changes.connection();
    if (!std::exchange(m_isCounting, true)) {
        XReply<xcb_xfixes_query_version_reply_t> version(
            xcb_xfixes_query_version_reply(connection, xcb_xfixes_query_version(connection, 1, 0), nullptr));
        xcb_xfixes_select_selection_input(connection, m_changes.root(), m_changes.atom("CLIPBOARD"),
                                          XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER
                                              | XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_WINDOW_DESTROY
                                              | XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_CLIENT_CLOSE);
    }
    // The answer to any question arrives after all earlier events.
    XReply<xcb_get_input_focus_reply_t> now(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
    // The server assigns an extension's event numbers at run time: a first event of 87 and an
    // offset of 0 give 87.
    int change =
        xcb_get_extension_data(connection, &xcb_xfixes_id)->first_event + XCB_XFIXES_SELECTION_NOTIFY;
    while (XReply<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) {
        // The server tells every client of new keyboards.
        if ((event->response_type & 0x7F) == change) ++m_count;
    }
    return m_count;
}

} // namespace orvane

#include "platform/linux/LinuxScreenPictures.h"

#include <QBuffer>
#include <QImage>
#include <QThread>

#include <xcb/composite.h>

namespace orvane {

static QByteArray png(const QImage& image) {
    QByteArray png;
    QBuffer file(&png);
    if (!image.save(&file, "PNG", 80)) throw Error("The picture could not be made.");
    return png;
}

static XReply<xcb_get_geometry_reply_t> geometry(const XServer& server, xcb_drawable_t drawable) {
    return XReply<xcb_get_geometry_reply_t>(xcb_get_geometry_reply(
        server.connection(), xcb_get_geometry(server.connection(), drawable), nullptr));
}

static QImage picture(const XServer& server, xcb_drawable_t drawable) {
    auto* connection = server.connection();
    auto size = geometry(server, drawable);
    if (!size) throw Error("The screen did not answer.");
    XReply<xcb_get_image_reply_t> reply(xcb_get_image_reply(
        connection,
        xcb_get_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, drawable, 0, 0, size->width, size->height, ~0u),
        nullptr));
    if (!reply || (reply->depth != 24 && reply->depth != 32))
        throw Error("The screen did not give its picture.");
    return QImage(xcb_get_image_data(reply.get()), size->width, size->height, size->width * 4,
                  QImage::Format_RGB32)
        .copy();
}

// One of its own for each picture: whoever asks on a shared connection waits until all of it has come through.
static void requireScreen(const XServer& server) {
    if (!server.isConnected()) throw Error("There is no screen to take a picture of.");
}

Task<QByteArray> LinuxScreenPictures::wholeScreen() {
    return m_worker.run([] {
        XServer server;
        requireScreen(server);
        return png(picture(server, server.root()));
    });
}

// The window with the frame that the window manager drew around it.
static xcb_window_t frameOf(const XServer& server, xcb_window_t window) {
    while (true) {
        XReply<xcb_query_tree_reply_t> around(
            xcb_query_tree_reply(server.connection(), xcb_query_tree(server.connection(), window), nullptr));
        if (!around) throw Error("The window has gone.");
        if (around->parent == around->root || around->parent == 0) return window;
        window = around->parent;
    }
}

// What a window draws into while the server keeps it apart from the others. Where no compositor asks for that, we do, for
// a moment, in which the app draws what was covered.
static QImage uncovered(const XServer& server, xcb_window_t frame) {
    auto* connection = server.connection();
    if (!server.has(xcb_composite_id)) throw Error("This screen gives no pictures of single windows.");
    XReply<xcb_composite_query_version_reply_t> version(xcb_composite_query_version_reply(
        connection, xcb_composite_query_version(connection, 0, 4), nullptr));
    auto pixmap = xcb_generate_id(connection);
    auto name = [&] {
        XReply<xcb_generic_error_t> error(xcb_request_check(
            connection, xcb_composite_name_window_pixmap_checked(connection, frame, pixmap)));
        return !error;
    };
    if (!name()) {
        xcb_composite_redirect_window(connection, frame, XCB_COMPOSITE_REDIRECT_AUTOMATIC);
        xcb_flush(connection);
        QThread::msleep(200);
        if (!name()) throw Error("The window is not on the screen.");
    }
    // Both end with this connection.
    return picture(server, pixmap);
}

Task<QByteArray> LinuxScreenPictures::window(quint64 id, QRectF part, QSize pixels) {
    QRect wanted(m_displays.toPixels(part.topLeft()), m_displays.toPixels(part.bottomRight()) - QPoint(1, 1));
    return m_worker.run([id, wanted, pixels] {
        XServer server;
        requireScreen(server);
        auto frame = frameOf(server, xcb_window_t(id));
        auto image = uncovered(server, frame);
        auto place = geometry(server, frame);
        if (!place) throw Error("The window has gone.");
        auto cut = wanted.translated(-place->x, -place->y) & image.rect();
        if (cut.isEmpty()) throw Error("The window shows nothing there.");
        return png(image.copy(cut).scaled(pixels, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    });
}

} // namespace orvane

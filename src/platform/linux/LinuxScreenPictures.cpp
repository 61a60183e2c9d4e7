#include "platform/linux/LinuxScreenPictures.h"

#include "platform/linux/XServer.h"

#include <QBuffer>
#include <QImage>

namespace orvane {

static QByteArray picture() {
    // One of its own: whoever asks on a shared connection waits until all of the picture has come through.
    XServer server;
    if (!server.isConnected()) throw Error("There is no screen to take a picture of.");
    auto* connection = server.connection();
    XReply<xcb_get_geometry_reply_t> size(
        xcb_get_geometry_reply(connection, xcb_get_geometry(connection, server.root()), nullptr));
    if (!size) throw Error("The screen did not answer.");
    XReply<xcb_get_image_reply_t> reply(
        xcb_get_image_reply(connection,
                            xcb_get_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, server.root(), 0, 0,
                                          size->width, size->height, ~0u),
                            nullptr));
    if (!reply || (reply->depth != 24 && reply->depth != 32))
        throw Error("The screen did not give its picture.");
    QImage image(xcb_get_image_data(reply.get()), size->width, size->height, size->width * 4,
                 QImage::Format_RGB32);
    QByteArray png;
    QBuffer file(&png);
    if (!image.save(&file, "PNG", 80)) throw Error("The picture could not be made.");
    return png;
}

Task<QByteArray> LinuxScreenPictures::wholeScreen() { return m_worker.run(picture); }

Task<QByteArray> LinuxScreenPictures::window(quint64, QRectF, QSize) {
    throw Error("The window did not give its picture.");
}

} // namespace orvane

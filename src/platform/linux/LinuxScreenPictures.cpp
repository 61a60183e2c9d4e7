/*
 * Takes PNG pictures of the whole screen, of one window, or of a region without Orvane's own
 * windows. Each method moves to the worker, opens an X connection there and throws an Error if
 * something is missing. frameOf finds a window's outermost frame, uncovered gets whole pictures of
 * frames through the Composite extension, and picture reads the pixels of a window or pixmap.
 * Display coordinates are turned into pixels before the worker starts.
 */
#include "platform/linux/LinuxScreenPictures.h"

#include "platform/linux/ProcessTable.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QThread>

#include <algorithm>
#include <set>

#include <xcb/composite.h>

namespace orvane {

static QByteArray png(const QImage& image) {
    QByteArray png;
    QBuffer file(&png);
    // PNG loses nothing at any quality; 80 means light compression, which is quick but makes
    // larger files.
    if (!image.save(&file, "PNG", 80)) throw Error("The picture could not be made.");
    return png;
}

// Empty if the drawable has gone. The position is relative to the parent, so it is a place on the
// screen only for frames, which are children of the root window.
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
    // The image only borrows the reply's memory, so it is copied before the reply is freed. Both
    // depths take four bytes a pixel: a width of 1920 gives lines of 7680 bytes.
    return QImage(xcb_get_image_data(reply.get()), size->width, size->height, size->width * 4,
                  QImage::Format_RGB32)
        .copy();
}

// Each picture has its own connection: on a shared one, other requests would wait until the whole picture has come.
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
        // The child of the root is the frame. A window without a frame is returned as it is;
        // parent 0 means the root itself.
        if (around->parent == around->root || around->parent == 0) return window;
        window = around->parent;
    }
}

// The whole pictures of windows, covered parts included. Without a compositor, we redirect the windows for a moment, in which the
// apps draw what was covered. A window that is not on the screen has no picture.
static std::vector<QImage> uncovered(const XServer& server, const std::vector<xcb_window_t>& frames) {
    auto* connection = server.connection();
    if (!server.has(xcb_composite_id)) throw Error("This screen gives no pictures of single windows.");
    XReply<xcb_composite_query_version_reply_t> version(xcb_composite_query_version_reply(
        connection, xcb_composite_query_version(connection, 0, 4), nullptr));
    // The pixmaps and the redirection end with this connection.
    std::vector<xcb_pixmap_t> pixmaps(frames.size(), XCB_NONE);
    // Names only what is still missing, so it can run twice. A failed request leaves XCB_NONE, and
    // the result tells whether all have a pixmap.
    auto name = [&] {
        for (size_t i = 0; i < frames.size(); ++i) {
            if (pixmaps[i] != XCB_NONE) continue;
            auto pixmap = xcb_generate_id(connection);
            XReply<xcb_generic_error_t> error(xcb_request_check(
                connection, xcb_composite_name_window_pixmap_checked(connection, frames[i], pixmap)));
            if (!error) pixmaps[i] = pixmap;
        }
        return std::ranges::count(pixmaps, xcb_pixmap_t(XCB_NONE)) == 0;
    };
    if (!name()) {
        for (size_t i = 0; i < frames.size(); ++i) {
            if (pixmaps[i] == XCB_NONE)
                xcb_composite_redirect_window(connection, frames[i], XCB_COMPOSITE_REDIRECT_AUTOMATIC);
        }
        // xcb keeps requests in a buffer; without the flush, the server might not see them until
        // the sleep is over.
        xcb_flush(connection);
        QThread::msleep(200);
        name();
    }
    std::vector<QImage> pictures;
    // Frames without a pixmap get a null image, so that the positions match those in frames.
    for (auto pixmap : pixmaps) pictures.push_back(pixmap == XCB_NONE ? QImage() : picture(server, pixmap));
    return pictures;
}

Task<QByteArray> LinuxScreenPictures::window(quint64 id, QRectF part, QSize pixels) {
    QRect wanted = m_displays.toPixels(part);
    return m_worker.run([id, wanted, pixels] {
        XServer server;
        requireScreen(server);
        auto frame = frameOf(server, xcb_window_t(id));
        auto image = uncovered(server, {frame}).front();
        if (image.isNull()) throw Error("The window is not on the screen.");
        auto place = geometry(server, frame);
        if (!place) throw Error("The window has gone.");
        // From screen to picture coordinates: with the frame at 100, 50, a point at 300, 250 lies
        // at 200, 200 in the picture. Parts beyond the picture are cut off.
        auto cut = wanted.translated(-place->x, -place->y) & image.rect();
        if (cut.isEmpty()) throw Error("The window shows nothing there.");
        // The cut may have lost a part, so its own proportions are kept: 400 by 400 fitted into
        // 800 by 600 gives 600 by 600.
        return png(image.copy(cut).scaled(pixels, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    });
}

// ---- A part of the screen

static QRect place(const XServer& server, xcb_window_t frame) {
    auto found = geometry(server, frame);
    return found ? QRect(found->x, found->y, found->width, found->height) : QRect();
}

// Bottom first, including the desktop's own windows.
static std::vector<xcb_window_t> framesOnScreen(const XServer& server) {
    auto* connection = server.connection();
    XReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(connection, xcb_query_tree(connection, server.root()), nullptr));
    std::vector<xcb_window_t> frames;
    if (!tree) return frames;
    auto* children = xcb_query_tree_children(tree.get());
    for (int i = 0; i < tree->children_len; ++i) {
        XReply<xcb_get_window_attributes_reply_t> facts(xcb_get_window_attributes_reply(
            connection, xcb_get_window_attributes(connection, children[i]), nullptr));
        // Hidden windows and those that only take input have no picture.
        if (facts && facts->map_state == XCB_MAP_STATE_VIEWABLE
            && facts->_class == XCB_WINDOW_CLASS_INPUT_OUTPUT)
            frames.push_back(children[i]);
    }
    return frames;
}

static std::set<xcb_window_t> ownFrames(const XServer& server) {
    std::set<xcb_window_t> frames;
    for (const auto& window : server.windows()) {
        if (ProcessTable::isOrvane(window.pid)) frames.insert(frameOf(server, window.id));
    }
    return frames;
}

// The screen without Orvane's windows: the area that they cover is drawn again from all other windows.
static QImage withoutOwnWindows(const XServer& server, QRect wanted) {
    auto image = picture(server, server.root()).copy(wanted);
    auto own = ownFrames(server);
    QRegion covered;
    std::vector<xcb_window_t> others;
    for (auto frame : framesOnScreen(server)) {
        auto area = place(server, frame) & wanted;
        if (area.isEmpty()) continue;
        if (own.contains(frame)) {
            covered += area;
        } else {
            others.push_back(frame);
        }
    }
    if (covered.isEmpty()) return image;

    QPainter painter(&image);
    // Painting uses screen coordinates from here on: with the region at 300, 200, a window at 350,
    // 260 lands at 50, 60. The clip is set after this, because it is moved as well.
    painter.translate(-wanted.topLeft());
    painter.setClipRegion(covered);
    // Stays visible where there is neither wallpaper nor window.
    painter.fillRect(wanted, Qt::black);
    if (auto wallpaper = server.numbers(server.root(), "_XROOTPMAP_ID", 1); !wallpaper.empty())
        painter.drawImage(0, 0, picture(server, wallpaper.front()));
    auto pictures = uncovered(server, others);
    // Bottom first, so that upper windows cover lower ones. A null image draws nothing.
    for (size_t i = 0; i < others.size(); ++i)
        painter.drawImage(place(server, others[i]).topLeft(), pictures[i]);
    return image;
}

Task<QByteArray> LinuxScreenPictures::region(QRectF part, QSize pixels) {
    QRect wanted = m_displays.toPixels(part);
    return m_worker.run([wanted, pixels] {
        XServer server;
        requireScreen(server);
        // Stretched to exactly the size asked for, unlike in window.
        return png(withoutOwnWindows(server, wanted)
                       .scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    });
}

} // namespace orvane

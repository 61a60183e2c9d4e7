#include "platform/linux/wayland/PortalScreenPictures.h"

#include "base/Clock.h"
#include "base/Files.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QImage>
#include <QPointer>
#include <QTimer>
#include <QUrl>
#include <QWindow>

namespace orvane {

static const Secrets::Item consent{"portal", "screen-pictures"};

static bool isNoted(FileSecrets& kept) {
    try {
        return kept.read(consent).has_value();
    } catch (const Error&) {
        return false;
    }
}

PortalScreenPictures::PortalScreenPictures(Portal& portal, Clock& clock, const XServer& server,
                                           const LinuxDisplays& displays, const QString& folder)
    : m_portal(portal),
      m_clock(clock),
      m_server(server),
      m_displays(displays),
      m_kept(folder),
      m_isAllowed(isNoted(m_kept)) {}

namespace {

// Makes Orvane's own windows transparent, which keeps them out of pictures.
class FadedWindows {
public:
    FadedWindows() {
        for (auto* window : QGuiApplication::topLevelWindows()) {
            if (!window->isVisible()) continue;
            m_windows.push_back(window);
            window->setOpacity(0);
        }
    }
    ~FadedWindows() {
        for (const auto& window : m_windows) {
            if (window) window->setOpacity(1);
        }
    }
    bool isEmpty() const { return m_windows.empty(); }

private:
    std::vector<QPointer<QWindow>> m_windows;
};

} // namespace

// Desktops ask only in front of an ordinary window, here the settings, and otherwise never answer.
static bool hasOrdinaryWindowInFront() {
    auto* window = QGuiApplication::focusWindow();
    return window && !(window->flags() & Qt::FramelessWindowHint);
}

Task<bool> PortalScreenPictures::ask() {
    for (int test = 0; test < 50 && !hasOrdinaryWindowInFront(); ++test) co_await m_clock.sleep(100ms);
    // The desktop notices the window a little later than we do.
    co_await m_clock.sleep(300ms);
    auto begun = m_clock.steady();
    co_await tryOne();
    // No person answers that fast: the desktop remembers an earlier refusal. The person wants it now, so let it ask.
    if (!m_isAllowed && m_clock.steady() - begun < 700ms && hasOrdinaryWindowInFront()) {
        co_await m_portal.forgetAnswer("screenshot");
        co_await tryOne();
    }
    co_return isAllowed();
}

Task<> PortalScreenPictures::tryOne() {
    try {
        co_await take(2min);
        m_kept.write(consent, "yes");
    } catch (const Error&) {
        // The person declined.
    }
}

// The portal gives a file, which we must remove.
Task<QByteArray> PortalScreenPictures::take(std::chrono::milliseconds patience) {
    QVariantList arguments{""};
    QVariantMap options{{"interactive", false}};
    auto answer = co_await m_portal.request("Screenshot", "Screenshot", arguments, options, patience);
    m_isAllowed = answer.has_value();
    if (!answer) throw Error("The person allowed no picture of the screen.");
    auto file = QUrl(answer->value("uri").toString()).toLocalFile();
    auto picture = Files::read(file);
    Files::remove(file);
    if (!picture) throw Error("The picture of the screen could not be read.");
    co_return *picture;
}

// Without consent the desktop would ask now, and the person might never see the question.
void PortalScreenPictures::requireConsent() const {
    if (!m_isAllowed) throw Error("The person has not allowed pictures of the screen.");
}

Task<QByteArray> PortalScreenPictures::wholeScreen() {
    requireConsent();
    co_return co_await take(10s);
}

Task<QByteArray> PortalScreenPictures::cut(QRectF part, QSize pixels, Qt::AspectRatioMode shape) {
    requireConsent();
    QByteArray whole;
    // A window of ours that is just opening is drawn opaque, whatever its opacity.
    co_await m_clock.sleep(300ms);
    {
        FadedWindows faded;
        // A busy desktop may draw them opaque once more.
        if (!faded.isEmpty()) co_await m_clock.sleep(150ms);
        whole = co_await take(10s);
    }
    // The picture shows all screens as the X server arranges them, but perhaps in another size.
    QRectF place = m_displays.toPixels(part);
    int width = std::max(m_server.size().width(), 1);
    auto cutOut = [whole, place, width, pixels, shape] {
        auto image = QImage::fromData(whole, "PNG");
        double scale = double(image.width()) / width;
        QRectF wanted(place.topLeft() * scale, place.size() * scale);
        auto found = wanted.toRect() & image.rect();
        if (found.isEmpty()) throw Error("The screen shows nothing there.");
        QByteArray png;
        QBuffer file(&png);
        image.copy(found).scaled(pixels, shape, Qt::SmoothTransformation).save(&file, "PNG", 80);
        return png;
    };
    co_return co_await m_worker.run(cutOut);
}

// The picture includes whatever covers the window: Wayland offers no picture of a single window.
Task<QByteArray> PortalScreenPictures::window(quint64, QRectF part, QSize pixels) {
    return cut(part, pixels, Qt::KeepAspectRatio);
}

Task<QByteArray> PortalScreenPictures::region(QRectF part, QSize pixels) {
    return cut(part, pixels, Qt::IgnoreAspectRatio);
}

} // namespace orvane

/*
 * Cuts the framed region to its display, has the platform take a picture of it at a limited size
 * and writes that to a file named after the given time.
 */
#include "phantom/PhantomScreenCapture.h"

#include "base/Files.h"
#include "foundation/OrvaneLog.h"
#include "platform/Displays.h"
#include "platform/ScreenPictures.h"

#include <algorithm>

namespace orvane {

QSize PhantomScreenCapture::pictureSize(QSizeF region) {
    // Brings the longer side to 1280 within the limits of the scale: 2560 x 1440 becomes 1280 x
    // 720, while 300 x 200 stops at double size, 600 x 400.
    double scale = std::clamp(1280 / std::max(region.width(), region.height()), 0.25, 2.0);
    return {std::max(64, int(region.width() * scale)), std::max(64, int(region.height() * scale))};
}

Task<std::optional<QString>> PhantomScreenCapture::capture(Platform computer, QDateTime now, QRectF region,
                                                           QString displayID, QString folder) {
    auto displays = computer.displays.all();
    auto display = std::ranges::find(displays, displayID, &Display::id);
    if (display == displays.end()) co_return std::nullopt;
    // The size check and the picture both use the part on this display, so a region that reaches
    // past its edge is cut, not refused.
    auto seen = region & display->bounds;
    if (seen.width() < 10 || seen.height() < 10) co_return std::nullopt;
    try {
        auto picture = co_await computer.screenPictures.region(seen, pictureSize(seen.size()));
        auto file = folder + "/phantom_selection_" + QString::number(now.toMSecsSinceEpoch()) + ".png";
        Files::write(file, picture);
        co_return std::optional(file);
    } catch (const Error& error) {
        OrvaneLog::phantom.warning("[Phantom] Screen capture failed: " + error.description);
        co_return std::nullopt;
    }
}

} // namespace orvane

// A picture of a region that the person framed, as a file for the model that reads pictures. Main thread.
#pragma once

#include "base/Clock.h"
#include "platform/Platform.h"

#include <QRectF>

namespace orvane::PhantomScreenCapture {

// Writes it into the folder and gives its path; it belongs to the caller from then on. Nothing when the region is too small,
// the display is not there, or the picture fails. Orvane's own windows are not in it.
Task<std::optional<QString>> capture(Platform computer, QDateTime now, QRectF region, QString displayID,
                                     QString folder);

// As large as a model sees well.
QSize pictureSize(QSizeF region);

} // namespace orvane::PhantomScreenCapture

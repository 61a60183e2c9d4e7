// Saves a region that the person framed as a picture file, for the model that reads pictures. Main thread.
#pragma once

#include "base/Clock.h"
#include "platform/Platform.h"

#include <QRectF>

namespace orvane::PhantomScreenCapture {

// Writes the picture into the folder and returns its path. The caller owns the file. Absent when the region is too small,
// the display is gone or the picture fails. Orvane's own windows are left out.
Task<std::optional<QString>> capture(Platform computer, QDateTime now, QRectF region, QString displayID,
                                     QString folder);

// The largest size that a model sees well.
QSize pictureSize(QSizeF region);

} // namespace orvane::PhantomScreenCapture

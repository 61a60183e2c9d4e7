// Screenshots, as PNG. SystemPermission::screenRecording tells whether they are possible. A call that fails throws an Error.
// Main thread.
#pragma once

#include "base/Task.h"

#include <QRectF>

namespace orvane {

class ScreenPictures {
public:
    virtual ~ScreenPictures() = default;

    // All displays, as the person sees them.
    virtual Task<QByteArray> wholeScreen() = 0;
    // One window (Window::id) without the windows that cover it and without the pointer: the given part of the screen, scaled
    // to the given size.
    virtual Task<QByteArray> window(quint64 id, QRectF part, QSize pixels) = 0;
    // This part of the screen as the person sees it, scaled to the given size, without the pointer. Orvane's own windows are
    // left out: the picture shows what lies beneath them.
    virtual Task<QByteArray> region(QRectF part, QSize pixels) = 0;
};

} // namespace orvane

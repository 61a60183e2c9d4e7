// Pictures of what the screen shows, as PNG. SystemPermission::screenRecording tells whether they can be had.
// All throw an Error. Main thread.
#pragma once

#include "base/Task.h"

#include <QRectF>

namespace orvane {

class ScreenPictures {
public:
    virtual ~ScreenPictures() = default;

    // Everything that the person sees, on all displays.
    virtual Task<QByteArray> wholeScreen() = 0;
    // One window (Window::id) and nothing that covers it, without the pointer: what lies in the given part of the
    // screen, drawn at the given size.
    virtual Task<QByteArray> window(quint64 id, QRectF part, QSize pixels) = 0;
    // What the person sees in this part of the screen, drawn at the given size: without the pointer, and with what lies
    // beneath Orvane's own windows in their place.
    virtual Task<QByteArray> region(QRectF part, QSize pixels) = 0;
};

} // namespace orvane

// Pictures of what the screen shows. SystemPermission::screenRecording tells whether they can be had. Main
// thread.
#pragma once

#include "base/Task.h"

namespace orvane {

class ScreenPictures {
public:
    virtual ~ScreenPictures() = default;

    // Everything that the person sees, on all displays, as PNG. Throws an Error.
    virtual Task<QByteArray> wholeScreen() = 0;
};

} // namespace orvane

// Detects a covered lens or a dark room from a few points of every fifteenth picture. One thread.
#pragma once

#include "platform/Cameras.h"

namespace orvane {

class LumaMonitor {
public:
    // Whether the picture has been dark for two seconds. `now` in seconds of the steady clock.
    bool isDark(const CameraPicture& picture, double now);

private:
    int m_pictures = 0;
    std::optional<double> m_darkSince;
    bool m_isDark = false;
};

} // namespace orvane

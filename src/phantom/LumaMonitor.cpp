/*
 * Averages 64 brightness samples and reports dark after two seconds below 0.03, which is a mean of
 * about 22.6. One brighter check starts the wait anew.
 */
#include "phantom/LumaMonitor.h"

namespace orvane {

// From 0 (black) to 1 (white).
static double brightness(const CameraPicture& picture) {
    constexpr int across = 8, black = 16, white = 235;
    int sum = 0;
    for (int y = 0; y < across; ++y) {
        for (int x = 0; x < across; ++x) {
            // Takes the middle of eight equal strips: a width of 640 gives columns 40, 120 and so
            // on to 600.
            int column = picture.width * (2 * x + 1) / (2 * across);
            sum += picture.row(picture.height * (2 * y + 1) / (2 * across))[column * 2];
        }
    }
    return (double(sum) / (across * across) - black) / (white - black);
}

bool LumaMonitor::isDark(const CameraPicture& picture, double now) {
    if (m_pictures++ % 15 != 0) return m_isDark;
    if (brightness(picture) >= 0.03) {
        m_darkSince.reset();
    } else if (!m_darkSince) {
        m_darkSince = now;
    }
    m_isDark = m_darkSince && now - *m_darkSince >= 2;
    return m_isDark;
}

} // namespace orvane

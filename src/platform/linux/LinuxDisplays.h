// The screens as Qt knows them.
#pragma once

#include "platform/Displays.h"

#include <QObject>

#include <mutex>

class QScreen;

namespace orvane {

class LinuxDisplays : public Displays {
public:
    LinuxDisplays();

    std::vector<Display> all() const override;
    QPointF pointer() const override;

    // The X server counts in pixels, everybody else in points.
    QRectF toPoints(const QRect& pixels) const;

private:
    void watch(QScreen* screen);
    void update();

    mutable std::mutex m_mutex;
    std::vector<Display> m_displays;
    // Ends the connections to the screens.
    QObject m_watching;
};

} // namespace orvane

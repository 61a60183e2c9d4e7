// The screens as Qt knows them, and what the panels leave of them.
#pragma once

#include "platform/Displays.h"
#include "platform/linux/XServer.h"

#include <QObject>
#include <QTimer>

#include <mutex>

class QScreen;

namespace orvane {

class LinuxDisplays : public Displays {
public:
    LinuxDisplays(const XServer& server, XEvents& events);

    std::vector<Display> all() const override;
    QPointF pointer() const override;

    // The X server counts in pixels, everybody else in points.
    QRectF toPoints(const QRect& pixels) const;
    QPoint toPixels(QPointF point) const;
    QRect toPixels(const QRectF& area) const;
    // The area of each screen in pixels.
    std::vector<QRectF> pixels() const;

private:
    void watch(QScreen* screen);
    void update();
    void follow();
    void followPointer();
    void hearMoves(bool hears);
    QRectF withoutPanels(const QRectF& bounds, double scale) const;

    const XServer& m_server;
    XEvents& m_events;
    mutable std::mutex m_mutex;
    std::vector<Display> m_displays;
    // Polling costs less than an event for each step of the pointer. While the pointer rests, its next event is awaited.
    QTimer m_following;
    bool m_hearsMoves = false;
    QPointF m_pointer;
    QTimer m_settling;
    // Ends the connections to the screens.
    QObject m_watching;
    Subscription m_panels, m_moves;
};

} // namespace orvane

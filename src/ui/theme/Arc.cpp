/*
 * Draws the whole ring in the track colour and the fraction over it.
 */
#include "ui/theme/Arc.h"

#include <QPainter>

namespace orvane {

void Arc::paint(QPainter* painter) {
    constexpr double stroke = 2.5;
    // Angles count in sixteenths of a degree, counterclockwise.
    constexpr int turn = 360 * 16;
    QRectF ring = boundingRect().adjusted(stroke / 2, stroke / 2, -stroke / 2, -stroke / 2);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(m_track, stroke));
    painter->drawEllipse(ring);
    if (m_fraction <= 0) return;
    painter->setPen(QPen(m_color, stroke, Qt::SolidLine, Qt::RoundCap));
    // A quarter turn from three o'clock is the top, and a negative span runs clockwise: 0.25 gives
    // -1440.
    painter->drawArc(ring, turn / 4, -int(std::min(m_fraction, 1.0) * turn));
}

} // namespace orvane

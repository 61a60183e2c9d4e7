/*
 * Draws one long arc with a gradient that turns around the same centre.
 */
#include "ui/theme/OpenRing.h"

#include "ui/theme/OrvaneTheme.h"

#include <QPainter>

namespace orvane {

void OpenRing::paint(QPainter* painter) {
    constexpr double stroke = 2.2, gap = 0.08;
    QConicalGradient colors(width() / 2, height() / 2, 0);
    colors.setColorAt(0, OrvaneTheme::thinkingA);
    colors.setColorAt(0.5, OrvaneTheme::thinkingB);
    // The same colour as at 0, so that no seam shows.
    colors.setColorAt(1, OrvaneTheme::thinkingA);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(colors, stroke, Qt::SolidLine, Qt::RoundCap));
    // Angles count in sixteenths of a degree.
    constexpr int turn = 360 * 16;
    QRectF ring = boundingRect().adjusted(stroke / 2, stroke / 2, -stroke / 2, -stroke / 2);
    // Runs from 460 over 4838 of 5760 units, which centres the gap at three o'clock.
    painter->drawArc(ring, int(gap * turn), int((1 - 2 * gap) * turn));
}

} // namespace orvane

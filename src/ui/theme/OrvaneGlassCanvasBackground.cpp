/*
 * Fills the item with a flat colour, then lays two radial lights over it, a little stronger when
 * dark.
 */
#include "ui/theme/OrvaneGlassCanvasBackground.h"

#include "ui/theme/OrvaneTheme.h"

#include <QPainter>

namespace orvane {

OrvaneGlassCanvasBackground::OrvaneGlassCanvasBackground(QQuickItem* parent) : QQuickPaintedItem(parent) {
    connect(this, &OrvaneGlassCanvasBackground::changed, this, [this] { update(); });
}

void OrvaneGlassCanvasBackground::paint(QPainter* painter) {
    painter->fillRect(boundingRect(), m_dark ? QColor("#1c1d21") : QColor("#ececef"));
    auto light = [&](QPointF corner, double reach, QColor color, float strength) {
        QRadialGradient gradient(corner, reach);
        color.setAlphaF(strength);
        // Stops are fractions of the reach: 20 / 460 is about 0.043, so full strength lasts for 20
        // units.
        gradient.setColorAt(20 / reach, color);
        color.setAlphaF(0);
        // Beyond the reach the last stop goes on, so it must be fully transparent.
        gradient.setColorAt(1, color);
        painter->fillRect(boundingRect(), gradient);
    };
    light(boundingRect().topLeft(), 460, OrvanePalette::gold, m_dark ? 0.11f : 0.08f);
    light(boundingRect().bottomRight(), 440, OrvanePalette::cyan, m_dark ? 0.09f : 0.06f);
}

} // namespace orvane

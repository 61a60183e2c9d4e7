/*
 * Paints up to three layers: the backing, the fill over it and, if it has colours, a thin border.
 */
#include "ui/theme/GlassTile.h"

#include <QPainter>

namespace orvane {

GlassTile::GlassTile(QQuickItem* parent) : QQuickPaintedItem(parent) {
    connect(this, &GlassTile::changed, this, [this] { update(); });
}

void GlassTile::paint(QPainter* painter) {
    painter->setRenderHint(QPainter::Antialiasing);
    auto diagonal = [this](const QList<QColor>& colors) {
        QLinearGradient gradient(0, 0, width(), height());
        for (int i = 0; i < colors.size(); ++i) {
            // Three colours land at 0, 0.5 and 1. A single one goes to 0, since the division would
            // be by zero.
            gradient.setColorAt(colors.size() == 1 ? 0 : double(i) / (colors.size() - 1), colors[i]);
        }
        return QBrush(gradient);
    };
    QRectF whole(0, 0, width(), height());
    painter->setPen(Qt::NoPen);
    painter->setBrush(m_backing);
    painter->drawRoundedRect(whole, m_radius, m_radius);
    painter->setBrush(diagonal(m_fill));
    painter->drawRoundedRect(whole, m_radius, m_radius);
    if (m_border.isEmpty()) return;
    constexpr double borderWidth = 1, inset = borderWidth / 2;
    painter->setBrush(Qt::NoBrush);
    painter->setPen(QPen(diagonal(m_border), borderWidth));
    // A line is centred on its path, so half its width inwards keeps it inside the item. The
    // radius shrinks as much, to stay parallel to the edge.
    painter->drawRoundedRect(whole.adjusted(inset, inset, -inset, -inset), m_radius - inset,
                             m_radius - inset);
}

} // namespace orvane

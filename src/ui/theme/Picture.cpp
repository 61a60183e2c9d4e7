#include "ui/theme/Picture.h"

#include <QPainter>
#include <QPainterPath>

namespace orvane {

void Picture::setImage(const QVariant& image) {
    m_image = image.value<QImage>();
    update();
    Q_EMIT changed();
}

void Picture::setIcon(const QVariant& icon) {
    m_icon = icon.value<QIcon>();
    // There are icons of which the desktop knows no more than the name.
    if (m_icon.pixmap(32, 32).isNull()) m_icon = {};
    update();
    Q_EMIT changed();
}

void Picture::paint(QPainter* painter) {
    if (m_image.isNull()) return m_icon.paint(painter, boundingRect().toAlignedRect());
    QRectF place(QPointF(), QSizeF(m_image.size()).scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(boundingRect().center());
    place.adjust(0.5, 0.5, -0.5, -0.5);
    painter->setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    // Made smaller by half and more, a picture loses every other line otherwise.
    auto pixels = place.size() * painter->device()->devicePixelRatioF();
    QPainterPath shape;
    shape.addRoundedRect(place, m_radius, m_radius);
    painter->setClipPath(shape);
    painter->drawImage(place,
                       m_image.scaled(pixels.toSize(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    painter->setClipping(false);
    painter->setPen(QPen(QColor(128, 128, 128, 90), 1));
    painter->drawPath(shape);
}

} // namespace orvane

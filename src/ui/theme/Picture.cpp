#include "ui/theme/Picture.h"

#include <QPainter>
#include <QPainterPath>
#include <QQuickWindow>

namespace orvane {

void Picture::setImage(const QVariant& image) {
    m_image = image.value<QImage>();
    update();
    Q_EMIT changed();
}

void Picture::setIcon(const QVariant& icon) {
    m_icon = icon.value<QIcon>();
    // For some icons, the desktop knows only the name and has no picture.
    if (m_icon.pixmap(32, 32).isNull()) m_icon = {};
    update();
    Q_EMIT changed();
}

void Picture::paint(QPainter* painter) {
    double scale = window() ? window()->effectiveDevicePixelRatio() : 1;
    if (m_image.isNull()) {
        // Asks for the exact number of pixels, because an icon that paints itself takes points for pixels.
        auto face = m_icon.pixmap((size() * scale).toSize(), 1);
        QRectF place(QPointF(), QSizeF(face.size()) / scale);
        place.moveCenter(boundingRect().center());
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        return painter->drawPixmap(place, face, face.rect());
    }
    QRectF place(QPointF(), QSizeF(m_image.size()).scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(boundingRect().center());
    place.adjust(0.5, 0.5, -0.5, -0.5);
    painter->setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    // Scales smoothly first: a picture that shrinks by half or more would lose lines otherwise.
    auto pixels = place.size() * scale;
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

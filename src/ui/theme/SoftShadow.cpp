/*
 * Computes a small picture of a shadow's corners and lets the scene graph stretch it to the size
 * of the item. A changed property marks the picture as old and asks for an update;
 * updatePaintNode() then renews the texture if needed, but sets bounds and padding each time. So a
 * mere resize keeps the texture.
 */
#include "ui/theme/SoftShadow.h"

#include <QSGNinePatchNode>
#include <QtQuick/QQuickWindow>

#include <cmath>

namespace orvane {

SoftShadow::SoftShadow(QQuickItem* parent) : QQuickItem(parent) {
    // Without this flag, Qt Quick never calls updatePaintNode().
    setFlag(ItemHasContents);
    connect(this, &SoftShadow::changed, this, [this] {
        m_pictureIsOld = true;
        update();
    });
}

// The four corners with one pixel between them. `reach` is the blur on each side of the edge.
static QImage corners(double radius, double reach, QColor color) {
    int corner = int(std::ceil(radius + 2 * reach));
    int size = 2 * corner + 1;
    QImage image(size, size, QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            // Distance to the edge of a rounded rectangle that lies `reach` inside the picture.
            double across = std::abs(x - corner) - (corner - reach - radius);
            double down = std::abs(y - corner) - (corner - reach - radius);
            // Negative inside, 0 on the edge. With radius and reach 12, the corner is 36: 24
            // pixels beside the centre this is 0, and at the centre -24.
            double outside = std::hypot(std::max(across, 0.0), std::max(down, 0.0))
                             + std::min(std::max(across, down), 0.0) - radius;
            // Half strength on the edge, fading to nothing at 0.8 of the reach. The cubic below
            // smooths both ends.
            double t = std::clamp(0.5 - outside / (1.6 * reach), 0.0, 1.0);
            QColor shade = color;
            shade.setAlphaF(float(color.alphaF() * t * t * (3 - 2 * t)));
            image.setPixel(x, y, qPremultiply(shade.rgba()));
        }
    }
    return image;
}

QSGNode* SoftShadow::updatePaintNode(QSGNode* old, UpdatePaintNodeData*) {
    auto* node = static_cast<QSGNinePatchNode*>(old);
    if (!node) {
        node = window()->createNinePatchNode();
        // A new node has no texture yet, whatever the flag says.
        m_pictureIsOld = true;
    }
    double scale = window()->effectiveDevicePixelRatio();
    if (std::exchange(m_pictureIsOld, false)) {
        QImage picture = corners(m_radius * scale, m_blur * scale, m_color);
        node->setTexture(window()->createTextureFromImage(picture));
    }
    // Rounded up in pixels as in corners(), so the padding matches the picture.
    double corner = std::ceil((m_radius + 2 * m_blur) * scale) / scale;
    QRectF bounds = boundingRect().adjusted(-m_blur, -m_blur, m_blur, m_blur);
    // Without room for whole corners, each gets half.
    double wide = std::min(corner, bounds.width() / 2), high = std::min(corner, bounds.height() / 2);
    node->setBounds(bounds);
    node->setDevicePixelRatio(scale);
    node->setPadding(wide, high, wide, high);
    node->update();
    return node;
}

} // namespace orvane

// A soft shadow under a rounded rectangle: one small picture, stretched between its corners. Put it into the same parent as
// the rectangle, and below that.
#pragma once

#include <QColor>
#include <QtQuick/QQuickItem>

namespace orvane {

class SoftShadow : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double radius MEMBER m_radius NOTIFY changed)
    // How far the shadow reaches beyond its rectangle.
    Q_PROPERTY(double blur MEMBER m_blur NOTIFY changed)
    Q_PROPERTY(QColor color MEMBER m_color NOTIFY changed)

public:
    explicit SoftShadow(QQuickItem* parent = nullptr);

Q_SIGNALS:
    void changed();

protected:
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData*) override;

private:
    double m_radius = 12;
    double m_blur = 12;
    QColor m_color = QColor(0, 0, 0, 90);
    bool m_pictureIsOld = true;
};

} // namespace orvane

// An image or an icon of the desktop. Decoration: the item around it has the name for screen readers.
//
//     Picture { image: preview.picture; radius: 12 }
#pragma once

#include <QIcon>
#include <QImage>
#include <QVariant>
#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class Picture : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    // A QImage, or nothing.
    Q_PROPERTY(QVariant image READ image WRITE setImage NOTIFY changed)
    // A QIcon, used if there is no image. The desktop may not have the wanted icon.
    Q_PROPERTY(QVariant icon READ icon WRITE setIcon NOTIFY changed)
    Q_PROPERTY(bool empty READ isEmpty NOTIFY changed)
    // The corner radius of an image, which also has a thin line around it.
    Q_PROPERTY(double radius MEMBER m_radius NOTIFY changed)

public:
    explicit Picture(QQuickItem* parent = nullptr) : QQuickPaintedItem(parent) {}

    QVariant image() const { return m_image; }
    void setImage(const QVariant& image);
    QVariant icon() const { return m_icon; }
    void setIcon(const QVariant& icon);
    bool isEmpty() const { return m_image.isNull() && m_icon.isNull(); }

    void paint(QPainter* painter) override;

Q_SIGNALS:
    void changed();

private:
    QImage m_image;
    QIcon m_icon;
    double m_radius = 0;
};

} // namespace orvane

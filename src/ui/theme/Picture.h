// A picture that the program has in hand, or an icon of the desktop, as large as its place allows. Decoration: whoever
// shows it gives the name for screen readers.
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
    // A QIcon, for where there is no image. The desktop may have none for what is wanted.
    Q_PROPERTY(QVariant icon READ icon WRITE setIcon NOTIFY changed)
    Q_PROPERTY(bool empty READ isEmpty NOTIFY changed)
    // Of an image, which has a thin line around it.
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

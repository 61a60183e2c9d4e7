// A rounded tile whose fill and border run from the top left to the bottom right corner.
#pragma once

#include <QColor>
#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class GlassTile : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double radius MEMBER m_radius NOTIFY changed)
    // Colours at even distances along the diagonal.
    Q_PROPERTY(QList<QColor> fill MEMBER m_fill NOTIFY changed)
    Q_PROPERTY(QList<QColor> border MEMBER m_border NOTIFY changed)
    // The colour behind the glass.
    Q_PROPERTY(QColor backing MEMBER m_backing NOTIFY changed)

public:
    explicit GlassTile(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

Q_SIGNALS:
    void changed();

private:
    double m_radius = 14;
    QList<QColor> m_fill;
    QList<QColor> m_border;
    QColor m_backing = Qt::transparent;
};

} // namespace orvane

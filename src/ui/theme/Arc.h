// A part of a circle over a faint whole one, from the top clockwise.
#pragma once

#include <QColor>
#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class Arc : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    // The part of the whole circle, up to 1.
    Q_PROPERTY(double fraction MEMBER m_fraction NOTIFY changed)
    Q_PROPERTY(QColor color MEMBER m_color NOTIFY changed)
    Q_PROPERTY(QColor track MEMBER m_track NOTIFY changed)

public:
    explicit Arc(QQuickItem* parent = nullptr) : QQuickPaintedItem(parent) {
        connect(this, &Arc::changed, this, [this] { update(); });
    }

    void paint(QPainter* painter) override;

Q_SIGNALS:
    void changed();

private:
    double m_fraction = 0;
    QColor m_color, m_track;
};

} // namespace orvane

// A ring with a gap, whose colour runs around it.
#pragma once

#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class OpenRing : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT

public:
    explicit OpenRing(QQuickItem* parent = nullptr) : QQuickPaintedItem(parent) {}

    void paint(QPainter* painter) override;
};

} // namespace orvane

// The background of the settings and the setup: a calm surface with a faint light in two corners.
#pragma once

#include <QtQuick/QQuickPaintedItem>

namespace orvane {

class OrvaneGlassCanvasBackground : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool dark MEMBER m_dark NOTIFY changed)

public:
    explicit OrvaneGlassCanvasBackground(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

Q_SIGNALS:
    void changed();

private:
    bool m_dark = true;
};

} // namespace orvane

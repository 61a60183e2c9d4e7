// A frameless window of ours: above all others, on every workspace, shown without taking the focus. It takes
// the keyboard only while it is allowed to, and clicks only where it is told; all others reach what lies
// beneath. Without an X server it is a plain frameless window.
#pragma once

#include "platform/Displays.h"

#include <QtQuick/QQuickWindow>

namespace orvane {

class KeyablePanel : public QQuickWindow {
    Q_OBJECT
    // Something to be seen beside the solid area, which takes no clicks.
    Q_PROPERTY(QRectF badge MEMBER m_badge WRITE setBadge)

public:
    KeyablePanel();

    void setAllowsKey(bool allows);
    // Comes to the front with the keyboard. Only for a panel that may have it.
    void takeKeyboard();

    // The part that takes clicks and, where the desktop can, shows what lies behind it blurred. In points of
    // the window; `radius` is that of its corners.
    void setSolidArea(const QRectF& area, double radius);
    void setBadge(const QRectF& badge);
    // Whether the desktop blurs what lies behind our windows.
    static bool blursBehind();

    // Centred on the screen where `point` is, else on the one that the person works on.
    void center(const std::vector<Display>& displays, QPointF pointer, std::optional<QPointF> point = {});
    static const Display* activeScreen(const std::vector<Display>& displays, QPointF pointer,
                                       std::optional<QPointF> point = {});
    // What does not fit begins at the edge of the frame.
    static QPointF centeredOrigin(QSizeF panel, const QRectF& frame);

protected:
    bool event(QEvent* event) override;

private:
    void applySolidArea();

    QRectF m_solid;
    QRectF m_badge;
    double m_radius = 0;
};

} // namespace orvane

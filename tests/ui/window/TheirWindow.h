// A window of another app of the person, beneath ours: it counts the clicks that reach it.
#pragma once

#include <QRasterWindow>

namespace orvane {

struct TheirWindow : QRasterWindow {
    int clicks = 0;
    explicit TheirWindow(int height = 800) {
        setGeometry(0, 0, 1280, height);
        show();
        requestActivate();
    }
    void mousePressEvent(QMouseEvent*) override { ++clicks; }
};

} // namespace orvane

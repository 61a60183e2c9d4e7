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
    // Qt takes a click that comes soon after one on another window of the program for the second of two.
    void mouseDoubleClickEvent(QMouseEvent*) override { ++clicks; }
};

} // namespace orvane

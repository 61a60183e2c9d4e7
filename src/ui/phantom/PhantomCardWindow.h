// The window of the card beside a region of the screen, reused for the next region. Main thread.
#pragma once

#include "request/TaskOrigin.h"
#include "ui/phantom/PhantomCardModel.h"
#include "ui/window/KeyablePanel.h"

namespace orvane {

class PhantomCardWindow {
public:
    PhantomCardWindow(QQmlEngine& engine, const Displays& displays, PhantomCardModel& card);

    // Shows the card beside the region and gives it the keyboard, so that the person can type at once.
    void present(const PhantomSelection& region);
    void hide() { m_window->hide(); }
    bool isVisible() const { return m_window->isVisible(); }

    // Below the region where there is room, else above it. Sizes are those of the card without its shadow.
    static QPointF placeBeside(const QRectF& region, QSizeF card, const QRectF& screen);

private:
    void place();

    const Displays& m_displays;
    std::unique_ptr<KeyablePanel> m_window;
    PhantomSelection m_region;
};

} // namespace orvane

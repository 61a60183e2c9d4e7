// Shows the region that the person frames, over everything else, while they frame it. Main thread.
#pragma once

#include "request/TaskOrigin.h"
#include "ui/window/KeyablePanel.h"

namespace orvane {

class PhantomSelectionWindow {
public:
    PhantomSelectionWindow(QQmlEngine& engine, const Displays& displays);

    // Hides the outline if the selection is not active.
    void show(const PhantomSelection& selection);
    void hide() { m_window.hide(); }
    bool isVisible() const { return m_window.isVisible(); }

private:
    KeyablePanel m_window;
};

} // namespace orvane

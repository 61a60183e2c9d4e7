#include "ui/phantom/PhantomSelectionWindow.h"

namespace orvane {

PhantomSelectionWindow::PhantomSelectionWindow(QQmlEngine& engine, const Displays& displays)
    : m_window(engine, displays, {"phantom/SelectionOutline", {}}) {
    m_window.setTitle("Orvane");
}

void PhantomSelectionWindow::show(const PhantomSelection& selection) {
    auto region = selection.rect() & selection.displayBounds;
    if (!selection.isActive || selection.displayBounds.isEmpty()) return hide();
    // No larger than the region: without a graphics card a window that covers the screen costs a core.
    QRect area = region.toAlignedRect().adjusted(0, 0, 2, 2);
    if (m_window.geometry() != area) m_window.setGeometry(area);
    m_window.setGhost(QRectF(QPointF(), area.size()), 0, 2);
    if (!m_window.isVisible()) m_window.setVisible(true);
}

} // namespace orvane

/*
 * Keeps one window beside the region that was last presented. present() stores the region, and
 * place() works out the position from it, both then and whenever the window's height changes. The
 * model is held by reference in the close handler, so it must outlive the window.
 */
#include "ui/phantom/PhantomCardWindow.h"

#include <algorithm>

namespace orvane {

PhantomCardWindow::PhantomCardWindow(QQmlEngine& engine, const Displays& displays, PhantomCardModel& card)
    : m_displays(displays),
      m_window(KeyablePanel::floatingModal(
          engine, displays, {"phantom/PhantomCardView", {{"card", QVariant::fromValue(&card)}}})) {
    m_window->setTitle("Orvane");
    m_window->onClose = [&card] { card.dismiss(); };
    // Moves the card when it grows: an answer needs more room than the question.
    QObject::connect(m_window.get(), &QWindow::heightChanged, m_window.get(), [this] { place(); });
}

void PhantomCardWindow::present(const PhantomSelection& region) {
    // Stored first, since place() reads it; the window is moved before it comes to the front.
    m_region = region;
    place();
    m_window->bringToFront();
}

QPointF PhantomCardWindow::placeBeside(const QRectF& region, QSizeF card, const QRectF& screen) {
    constexpr double gap = 12;
    double y = region.bottom() + gap;
    // On a screen from 0 to 1080, a region from 900 to 1000 and a card 200 high: 1012 + 200 is
    // past 1068, so the card goes above, at 900 - 12 - 200 = 688.
    if (y + card.height() > screen.bottom() - gap) y = region.top() - gap - card.height();
    double x = region.center().x() - card.width() / 2;
    // On a screen that is too small, the start of the card stays visible.
    return {std::max(std::min(x, screen.right() - gap - card.width()), screen.left() + gap),
            std::max(std::min(y, screen.bottom() - gap - card.height()), screen.top() + gap)};
}

void PhantomCardWindow::place() {
    // The height can change before a region was ever presented.
    if (m_region.displayID.isEmpty()) return;
    auto displays = m_displays.all();
    auto display = std::ranges::find(displays, m_region.displayID, &Display::id);
    // The region's display may have been unplugged since; the main one takes its place.
    if (display == displays.end()) display = std::ranges::find(displays, true, &Display::main);
    if (display == displays.end()) return;
    double margin = m_window->view().property("margin").toDouble();
    // The window is larger than the card by the shadow's margin on each side. With a margin of 20,
    // a window 400 wide holds a card 360 wide, and a card placed at x = 100 puts the window at 80.
    auto card = QSizeF(m_window->size()) - QSizeF(2 * margin, 2 * margin);
    auto corner = placeBeside(m_region.rect(), card, display->bounds) - QPointF(margin, margin);
    m_window->setPosition(corner.toPoint());
}

} // namespace orvane

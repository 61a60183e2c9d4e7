#include "app/ChooserWindow.h"

#include "ui/window/AccessibilityAnnouncer.h"

namespace orvane {

void ChooserWindow::present() {
    if (!m_panel) {
        m_panel =
            KeyablePanel::floatingModal(m_engine, m_core.computer.displays,
                                        {m_look.view, {{"chooser", QVariant::fromValue(m_model.get())}}});
        m_panel->setTitle("Orvane");
        m_panel->onClose = [this] { m_model->cancel(); };
    }
    m_panel->present(KeyablePanel::Entrance::rise);
    m_question = m_island.addQuestion(m_look.title, [this] { m_panel->bringToFront(); });
    AccessibilityAnnouncer::announce(m_model->summary(), AccessibilityAnnouncer::Priority::high);
}

void ChooserWindow::dismiss(const QUuid& question) {
    m_model->close(question);
    if (m_model->isOpen()) return;
    m_question.end();
    m_panel->hide();
}

} // namespace orvane

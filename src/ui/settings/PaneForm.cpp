/*
 * Hosts one settings pane at a time and keeps its form current. Signals from the pane, language
 * changes and finished acts all lead to refreshSoon(), which queues a single refresh; show()
 * refreshes at once.
 */
#include "ui/settings/PaneForm.h"

#include "foundation/UserFacingError.h"

#include <QGuiApplication>

namespace orvane {

PaneForm::PaneForm(const LanguageMode& language) : m_language(language) {
    m_form.onAct = [this](const Act& act) { this->act(act); };
    m_languageChanges = language.observe([this](auto&) { refreshSoon(); });
    QObject::connect(qGuiApp, &QGuiApplication::applicationStateChanged, &m_form,
                     [this](Qt::ApplicationState state) {
                         if (m_pane && state == Qt::ApplicationActive) m_pane->personReturned();
                     });
}

void PaneForm::show(std::unique_ptr<Pane> pane) {
    end();
    m_pane = std::move(pane);
    m_changes = m_pane->changed.connect([this] { refreshSoon(); });
    refresh();
}

void PaneForm::end() {
    m_failure.clear();
    // The subscription ends before the pane that owns its signal is deleted.
    m_changes.end();
    m_pane.reset();
}

void PaneForm::act(const Act& act) {
    if (!m_pane) return;
    m_failure.clear();
    try {
        m_pane->act(act);
    } catch (const Error&) {
        m_failure = UserFacingError::message(std::current_exception(), m_language.language());
    }
    refreshSoon();
}

void PaneForm::refresh() {
    if (m_pane) m_form.setForm(m_pane->form());
    if (onRefreshed) onRefreshed();
}

void PaneForm::refreshSoon() {
    // The flag is cleared just before the refresh runs, so a change during the refresh queues
    // another one. Three changes in one turn cause one refresh.
    if (std::exchange(m_isRefreshing, true)) return;
    auto now = [this] {
        m_isRefreshing = false;
        refresh();
    };
    QMetaObject::invokeMethod(&m_form, now, Qt::QueuedConnection);
}

} // namespace orvane

#include "app/AlarmBell.h"

#include "ui/window/AccessibilityAnnouncer.h"

namespace orvane {

AlarmBell::AlarmBell(OrvaneCore& core, QQmlEngine& engine)
    : m_alarms(core.kernel->alarms()),
      m_core(core),
      m_engine(engine),
      m_model(core.clock),
      m_ringing(m_alarms.ringing().observe([this](const auto& alarm) { show(alarm); })) {
    m_model.onStop = [this] { m_alarms.stop(); };
    m_model.onSnooze = [this] { m_alarms.snooze(); };
}

void AlarmBell::show(const std::optional<AlarmClock::Alarm>& alarm) {
    if (!alarm) {
        m_model.close();
        if (m_panel) m_panel->hide();
        return;
    }
    m_model.show(*alarm, m_core.kernel->languageMode().language());
    if (!m_panel) {
        m_panel = KeyablePanel::floatingModal(m_engine, m_core.computer.displays,
                                              {"alarm/AlarmView", {{"alarm", QVariant::fromValue(&m_model)}}},
                                              KeyablePanel::Movable::no);
        m_panel->setTitle("Orvane");
        m_panel->onClose = [this] { m_alarms.stop(); };
    }
    m_panel->present();
    AccessibilityAnnouncer::announce(m_model.announcement(), AccessibilityAnnouncer::Priority::high);
}

} // namespace orvane

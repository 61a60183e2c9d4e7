#include "app/AlarmBell.h"

namespace orvane {

AlarmBell::AlarmBell(OrvaneCore& core, IslandModel& island)
    : m_alarms(core.kernel->alarms()),
      m_language(core.kernel->languageMode()),
      m_island(island),
      m_model(core.clock),
      m_ringing(m_alarms.ringing().observe([this](const auto& alarm) { show(alarm); })) {
    m_model.onStop = [this] { m_alarms.stop(); };
    m_model.onSnooze = [this] { m_alarms.snooze(); };
}

void AlarmBell::show(const std::optional<AlarmClock::Alarm>& alarm) {
    if (!alarm) return m_model.close();
    m_model.show(*alarm, m_language.language());
    // A card that waits for the person is worth more: the alarm is heard anyway.
    if (!m_island.state().isBusy())
        m_island.apply(
            IslandState::Event{AgentEvent::Answer{m_model.time() + " — " + m_model.announcement()}});
}

} // namespace orvane

// Lets the person's alarms ring, and shows which one does. Main thread.
#pragma once

#include "shell/OrvaneCore.h"
#include "ui/alarm/AlarmModel.h"
#include "ui/island/IslandModel.h"

namespace orvane {

class AlarmBell {
public:
    AlarmBell(OrvaneCore& core, IslandModel& island);

    // From now on.
    void begin() { m_alarms.begin(); }

private:
    void show(const std::optional<AlarmClock::Alarm>& alarm);

    AlarmClock& m_alarms;
    const LanguageMode& m_language;
    IslandModel& m_island;
    AlarmModel m_model;
    Subscription m_ringing;
};

} // namespace orvane

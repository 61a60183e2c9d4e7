// Starts the person's alarms, and shows the one that rings in its own window. Main thread.
#pragma once

#include "shell/OrvaneCore.h"
#include "ui/alarm/AlarmModel.h"
#include "ui/window/KeyablePanel.h"

namespace orvane {

class AlarmBell {
public:
    AlarmBell(OrvaneCore& core, QQmlEngine& engine);

    void begin() { m_alarms.begin(); }

private:
    void show(const std::optional<AlarmClock::Alarm>& alarm);

    AlarmClock& m_alarms;
    OrvaneCore& m_core;
    QQmlEngine& m_engine;
    AlarmModel m_model;
    std::unique_ptr<KeyablePanel> m_panel;
    Subscription m_ringing;
};

} // namespace orvane

// Requests for later: each is sent when its time has come. What was missed is told, alarms too. Main thread.
#pragma once

#include "shell/KernelClient.h"
#include "shell/OrvaneCore.h"

namespace orvane {

class ScheduledJobs {
public:
    ScheduledJobs(OrvaneCore& core, KernelClient& client) : m_core(core), m_client(client) {}

    // From now on.
    void begin();

private:
    void tellMissed(const JobQueue::Job& job);
    void tellMissed(const AlarmClock::Alarm& alarm);
    QString spoken(const QDateTime& moment) const;

    OrvaneCore& m_core;
    KernelClient& m_client;
    Subscription m_missed, m_missedAlarm, m_woke;
};

} // namespace orvane

// Sends scheduled requests when their time comes, and tells the person of missed requests and alarms. Main thread.
#pragma once

#include "shell/KernelClient.h"
#include "shell/OrvaneCore.h"

namespace orvane {

class ScheduledJobs {
public:
    ScheduledJobs(OrvaneCore& core, KernelClient& client) : m_core(core), m_client(client) {}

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

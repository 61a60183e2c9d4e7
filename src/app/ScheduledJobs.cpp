/*
 * Passes due requests from the kernel's job queue to the client, and turns missed jobs and alarms
 * into messages with a spoken time.
 */
#include "app/ScheduledJobs.h"

#include "foundation/LocalTime.h"
#include "platform/Power.h"

namespace orvane {

void ScheduledJobs::begin() {
    auto& jobs = m_core.kernel->jobs();
    // Connected before jobs.begin(), so that jobs found missed at the start are told too.
    m_missed = jobs.missed.connect([this](const JobQueue::Job& job) { tellMissed(job); });
    m_missedAlarm =
        m_core.kernel->alarms().missed.connect([this](const AlarmClock::Alarm& alarm) { tellMissed(alarm); });
    // Checks the queue at once after the computer wakes, as jobs may have come due meanwhile.
    m_woke = m_core.computer.power.woke.connect([&jobs] { jobs.tick(); });
    jobs.begin([this](const JobQueue::Job& job) {
        // False tells the queue that the request was not sent.
        if (m_core.kernel->isBusy() || !m_core.hasModel()) return false;
        m_client.send(job.request, RequestChannel::scheduled);
        return true;
    });
}

void ScheduledJobs::tellMissed(const JobQueue::Job& job) {
    m_client.tell(L10n::Key::jobMissed, {spoken(job.at), job.request});
}

void ScheduledJobs::tellMissed(const AlarmClock::Alarm& alarm) {
    auto when = spoken(alarm.at);
    m_client.tell(L10n::Key::alarmMissed, {alarm.label.isEmpty() ? when : when + " — " + alarm.label});
}

QString ScheduledJobs::spoken(const QDateTime& moment) const {
    return LocalTime::spoken(moment, m_core.clock.localNow(), m_core.kernel->languageMode().language());
}

} // namespace orvane

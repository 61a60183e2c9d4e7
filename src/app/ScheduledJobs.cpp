#include "app/ScheduledJobs.h"

#include "foundation/LocalTime.h"
#include "platform/Power.h"

namespace orvane {

ScheduledJobs::ScheduledJobs(OrvaneCore& core, KernelClient& client, IslandModel& island)
    : m_core(core), m_client(client), m_island(island) {}

void ScheduledJobs::begin() {
    auto& jobs = m_core.kernel->jobs();
    m_missed = jobs.missed.connect([this](const JobQueue::Job& job) { tellMissed(job); });
    m_woke = m_core.computer.power.woke.connect([&jobs] { jobs.tick(); });
    jobs.begin([this](const JobQueue::Job& job) {
        if (m_core.kernel->isBusy() || !m_core.hasModel()) return false;
        m_client.send(job.request, RequestChannel::scheduled);
        return true;
    });
}

void ScheduledJobs::tellMissed(const JobQueue::Job& job) {
    auto language = m_core.kernel->languageMode().language();
    auto when = LocalTime::spoken(job.at, m_core.clock.localNow(), language);
    auto text = L10n::format(L10n::Key::jobMissed, language, {when, job.request});
    m_client.say(text);
    m_island.apply(IslandState::Tell{text});
}

} // namespace orvane

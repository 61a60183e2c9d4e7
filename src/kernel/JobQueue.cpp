/*
 * Keeps a list of timed requests in memory and in a file, and hands each due one to the callback
 * given to begin. Changes are made to a copy of the list, which then replaces the old one. A
 * single timer drives the work: tick sorts out late jobs, starts those that are due and lets
 * scheduleNext set the next timer. Without a callback no timer is set, and after end no new
 * callback is taken.
 */
#include "kernel/JobQueue.h"

#include "base/DueTime.h"
#include "base/StoredList.h"
#include "foundation/OrvaneLog.h"

#include <algorithm>

namespace orvane {

namespace {

constexpr Duration tooLate = 2h;
constexpr Duration betweenTries = 15s;
// The order must match JobQueue::State, because readJob casts the index to the enum and write uses
// the enum as the index.
constexpr const char* states[] = {"waiting", "started", "missed", "cancelled"};

// Returns nothing when the id, a time or the state cannot be read, or when the request is not a
// string. An empty request string passes.
std::optional<JobQueue::Job> readJob(const JsonValue& json) {
    auto time = [&](const char* key) {
        return QDateTime::fromString(json[key].stringValue().value_or(""), Qt::ISODate).toUTC();
    };
    JobQueue::Job job{.id = QUuid(json["id"].stringValue().value_or("")),
                      .request = json["request"].stringValue().value_or(""),
                      .at = time("at"),
                      .created = time("created")};
    auto state = std::find(std::begin(states), std::end(states), json["state"].stringValue().value_or(""));
    if (job.id.isNull() || !json["request"].isString() || !job.at.isValid() || !job.created.isValid()
        || state == std::end(states)) {
        return {};
    }
    job.state = JobQueue::State(state - std::begin(states));
    return job;
}

JsonObject write(const JobQueue::Job& job) {
    return {{"at", job.at.toUTC().toString(Qt::ISODate)},
            {"created", job.created.toUTC().toString(Qt::ISODate)},
            {"id", job.id.toString(QUuid::WithoutBraces).toUpper()},
            {"request", job.request},
            {"state", states[int(job.state)]}};
}

} // namespace

JobQueue::JobQueue(QString file, Clock& clock)
    : m_file(std::move(file)), m_clock(clock), m_jobs(StoredList::read(m_file, readJob, write)) {}

void JobQueue::begin(std::function<bool(const Job&)> start) {
    if (m_isOver) return;
    m_start = std::move(start);
    tick();
}

std::vector<JobQueue::Job> JobQueue::waiting() const {
    std::vector<Job> waiting;
    std::copy_if(m_jobs.get().begin(), m_jobs.get().end(), std::back_inserter(waiting),
                 [](const Job& job) { return job.state == State::waiting; });
    // Stable, so jobs for the same time keep the order in which they were added.
    std::stable_sort(waiting.begin(), waiting.end(), [](const Job& a, const Job& b) { return a.at < b.at; });
    return waiting;
}

JobQueue::Job JobQueue::add(const QString& request, const QDateTime& at) {
    auto now = m_clock.now();
    Job job{.id = QUuid::createUuid(), .request = request, .at = at.toUTC(), .created = now};
    auto jobs = m_jobs.get();
    jobs.push_back(job);
    // Only jobs that no longer wait are dropped, a week after their time: one started for 1 March
    // goes when a job is added after the same hour on 8 March.
    std::erase_if(jobs,
                  [&](const Job& old) { return old.state != State::waiting && old.at.addDays(7) < now; });
    // Saved before the list in memory changes. If this throws, the queue is as it was and the
    // caller gets the error.
    save(jobs);
    m_jobs.set(std::move(jobs));
    scheduleNext();
    return job;
}

void JobQueue::cancel(const QUuid& id) {
    change(id, State::cancelled);
    scheduleNext();
}

void JobQueue::end() {
    m_isOver = true;
    m_timer.end();
    m_start = {};
}

void JobQueue::forgetAll() {
    end();
    m_jobs.set({});
}

void JobQueue::change(const QUuid& id, State state) {
    auto jobs = m_jobs.get();
    for (auto& job : jobs) {
        if (job.id == id) job.state = state;
    }
    set(std::move(jobs));
}

// Unlike in add, the change counts at once, and a failed save is only logged.
void JobQueue::set(std::vector<Job> jobs) {
    m_jobs.set(std::move(jobs));
    try {
        save(m_jobs.get());
    } catch (const Error& error) {
        OrvaneLog::kernel.warning("[Kernel] The scheduled requests were not saved: " + error.description);
    }
}

void JobQueue::save(const std::vector<Job>& jobs) const { StoredList::save(m_file, jobs, write); }

void JobQueue::sortOutMissed() {
    auto now = m_clock.now();
    // Walks a copy, because change replaces the list.
    for (const auto& job : std::vector(m_jobs.get())) {
        bool isMissed = DueTime::isMissed(job.at, tooLate, now);
        if (job.state == State::waiting && isMissed) {
            change(job.id, State::missed);
            missed.send(job);
        }
        // If the clock shows a time before the job was created, the clock is wrong.
        bool comesBack = !isMissed && job.created <= now;
        // Say the clock jumps to 12:00 and a job for 9:00 is marked as missed. Once the clock is
        // back at 8:00, the job waits again.
        if (job.state == State::missed && comesBack) change(job.id, State::waiting);
    }
}

void JobQueue::tick() {
    if (!m_start) return;
    sortOutMissed();
    for (const auto& job : waiting()) {
        // The list is sorted by time, so no later job is due either.
        if (job.at > m_clock.now()) break;
        // The refused job stays waiting, and the ones after it are not tried before it.
        if (!m_start(job)) return scheduleNext(true);
        change(job.id, State::started);
    }
    scheduleNext();
}

void JobQueue::scheduleNext(bool busy) {
    m_timer.end();
    auto now = m_clock.now();
    auto waits = waiting();
    // Missed jobs can keep the timer alive too, since a corrected clock may bring them back.
    bool mayComeBack = std::ranges::any_of(m_jobs.get(), [&](const Job& job) {
        return job.state == State::missed && DueTime::mayComeBack(job.at, now);
    });
    if (!m_start || (waits.empty() && !mayComeBack)) return;
    auto next = waits.empty() ? std::nullopt : std::optional(waits.front().at);
    m_timer = m_clock.after(busy ? betweenTries : DueTime::untilNextLook(next, now), [this] { tick(); });
}

} // namespace orvane

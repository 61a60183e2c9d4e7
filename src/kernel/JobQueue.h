// Requests for later, each with its time. jobs.json keeps them across restarts, and they wait while Orvane is busy. Main
// thread.
//
//     jobs.begin([&](const JobQueue::Job& job) { return kernel.ask(job.request, RequestChannel::scheduled); });
#pragma once

#include "base/Clock.h"
#include "base/Observable.h"
#include "foundation/LanguageMode.h"
#include "tools/Tool.h"

#include <QUuid>

namespace orvane {

class JobQueue {
public:
    enum class State { waiting, started, missed, cancelled };

    struct Job {
        QUuid id;
        // In the person's words.
        QString request;
        QDateTime at;
        QDateTime created;
        State state = State::waiting;
        bool operator==(const Job&) const = default;
    };

    // Reads the file. A damaged one is set aside, and its good jobs are kept.
    JobQueue(QString file, Clock& clock);

    // Starts handing over due jobs. If `start` returns false, Orvane is busy, and the job is tried again.
    void begin(std::function<bool(const Job&)> start);
    // The job is more than two hours late and will not run.
    Signal<Job> missed;

    // Throws an Error when the job could not be saved. It is then not in the queue.
    Job add(const QString& request, const QDateTime& at);
    void cancel(const QUuid& id);
    // For when Orvane quits: hands over nothing more, even after another `begin`.
    void end();
    // Like `end`, after a factory reset. Nothing is written any more.
    void forgetAll();
    // Hands over due jobs. Also called when the computer wakes up.
    void tick();

    const Observable<std::vector<Job>>& jobs() const { return m_jobs; }
    // Sorted by time.
    std::vector<Job> waiting() const;

    // schedule_request, list_scheduled_jobs and cancel_scheduled_job. Approvals are in this language.
    std::vector<Tool> all(const LanguageMode& language);

private:
    std::vector<Job> matching(const QString& id, const QString& query) const;
    Task<ToolResult> schedule(JsonObject arguments);
    Task<ToolResult> list();
    Task<Tool::Preparation> prepareCancel(JsonObject arguments);
    Task<ToolResult> cancelMatching(JsonObject arguments);

    void sortOutMissed();
    void change(const QUuid& id, State state);
    void set(std::vector<Job> jobs);
    void save(const std::vector<Job>& jobs) const;
    void scheduleNext(bool busy = false);

    QString m_file;
    Clock& m_clock;
    Observable<std::vector<Job>> m_jobs;
    std::function<bool(const Job&)> m_start;
    Subscription m_timer;
    bool m_isOver = false;
};

} // namespace orvane

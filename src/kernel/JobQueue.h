// Requests for later, each with the moment to run it. Kept in jobs.json; they survive a restart, and wait while Orvane is
// busy. Main thread.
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

    // Reads the file. A damaged one is set aside, its good jobs kept.
    JobQueue(QString file, Clock& clock);

    // From now on due jobs are handed over. False: busy, and the job is tried again.
    void begin(std::function<bool(const Job&)> start);
    // Too late by more than two hours: not run.
    Signal<Job> missed;

    // Throws an Error when the job could not be saved; it is then not in the queue.
    Job add(const QString& request, const QDateTime& at);
    void cancel(const QUuid& id);
    // Orvane quits: nothing is handed over any more, whoever still begins.
    void end();
    // The same after everything was erased. Nothing is written any more.
    void forgetAll();
    // Hands over what is due. Also called when the computer has slept.
    void tick();

    const Observable<std::vector<Job>>& jobs() const { return m_jobs; }
    // By their time.
    std::vector<Job> waiting() const;

    // schedule_request, list_scheduled_jobs and cancel_scheduled_job. The person reads their approvals in this language.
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

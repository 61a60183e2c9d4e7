// The model's tools for the queue.
#include "kernel/JobQueue.h"

#include "base/Text.h"
#include "calendar/CalendarTools.h"
#include "foundation/LocalTime.h"
#include "tools/With.h"

namespace orvane {

namespace {

QString requestsOf(const std::vector<JobQueue::Job>& jobs) {
    std::vector<QString> requests;
    for (const auto& job : jobs) requests.push_back(job.request);
    return Text::joined(requests, "; ");
}

// The same form as in the file. The list tool prints it, and matching compares a given id with its
// beginning.
QString idOf(const JobQueue::Job& job) { return job.id.toString(QUuid::WithoutBraces).toUpper(); }

// The jobs that a call names. `problem` says why the call is not enough.
struct Wanted {
    // When both are given, the id decides and the query is ignored.
    QString id;
    QString query;
    std::optional<QString> problem;

    // Folds the query once, so that matching can compare it with a folded request. The id "3F2A"
    // is refused as too short, and "3F2A91BC" passes with or without a query. Without an id, the
    // query needs three characters after folding, so "ab" gives the caller's text as the problem.
    Wanted(const JsonObject& arguments, const QString& noneGiven)
        : id(arguments.text("id").trimmed()), query(Text::fold(arguments.text("query"))) {
        if (!id.isEmpty() && id.size() < 8) problem = "Job ID prefix must be at least 8 characters.";
        if (id.isEmpty() && query.size() < 3) problem = noneGiven;
    }
};

constexpr auto noneFound = "No matching waiting scheduled job was found.";

} // namespace

// Looks only at waiting jobs and returns them soonest first. An id is compared as a prefix in
// either letter case. The callers must have checked both values with Wanted, because an empty id
// with an empty query would match every waiting job.
std::vector<JobQueue::Job> JobQueue::matching(const QString& id, const QString& query) const {
    auto queryWords = Text::words(query);
    auto jobs = waiting();
    std::erase_if(jobs, [&](const Job& job) {
        if (!id.isEmpty()) return !idOf(job).startsWith(id, Qt::CaseInsensitive);
        auto request = Text::fold(job.request);
        // A query of several words must occur as one phrase: "call lan" finds "call lan tonight",
        // but not "call mrs lan".
        if (queryWords.size() != 1) return !request.contains(query);
        // A single short word counts only when Text::hasWords finds it, because a plain search for
        // "lan" would also hit "plan". From four characters on, a part of a word is enough: "meet"
        // also finds "meeting with joe".
        return !Text::hasWords(request, query)
               && (queryWords[0].size() < 4 || !request.contains(queryWords[0]));
    });
    return jobs;
}

Task<ToolResult> JobQueue::schedule(JsonObject arguments) {
    // Local time, because the model gives `when` without a zone and the answer names the time as
    // the person would read it.
    auto now = m_clock.localNow();
    auto request = arguments.text("request");
    // The approval may have come only after the scheduled time, so a past time is allowed.
    auto when = LocalTime::parse(arguments.text("when"), now.timeZone());
    // The trimmed text serves only this check. The request is stored as it was given.
    if (Text::trimmedSpaces(request).isEmpty() || !when)
        co_return ToolResult::failed("request and when are required.");
    try {
        // Throws when the file could not be written. The catch below turns that into a failed
        // result, so the model does not promise something that is not in the queue.
        auto job = add(request, *when);
        co_return ToolResult::ok(
            "SCHEDULED for " + LocalTime::spoken(job.at, now, AppLanguage::en) + ": \"" + job.request
            + "\". At that time Orvane will do it; anything to be sent will be shown to the person for "
              "their thumbs-up then. Tell them so.");
    } catch (const Error& error) {
        co_return ToolResult::failed("Not scheduled: " + error.description);
    }
}

Task<ToolResult> JobQueue::list() {
    auto jobs = waiting();
    if (jobs.empty()) co_return ToolResult::ok("No scheduled requests are waiting.");
    auto text = "Waiting scheduled requests (" + QString::number(jobs.size()) + "):";
    for (const auto& job : jobs) {
        // Gives the whole id, so that the model can pass it, or its first eight characters, to
        // cancel_scheduled_job.
        text += "\n- [" + idOf(job) + "] " + LocalTime::spoken(job.at, m_clock.localNow(), AppLanguage::en)
                + " — " + job.request;
    }
    co_return ToolResult::ok(text);
}

// Finds what the call would cancel, without cancelling it. All matching requests go into the
// summary, joined by "; ", because one query can match several jobs. A call that names too little
// or matches nothing is refused here.
Task<Tool::Preparation> JobQueue::prepareCancel(JsonObject arguments) {
    Wanted wanted(arguments, "Provide a valid job ID (>=8 chars) or a query of at least 3 characters.");
    if (wanted.problem) co_return Tool::Preparation::refused(*wanted.problem);
    auto jobs = matching(wanted.id, wanted.query);
    if (jobs.empty()) co_return Tool::Preparation::refused(noneFound);
    arguments.set("summary", requestsOf(jobs));
    co_return Tool::Preparation::ready(arguments);
}

// Checks and matches again instead of relying on prepareCancel. A job that has started in the
// meantime no longer waits and is left alone, and if nothing matches any more, the tool fails.
Task<ToolResult> JobQueue::cancelMatching(JsonObject arguments) {
    Wanted wanted(arguments,
                  "Provide a valid job id (>=8 chars) or query (>=3 chars) to cancel a scheduled job.");
    if (wanted.problem) co_return ToolResult::failed(*wanted.problem);
    auto jobs = matching(wanted.id, wanted.query);
    if (jobs.empty()) co_return ToolResult::failed(noneFound);
    // `jobs` is a copy, so it stays whole while cancel replaces the queue's list, and the answer
    // below can still name the requests.
    for (const auto& job : jobs) cancel(job.id);
    co_return ToolResult::ok("Cancelled scheduled job(s): " + requestsOf(jobs));
}

// The tools keep a pointer to this queue and a reference to `language`, so both must outlive them.
std::vector<Tool> JobQueue::all(const LanguageMode& language) {
    return {
        {
            .name = "schedule_request",
            .description = "Does a request later, at the time the person said: \"8h sáng mai nhắn cho chị "
                           "Lan là tối nay họp\". `request` is what to do then, in their words, without the "
                           "time; `when` is local time yyyy-MM-dd HH:mm, worked out from Now. Anything sent "
                           "then is shown to them for their 👍 at that time. For a plain reminder use "
                           "add_reminder.",
            .parameters = {{"request",
                            JsonSchema::string(
                                "What to do at that time, in the person's words, without the time")},
                           {"when", JsonSchema::string("Local date and time, yyyy-MM-dd HH:mm")}},
            .tier = SecurityTier::sensitive,
            .prepare =
                [this, &language](JsonObject arguments, RequestScope scope) {
                    // Reads the language at each call, so an approval follows a change made after
                    // the tools were built.
                    return CalendarTools::prepare(std::move(arguments), "request", std::move(scope), m_clock,
                                                  language.language());
                },
            .preparedKeys = {"summary"},
            .run = with(this, &JobQueue::schedule),
            .nature = {.needs = {Need::schedule},
                       .proves = {Deed::event, Deed::reminder, Deed::alarm, Deed::later},
                       .title = L10n::Key::stepSchedule,
                       .carriesOutInstructions = true},
        },
        {
            .name = "list_scheduled_jobs",
            .description = "Lists pending scheduled requests queued to run later.",
            .run = [this](JsonObject, RequestScope) { return list(); },
            .nature = {.needs = {Need::schedule},
                       .changesSomething = false,
                       .readsForAnswer = true,
                       .title = L10n::Key::stepJobs},
        },
        {
            .name = "cancel_scheduled_job",
            .description =
                "Cancels a pending scheduled request by its job ID (full UUID or >=8 hex chars) or matching "
                "text (min 3 chars).",
            .parameters =
                {{"id",
                  JsonSchema::string("Job UUID (or >=8 char prefix) from list_scheduled_jobs; optional"),
                  false},
                 {"query",
                  JsonSchema::string(
                      "Specific phrase (>=3 chars) from the scheduled request text to match; optional"),
                  false}},
            .tier = SecurityTier::sensitive,
            .prepare = with(this, &JobQueue::prepareCancel),
            .preparedKeys = {"summary"},
            .run = with(this, &JobQueue::cancelMatching),
            .nature = {.needs = {Need::schedule},
                       .proves = {Deed::deletion, Deed::alarmCancel},
                       .title = L10n::Key::stepCancelJob,
                       // The person must see every job that is cancelled.
                       .carriesOutInstructions = true},
        },
    };
}

} // namespace orvane

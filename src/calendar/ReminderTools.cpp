/*
 * Gives the model tools to add, list, complete, reopen and delete the person's reminders.
 * Completing and deleting take two steps: a prepare function finds the one reminder that is meant
 * and puts its id, as `resolved_id`, and a summary into the arguments; the run function then acts
 * on that id alone. A call that matches none, or several different ones, ends in the first step,
 * before anything changes. Results and refusals are sentences for the model, often with the ids or
 * the next step it needs. Reminders are asked from the writer in each call and not kept here.
 */
#include "base/Text.h"
#include "calendar/CalendarTools.h"
#include "foundation/L10n.h"
#include "foundation/LocalTime.h"
#include "tools/StepTexts.h"
#include "tools/With.h"

#include <algorithm>

namespace orvane::CalendarTools {

namespace {

using Reminders = std::vector<ReminderRecord>;
using Wanted = CalendarWriter::Wanted;

// Two reminders without a time count as the same time; one with and one without do not. Only title
// and minute are compared, so copies may still differ in notes, list or completion.
bool isCopy(const ReminderRecord& one, const QString& title, const std::optional<QDateTime>& due) {
    bool isSameTime = one.due && due ? LocalTime::isSameMinute(*one.due, *due) : !one.due && !due;
    return isSameTime && Text::fold(one.title) == Text::fold(title);
}

// ---- Adding and listing

Task<ToolResult> add(Services services, JsonObject arguments) {
    // The coroutines here take their parameters by value, because a coroutine keeps its own copies
    // across each co_await, while a reference to a caller's temporary could dangle.
    auto title = arguments["title"].stringValue();
    auto now = services.clock.localNow();
    // The text carries no zone, so it is read in the zone of the person's clock. A text that
    // cannot be parsed ends in the same failure as a missing one.
    auto when = LocalTime::parse(arguments.text("when"), now.timeZone());
    if (!title || !when) co_return ToolResult::failed("title and when are required.");
    // Its time may have passed before the person approved it.
    when = std::max(*when, now);
    Reminders existing;
    try {
        // Searches by title, with no id, and leaves completed reminders out: one that was done
        // before does not stop the same from being added again.
        Wanted same{{}, *title};
        existing = co_await services.writer.findReminders(same, false);
    } catch (const Error&) {
        // Adding it reports any lasting problem.
    }
    // `when` has already been raised to the present here, so a time that has passed is compared as
    // now. Stopping at a copy makes a repeated call harmless: it reports the reminder that exists
    // and adds no second one.
    for (const auto& one : existing) {
        if (!isCopy(one, *title, when)) continue;
        co_return ToolResult::ok("ALREADY EXISTS reminder " + named(one) + " for " + spoken(*when, services)
                                 + ". Kept without duplicating.");
    }
    try {
        co_await services.writer.addReminder(*title, *when, arguments["notes"].stringValue());
    } catch (const Error& error) {
        // The writer's error becomes a failed result, so the model learns that nothing was added
        // and why.
        co_return ToolResult::failed("Not added: " + error.description);
    }
    // To change a reminder, the model adds a new one and deletes the old one, whose id it needs.
    std::erase_if(existing,
                  [&](const ReminderRecord& one) { return Text::fold(one.title) != Text::fold(*title); });
    // `existing` was read before the adding, so the new reminder is not among them. What is left
    // has the same title at another time: after moving "Pay rent" from 8:00 to 9:00, the one at
    // 8:00 is named here.
    auto others = existing.empty() ? "" : " Also still there: " + listed(existing, services) + ".";
    co_return ToolResult::ok("ADDED reminder \"" + *title + "\" for " + spoken(*when, services)
                             + ". It will alert the person then. It does not repeat." + others);
}

// "What do I have to do today?" may mean events too.
Task<QString> eventsInstead(Services services, std::optional<QDateTime> from, std::optional<QDateTime> to) {
    // Without both ends there is no period to look up, and the caller appends an empty text.
    if (!from || !to) co_return QString();
    std::vector<QString> lines;
    try {
        auto events = co_await services.writer.listEvents(*from, *to, {}, 10);
        for (const auto& one : events)
            lines.push_back("\n- " + spoken(one.start, services) + " | " + one.title);
    } catch (const Error&) {
        // The answer then names no events.
    }
    // Begins with a space because list() appends it directly to its own sentence.
    co_return lines.empty() ? QString() : " In the calendar for that time:" + Text::joined(lines, "");
}

Task<ToolResult> list(Services services, JsonObject arguments) {
    using Filter = CalendarWriter::ReminderStatusFilter;
    // A missing or unknown status falls through to incomplete below.
    auto status = arguments.text("status").trimmed().toLower();
    auto [from, to] = span(arguments, services.clock);
    // Equal ends are allowed. An open end skips this check.
    if (from && to && *to < *from) co_return ToolResult::failed("`to` must not be earlier than `from`.");
    CalendarWriter::ReminderQuery query{.status = status == "all"         ? Filter::all
                                                  : status == "completed" ? Filter::completed
                                                                          : Filter::incomplete,
                                        .from = from,
                                        .to = to,
                                        .words = arguments.text("query"),
                                        .limit = arguments["limit"].intValue().value_or(25)};
    QString without;
    auto reminders = co_await services.writer.listReminders(query);
    // Words that find nothing are dropped and the search is repeated, so the model can pick from
    // the rest, for instance where a title is in another language. Status, dates and limit stay as
    // they were.
    if (reminders.empty() && !query.words.trimmed().isEmpty()) {
        // std::exchange gives the words for the message and clears them in the query in one step,
        // so the next search runs without them.
        without = "No reminders matched \"" + std::exchange(query.words, QString()) + "\". All others:\n";
        reminders = co_await services.writer.listReminders(query);
    }
    // Reached with no reminders either at once or after the second search. `without` is then left
    // out, since there are no others to announce.
    if (reminders.empty()) {
        QString kind = query.status == Filter::all         ? ""
                       : query.status == Filter::completed ? "completed "
                                                           : "incomplete ";
        // Only asked when there are no reminders, so events do not mix with a list that has some.
        auto events = co_await eventsInstead(services, from, to);
        co_return ToolResult::ok("No " + kind + "reminders matched." + events);
    }
    auto lines = without + "Reminders (" + QString::number(reminders.size()) + "):";
    for (const auto& one : reminders) {
        // The id goes first because completing and deleting accept it, which settles cases where
        // titles are alike.
        lines += "\n- [id: " + one.id + "] " + (one.isCompleted ? "[x] " : "[ ] ") + spokenTime(one, services)
                 + " | " + one.title + " (List: " + one.listName + ")" + noteLine(one.notes);
    }
    co_return ToolResult::ok(lines);
}

// ---- Completing and deleting

// The reminders that the call means. Throws an Error with a text for the model if there are none.
Task<Reminders> meant(Services services, JsonObject arguments, bool includeCompleted, QString purpose) {
    Wanted wanted{arguments.text("id"), arguments.text("title")};
    auto matches = co_await services.writer.findReminders(wanted, includeCompleted);
    // Looks again among completed ones, so that completing something already done finds it and
    // does not report it as unknown.
    if (matches.empty() && !includeCompleted) matches = co_await services.writer.findReminders(wanted, true);
    if (!matches.empty()) co_return matches;
    // The title may be in another language: "the electricity one" may be "Trả tiền điện".
    CalendarWriter::ReminderQuery all{.limit = 5};
    // At most five are offered, enough for the model to recognise a title without being sent a
    // long list.
    auto open = co_await services.writer.listReminders(all);
    auto others =
        " There are: " + listed(open, services)
        + ". Where they mean one of them, call again with its id; where nothing says which, ask them.";
    // With no reminders to offer, the hint is left out and only the advice to list them remains.
    throw Error("No matching reminder found. Call list_reminders first to " + purpose + "."
                + (open.empty() ? QString() : others));
}

Task<Tool::Preparation> prepareCompleting(Services services, JsonObject arguments) {
    bool complete = arguments["complete"].boolValue().value_or(true);
    // Reopening must search completed reminders from the start, while completing prefers open
    // ones: an open "Pay rent" is found without an older, completed one making it ambiguous.
    auto matches = co_await meant(services, arguments, !complete, "inspect available reminders");
    if (matches.size() > 1) {
        co_return Tool::Preparation::refused("Multiple reminders matched: " + listed(matches, services)
                                             + ". Ask or specify the exact id.");
    }
    const auto& reminder = matches.front();
    // Only reopening stops here. The text names `complete: true` because the model may have passed
    // false while meaning to mark it done.
    if (!complete && !reminder.isCompleted) {
        co_return Tool::Preparation::soAlready("Nothing changed: \"" + reminder.title
                                               + "\" is still open. To mark one done, pass complete: true.");
    }
    // Fixes the choice now. setCompleted() reads only this id, so a reminder added later with a
    // similar title cannot change which one is meant.
    arguments.set("resolved_id", reminder.id);
    arguments.set("summary", summary(complete ? L10n::Key::reminderComplete : L10n::Key::reminderReopen,
                                     reminder, services));
    co_return Tool::Preparation::ready(arguments);
}

Task<Tool::Preparation> prepareDeleting(Services services, JsonObject arguments) {
    // Completed reminders can be deleted too, so they are searched from the start.
    auto matches = co_await meant(services, arguments, true, "verify");
    const auto& first = matches.front();
    // Copies need no question, as either will do. Comparing each with the first is enough, and a
    // single match passes as a copy of itself.
    bool areCopies = std::ranges::all_of(
        matches, [&](const ReminderRecord& one) { return isCopy(one, first.title, first.due); });
    if (!areCopies) {
        co_return Tool::Preparation::refused("Multiple reminders matched: " + listed(matches, services)
                                             + ". Pass the exact id.");
    }
    // One call deletes one reminder: of three copies, two remain. With a single match, back() and
    // front() are the same.
    const auto& reminder = matches.back();
    arguments.set("resolved_id", reminder.id);
    arguments.set("summary", summary(L10n::Key::reminderDelete, reminder, services));
    co_return Tool::Preparation::ready(arguments);
}

Task<ToolResult> setCompleted(Services services, JsonObject arguments) {
    // The default must be the same as in prepareCompleting(), or a call without `complete` would
    // do something other than its summary said.
    bool complete = arguments["complete"].boolValue().value_or(true);
    auto reminder = co_await services.writer.setReminderCompleted(arguments.text("resolved_id"), complete);
    // Worded by the state that the writer returns, not by the one that was asked for.
    co_return ToolResult::ok((reminder.isCompleted ? "COMPLETED reminder " : "REOPENED reminder ")
                             + named(reminder) + ".");
}

Task<ToolResult> remove(Services services, JsonObject arguments) {
    // Takes the id from prepareDeleting(), never the title. The writer returns the deleted record,
    // which still gives the answer its name.
    auto reminder = co_await services.writer.deleteReminder(arguments.text("resolved_id"));
    co_return ToolResult::ok("DELETED reminder " + named(reminder) + ".");
}

QString trace(const ToolCall& call, const ToolResult&) {
    return StepTexts::trace(call, {{"title", "title"}, {"when", "when"}}, "Reminders");
}

} // namespace

// Each changing tool pairs a prepare step with a run step, and for completing and deleting
// `preparedKeys` must name the keys that the prepare function sets. Listing changes nothing and
// has no prepare step. `services` is copied into the tools, which outlive this call.
std::vector<Tool> reminderTools(Services services) {
    return {
        {
            .name = "add_reminder",
            .description =
                "Adds a reminder to the person's Reminders that alerts them at the time they said: "
                "\"nhắc tôi 8h sáng mai gửi báo cáo\". `when` is local time yyyy-MM-dd HH:mm, worked "
                "out from Now. The person sees the date written out before it is added. A timer or "
                "an alarm (\"hẹn giờ\", \"báo thức\", \"timer\") is set_alarm, not this.",
            .parameters = {{"title", JsonSchema::string("What to be reminded of, in the person's words")},
                           {"when", JsonSchema::string("Local date and time, yyyy-MM-dd HH:mm")},
                           {"notes", JsonSchema::string("Anything else they said to keep with it"), false}},
            .tier = SecurityTier::sensitive,
            .prepare =
                [services](JsonObject arguments, RequestScope scope) {
                    // Adding has no existing reminder to find, so it uses the shared prepare() and
                    // has no `resolved_id`. A lambda is needed to pass on the scope, the clock and
                    // the language.
                    return prepare(std::move(arguments), "title", std::move(scope), services.clock,
                                   services.language.language());
                },
            .preparedKeys = {"summary"},
            .run = with(services, add),
            .nature = {.needs = {Need::schedule},
                       .finishes = {"add_reminder", "nhắc", "lời nhắc", "reminder", "remind"},
                       .proves = {Deed::reminder},
                       .title = L10n::Key::stepSchedule,
                       .trace = trace},
        },
        {
            .name = "list_reminders",
            .description = "Reads existing reminders by completion status, date range, or "
                           "keyword so the person can inspect, complete, or remove them.",
            .parameters =
                {{"status",
                  JsonSchema::choice({"incomplete", "completed", "all"},
                                     "Filter: incomplete (default), completed, or all"),
                  false},
                 {"from", JsonSchema::string("Optional earliest due date (yyyy-MM-dd or yyyy-MM-dd HH:mm)"),
                  false},
                 {"to", JsonSchema::string("Optional latest due date (yyyy-MM-dd or yyyy-MM-dd HH:mm)"),
                  false},
                 {"query", JsonSchema::string("Optional text to match in title, notes, or list name"), false},
                 {"limit", JsonSchema::integer("Max items to return (default 25, max 100)"), false}},
            .run = with(services, list),
            .nature = {.needs = {Need::schedule},
                       .changesSomething = false,
                       .readsForAnswer = true,
                       .taints = true,
                       .isPrivate = true,
                       .title = L10n::Key::stepReminders},
        },
        {
            .name = "complete_reminder",
            .description = "Marks an existing reminder completed (or reopens it). Match by exact `id` from "
                           "list_reminders or by `title`.",
            .parameters =
                {{"id",
                  JsonSchema::string(
                      "Reminder identifier from list_reminders; optional when unique title matches"),
                  false},
                 {"title",
                  JsonSchema::string("Reminder title or substring to match; optional when id is given"),
                  false},
                 {"complete",
                  JsonSchema::boolean("true to mark completed (default), false to mark incomplete"), false}},
            .tier = SecurityTier::sensitive,
            .prepare = with(services, prepareCompleting),
            .preparedKeys = {"summary", "resolved_id"},
            .run = with(services, setCompleted),
            .nature = {.needs = {Need::schedule},
                       .finishes = {"complete_reminder", "hoàn thành", "đánh dấu xong", "xong lời nhắc",
                                    "complete reminder", "mark done"},
                       .proves = {Deed::reminder},
                       .title = L10n::Key::stepCompleteReminder,
                       .trace = trace},
        },
        {
            .name = "delete_reminder",
            .description = "Deletes an existing reminder. Match by exact `id` from "
                           "list_reminders or unique `title`.",
            .parameters = {{"id", JsonSchema::string("Reminder identifier from list_reminders"), false},
                           {"title", JsonSchema::string("Reminder title or substring to match when unique"),
                            false}},
            .tier = SecurityTier::sensitive,
            .prepare = with(services, prepareDeleting),
            .preparedKeys = {"summary", "resolved_id"},
            .run = with(services, remove),
            .nature = {.needs = {Need::schedule},
                       .finishes = {"delete_reminder", "xoá nhắc", "xoá lời nhắc", "xoá bớt",
                                    "delete reminder", "remove reminder"},
                       .proves = {Deed::deletion},
                       .title = L10n::Key::stepDeleteReminder,
                       .trace = trace},
        },
    };
}

} // namespace orvane::CalendarTools

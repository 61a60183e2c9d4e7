/*
 * Defines the tools that add, list, update and delete calendar events. A call that changes
 * something has two steps: a prepare function finds the event or checks the time, refuses what
 * cannot be done and writes a summary for approval into the arguments; the run function then acts
 * on those arguments through the CalendarWriter. For updating and deleting, the first step also
 * records the id of the event it found, and the second uses that id rather than searching again.
 * Listing has no first step, since it changes nothing. Results are English sentences for the
 * model, while approvals use the person's language.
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

using Events = std::vector<EventRecord>;
using Wanted = CalendarWriter::Wanted;

// ---- Adding and listing

Task<Tool::Preparation> prepareAdding(Services services, JsonObject arguments, RequestScope scope) {
    // The argument is offered only so that a wish for guests can be noticed and answered. A text
    // of nothing but spaces counts as none.
    if (!Text::trimmedSpaces(arguments.text("invitees")).isEmpty()) {
        co_return Tool::Preparation::refused(
            "Not added with guests: inviting sends them email, which Orvane does not do from the calendar. "
            "Add the event without invitees and tell the person to invite people from Calendar.");
    }
    // This tool has no "when" argument, so prepare treats the call as an event and reads "start".
    co_return co_await prepare(std::move(arguments), "title", std::move(scope), services.clock,
                               services.language.language());
}

// Names other events at that time, so that the person hears of a clash.
Task<QString> clashes(Services services, QString title, QDateTime start, QDateTime end) {
    std::vector<QString> others;
    try {
        // Runs after the event was added, so the list contains the new event too. It is told apart
        // by its title, which means that another event of the same title is not named either.
        auto events = co_await services.writer.listEvents(start, end, {}, 10);
        for (const auto& one : events) {
            // Both comparisons are strict, so events that only touch do not clash: 10:00 to 11:00
            // and 11:00 to 12:00 can stand side by side.
            bool isOther = one.title != title && one.start < end && start < one.end;
            if (isOther) others.push_back("\"" + one.title + "\" (" + spoken(one.start, services) + ")");
        }
    } catch (const Error&) {
        // The event is then added without this note.
    }
    co_return others.empty()
        ? QString()
        : " At the same time there is " + Text::joined(others, ", ") + ": tell the person.";
}

Task<ToolResult> add(Services services, JsonObject arguments) {
    auto zone = services.clock.localNow().timeZone();
    auto title = arguments["title"].stringValue();
    // The start may have passed while the person was deciding.
    auto start = LocalTime::parse(arguments.text("start"), zone);
    if (!title || !start) co_return ToolResult::failed("title and start are required.");
    Events existing;
    try {
        // Searches around the start of the new event, not around today, so an event planned months
        // ahead is still compared with its neighbours: from a week before it to 90 days after.
        Wanted same{{}, *title, start};
        existing = co_await services.writer.findEvents(same);
    } catch (const Error&) {
        // Adding it reports any lasting problem.
    }
    // The search also finds parts of titles and places, so "Standup" brings up "Standup review".
    // Only events whose whole title is the same after folding remain.
    std::erase_if(existing,
                  [&](const EventRecord& one) { return Text::fold(one.title) != Text::fold(*title); });
    for (const auto& one : existing) {
        // The same title in the same minute counts as the same event, so a repeated call adds
        // nothing. The answer is a success, because what the person wanted is in the calendar.
        if (!LocalTime::isSameMinute(one.start, *start)) continue;
        co_return ToolResult::ok("ALREADY EXISTS event " + named(one) + " on " + spoken(one.start, services)
                                 + ". Kept without duplicating.");
    }
    // A missing end becomes the start, and the next line turns any end that is not after the start
    // into one hour: a start at 15:00 with an end at 14:00 gives 15:00 to 16:00.
    auto end = LocalTime::parse(arguments.text("end"), zone).value_or(*start);
    if (end <= *start) end = start->addSecs(3600);
    try {
        co_await services.writer.addEvent(*title, *start, end, arguments["location"].stringValue());
    } catch (const Error& error) {
        co_return ToolResult::failed("Not added: " + error.description);
    }
    // From here on the event exists, so clashes only adds a note and does not turn the result into
    // a failure.
    auto notes = co_await clashes(services, *title, *start, end);
    // Shows the model an event that it perhaps should have moved instead.
    std::erase_if(existing, [&](const EventRecord& one) { return one.end < services.clock.now(); });
    // `existing` was read before the event was added, so it holds only older plans of the same
    // title at other times, such as a "Dentist" on Tuesday when one on Friday was just added.
    if (!existing.empty()) notes += " Also still there: " + listed(existing, services) + ".";
    co_return ToolResult::ok("ADDED event \"" + *title + "\" on " + spoken(*start, services) + " until "
                             + spoken(end, services) + ". No one was invited." + notes);
}

// Notes on an event, above all its overlaps with others of the list.
QString flags(const EventRecord& event, const Events& all, const QDateTime& now) {
    std::vector<QString> flags, conflicts;
    // An event that ends exactly now is over.
    if (event.end <= now) flags.push_back("Already over");
    if (event.isAllDay) flags.push_back("All-day");
    if (event.hasAttendees) flags.push_back("Has guests");
    for (const auto& other : all) {
        // The event is recognised by its address, not by its id or title, so `event` must be a
        // reference into `all`; a copy would be in conflict with itself. All-day events never
        // count as overlaps, since they would clash with everything on their day.
        bool overlaps = !event.isAllDay && !other.isAllDay && &other != &event && event.start < other.end
                        && other.start < event.end;
        if (overlaps) conflicts.push_back("\"" + other.title + "\"");
    }
    if (!conflicts.empty()) flags.push_back("CONFLICT with " + Text::joined(conflicts, ", "));
    return flags.empty() ? QString() : " [" + Text::joined(flags, "; ") + "]";
}

Task<ToolResult> list(Services services, JsonObject arguments) {
    auto now = services.clock.localNow();
    auto [givenFrom, givenTo] = span(arguments, services.clock);
    // Starts at midnight rather than now, so that today's earlier events are listed too; flags
    // marks them as over.
    auto from = givenFrom.value_or(LocalTime::at(now.date(), {0, 0}, now.timeZone()));
    // At most 90 days are read, whatever `to` says: from 1 October to 1 March ends on 30 December.
    // Without `to`, the span is 7 days.
    auto to = givenTo ? std::min(*givenTo, from.addDays(90)) : from.addDays(7);
    if (to < from) co_return ToolResult::failed("`to` must not be earlier than `from`.");
    QString without;
    // Only the default is set here; the writer keeps the number between 1 and 100.
    auto limit = arguments["limit"].intValue().value_or(30);
    auto words = arguments.text("query").trimmed();
    auto events = co_await services.writer.listEvents(from, to, words, limit);
    // Many appointments are further away than a week.
    QString further = givenTo || words.isEmpty() ? "" : " For later ones, call again with `to`.";
    // No title has the word "today", or words of another language. That does not make the day free.
    if (events.empty() && !words.isEmpty()) {
        // A second read of the same span without the words. What it finds is listed under a
        // heading that says nothing matched, so the model does not mistake these events for hits.
        events = co_await services.writer.listEvents(from, to, {}, limit);
        without = "No events matched \"" + words + "\" between " + spoken(from, services) + " and "
                  + spoken(to, services) + "." + further + " All others of that time:\n";
    }
    if (events.empty()) {
        // `without` is left out here, since its announcement of other events would have nothing
        // after it.
        co_return ToolResult::ok("No calendar events found between " + spoken(from, services) + " and "
                                 + spoken(to, services) + "." + further);
    }
    auto lines = without + "Calendar events (" + QString::number(events.size()) + "):";
    // By reference, because flags recognises the event by its address in the list.
    for (const auto& one : events) {
        auto place = one.location.value_or("").trimmed();
        lines += "\n- [id: " + one.id + "] " + spoken(one.start, services) + " → " + spoken(one.end, services)
                 + " | " + one.title + (place.isEmpty() ? "" : " @ " + place) + " (" + one.calendarName + ")"
                 + flags(one, events, now) + noteLine(one.notes);
    }
    co_return ToolResult::ok(lines);
}

// ---- Changing and deleting

// The event that the call means, if it is the person's own. Otherwise throws an Error for the model.
Task<EventRecord> meant(Services services, JsonObject arguments) {
    // No day is given, so a title is looked for around now: from a week ago to 90 days ahead.
    Wanted wanted{arguments.text("id"), arguments.text("title")};
    auto events = co_await services.writer.findEvents(wanted);
    if (events.empty()) {
        auto now = services.clock.localNow();
        // Offers up to five events of the next 14 days, so that the model can pick an id from the
        // answer without another call.
        events = co_await services.writer.listEvents(now, now.addDays(14), {}, 5);
        throw Error("No matching calendar event found. Call list_events first to check your schedule."
                    + (events.empty() ? QString() : " The next ones: " + listed(events, services) + "."));
    }
    if (events.size() > 1) {
        // Only the first five are shown, and past events are seldom meant.
        std::ranges::stable_partition(events,
                                      [&](const EventRecord& one) { return one.end > services.clock.now(); });
        // The events that are not over yet now stand first, each group still in its former order.
        // With four past matches and three coming ones, the five shown are the three coming ones
        // and two past ones.
        throw Error("Multiple events matched: " + listed(events, services) + ". Pass the exact id.");
    }
    // Checked before the person is asked, so that they do not approve a change that would be
    // refused. The writer checks again when it makes the change.
    if (events.front().hasAttendees) throw Error(CalendarWriter::refusalForGuests(events.front()));
    co_return events.front();
}

// A line for each text that changes: "Place: Room 1 → (nothing)".
QString changedTexts(const EventRecord& event, const JsonObject& arguments, AppLanguage language) {
    struct Field {
        L10n::Key name;
        const char* argument;
        QString before;
    };
    const Field fields[] = {{L10n::Key::eventTitle, "new_title", event.title},
                            {L10n::Key::eventPlace, "location", event.location.value_or("")},
                            {L10n::Key::eventNotes, "notes", event.notes.value_or("")}};
    auto shown = [&](const QString& text) {
        return text.isEmpty() ? L10n::text(L10n::Key::eventNothing, language) : text;
    };
    QString lines;
    for (const auto& [name, argument, before] : fields) {
        // An absent argument and a blank one differ: absent keeps the text, blank removes it. For
        // that reason the optional is kept beside the trimmed text.
        auto given = arguments[argument].stringValue();
        auto after = given.value_or("").trimmed();
        // A title is never removed.
        bool isKept = !given || after == before || (after.isEmpty() && name == L10n::Key::eventTitle);
        // The same rules as in CalendarWriter::updateEvent, so that the approval shows what will
        // happen. If those change, these must follow.
        if (!isKept) lines += "\n" + L10n::text(name, language) + ": " + shown(before) + " → " + shown(after);
    }
    return lines;
}

Task<Tool::Preparation> prepareUpdating(Services services, JsonObject arguments, RequestScope scope) {
    // Asks whether the argument is a string, not whether it has text, because an empty place or
    // note is a real change: it clears the field.
    auto isGiven = [&](const char* key) { return arguments[key].isString(); };
    if (std::ranges::none_of(std::array{"new_title", "start", "end", "location", "notes"}, isGiven)) {
        co_return Tool::Preparation::refused(
            "Provide at least one field to update (new_title, start, end, location, or notes).");
    }
    auto now = services.clock.localNow();
    // Throws if no event or several match, or if the event has guests. The Error is not caught
    // here, and neither is one from `time` below.
    auto event = co_await meant(services, arguments);
    // Gives nothing for a missing or blank argument, so that a blank time means "unchanged", and
    // throws for a time that cannot be used.
    auto time = [&](const char* key) -> std::optional<QDateTime> {
        if (arguments.text(key).trimmed().isEmpty()) return {};
        // An all-day event may move to today, although today has begun.
        auto day = LocalTime::parse(arguments.text(key), now.timeZone());
        // For an all-day event only the date counts. At 09:00, today's date read as 00:00 would
        // already be past, so dates from today on are accepted before the stricter reading below.
        if (event.isAllDay && day && day->date() >= now.date()) return day;
        auto when = LocalTime::parse(arguments.text(key), now);
        if (!when.moment) throw Error(when.problem);
        return when.moment;
    };
    auto start = time("start"), end = time("end");
    // "Until 5pm" does not move the start.
    bool isMoved = start && !(end && *start == event.start);
    // Passes the old start along, so that the new time can be judged as a move from it.
    SpokenTime::Purpose purpose{.kind = SpokenTime::Purpose::Kind::event, .earlier = event.start};
    auto doubt = isMoved ? SpokenTime::doubt(*start, scope, now, purpose) : std::nullopt;
    if (doubt) co_return Tool::Preparation::refused(*doubt);
    // A moved event keeps its length.
    if (start && event.isAllDay) {
        start = start->date().startOfDay(now.timeZone());
        // Keeps the number of days. An event from 23 October 00:00 to 24 October 23:59 spans one
        // day's difference; moved to 30 October, its last day is the 31st, and it ends 60 seconds
        // before 1 November, at 23:59.
        auto last = start->date().addDays(event.start.date().daysTo(event.end.date()));
        if (!end) end = last.addDays(1).startOfDay(now.timeZone()).addSecs(-60);
    } else if (start && !end) {
        // An event from 14:00 to 14:45 moved to 16:00 ends at 16:45. One shorter than 900 seconds,
        // or without any length, gets 15 minutes, so that the check below does not refuse it.
        end = start->addSecs(std::max<qint64>(event.start.secsTo(event.end), 900));
    }
    // Checked together with the old values, since a single new time can also turn the event
    // around: for 14:00 to 15:00, a new end of 13:00 alone is refused.
    auto newStart = start.value_or(event.start), newEnd = end.value_or(event.end);
    if (newEnd <= newStart) co_return Tool::Preparation::refused("Event end time must be after start time.");

    auto language = services.language.language();
    auto title = arguments.text("new_title").trimmed();
    // What was worked out here is handed to update under separate keys, while the model's own
    // arguments stay as given. A time that does not change gets no key, and update then leaves it
    // as it is.
    arguments.set("resolved_id", event.id);
    if (start) arguments.set("resolved_start", LocalTime::written(*start, now.timeZone()));
    if (end) arguments.set("resolved_end", LocalTime::written(*end, now.timeZone()));
    // Shows both times even if only one changes, under the new title if there is one. The lines
    // from changedTexts follow for the texts that differ.
    arguments.set("summary", L10n::text(L10n::Key::eventUpdate, language) + ": "
                                 + (title.isEmpty() ? event.title : title) + " ("
                                 + LocalTime::spoken(newStart, now, language) + " → "
                                 + LocalTime::spoken(newEnd, now, language) + ")"
                                 + changedTexts(event, arguments, language));
    co_return Tool::Preparation::ready(arguments);
}

Task<ToolResult> update(Services services, JsonObject arguments) {
    auto zone = services.clock.localNow().timeZone();
    // The times come from the resolved keys, not from "start" and "end", because the end may have
    // been derived from the event's length. They are read by time zone alone, so a start that
    // passed while the person was deciding is still accepted.
    CalendarWriter::EventChange change{.newTitle = arguments["new_title"].stringValue(),
                                       .start = LocalTime::parse(arguments.text("resolved_start"), zone),
                                       .end = LocalTime::parse(arguments.text("resolved_end"), zone),
                                       .location = arguments["location"].stringValue(),
                                       .notes = arguments["notes"].stringValue()};
    // Writes to the id found during preparation, so a similar event added since then cannot be hit
    // by mistake. An Error from the writer goes on to the caller.
    auto event = co_await services.writer.updateEvent(arguments.text("resolved_id"), change);
    co_return ToolResult::ok("UPDATED event " + named(event) + " on " + spoken(event.start, services)
                             + " until " + spoken(event.end, services) + ".");
}

Task<Tool::Preparation> prepareDeleting(Services services, JsonObject arguments) {
    // Uses the same search and refusals as updating, so an unclear title ends here, before the
    // person is asked.
    auto event = co_await meant(services, arguments);
    arguments.set("resolved_id", event.id);
    // Recorded, so that the event can be added again later.
    arguments.set("start", LocalTime::written(event.start, services.clock.localNow().timeZone()));
    arguments.set("summary", summary(L10n::Key::eventDelete, event, services));
    co_return Tool::Preparation::ready(arguments);
}

// The event is gone by the time of the answer; its title and start come from the record that the
// writer read just before removing it.
Task<ToolResult> remove(Services services, JsonObject arguments) {
    auto event = co_await services.writer.deleteEvent(arguments.text("resolved_id"));
    co_return ToolResult::ok("DELETED event " + named(event) + " on " + spoken(event.start, services) + ".");
}

// A renamed event is shown under its new title. For other calls the title is the one given in the
// arguments, which may be only a part of the event's title, or absent if the call used an id.
QString trace(const ToolCall& call, const ToolResult&) {
    auto* title = call.arguments.contains("new_title") ? "new_title" : "title";
    return StepTexts::trace(call, {{"title", title}, {"start", "start"}}, "Calendar");
}

} // namespace

// `with` joins the services to each function, and Services holds references, so the writer, the
// clock and the language mode must outlive the tools. `preparedKeys` names the arguments that a
// tool's prepare function sets, and must be kept in step with it: update reads the three resolved
// keys, and remove reads "resolved_id". The three tools that change the calendar have the
// sensitive tier and a preparation; list_events has neither and is marked as changing nothing.
std::vector<Tool> eventTools(Services services) {
    return {
        {
            .name = "add_event",
            .description =
                "Adds an event to the person's calendar: \"tạo lịch họp thứ 6 lúc 3h\". `start` (and "
                "`end`, else one hour) is local time yyyy-MM-dd HH:mm, worked out from Now. It invites "
                "no one.",
            .parameters = {{"title", JsonSchema::string("The event, in the person's words")},
                           {"start", JsonSchema::string("Local date and time, yyyy-MM-dd HH:mm")},
                           {"end",
                            JsonSchema::string(
                                "Local date and time, yyyy-MM-dd HH:mm; one hour after start when left out"),
                            false},
                           {"location", JsonSchema::string("Where, if they said"), false},
                           {"invitees", JsonSchema::string("Leave out: Orvane does not invite people"),
                            false}},
            .tier = SecurityTier::sensitive,
            .prepare = with(services, prepareAdding),
            .preparedKeys = {"summary"},
            .run = with(services, add),
            .nature = {.needs = {Need::schedule},
                       .finishes = {"add_event", "thêm lịch", "tạo lịch", "lịch họp", "lịch phỏng vấn",
                                    "sự kiện", "calendar", "event", "meeting", "appointment"},
                       .proves = {Deed::event},
                       .title = L10n::Key::stepSchedule,
                       .trace = trace},
        },
        {
            .name = "list_events",
            .description =
                "Reads calendar events in a local date range (defaults to today through +7 days) and "
                "highlights overlapping time conflicts.",
            .parameters =
                {{"from",
                  JsonSchema::string(
                      "Optional start boundary (yyyy-MM-dd or yyyy-MM-dd HH:mm); defaults to start of today"),
                  false},
                 {"to",
                  JsonSchema::string(
                      "Optional end boundary (yyyy-MM-dd or yyyy-MM-dd HH:mm); defaults to 7 days "
                      "after from (max 90 days)"),
                  false},
                 {"query",
                  JsonSchema::string("Optional keyword filter across title, location, notes, or calendar"),
                  false},
                 {"limit", JsonSchema::integer("Max events to return (default 30, max 100)"), false}},
            .run = with(services, list),
            .nature = {.needs = {Need::schedule},
                       .changesSomething = false,
                       .readsForAnswer = true,
                       .taints = true,
                       .isPrivate = true,
                       .title = L10n::Key::stepEvents},
        },
        {
            .name = "update_event",
            .description =
                "Updates or reschedules a personal calendar event (without invited guests). Match by "
                "`id` from list_events or unique `title`. Preserves duration if only `start` changes.",
            .parameters =
                {{"id", JsonSchema::string("Event identifier from list_events"), false},
                 {"title", JsonSchema::string("Existing event title/keyword to match when unique"), false},
                 {"new_title", JsonSchema::string("Replacement event title; optional"), false},
                 {"start", JsonSchema::string("New local start time, yyyy-MM-dd HH:mm; optional"), false},
                 {"end", JsonSchema::string("New local end time, yyyy-MM-dd HH:mm; optional"), false},
                 {"location", JsonSchema::string("Updated location (empty string clears); optional"), false},
                 {"notes", JsonSchema::string("Updated notes (empty string clears); optional"), false}},
            .tier = SecurityTier::sensitive,
            .prepare = with(services, prepareUpdating),
            .preparedKeys = {"summary", "resolved_id", "resolved_start", "resolved_end"},
            .run = with(services, update),
            .nature = {.needs = {Need::schedule},
                       .finishes = {"update_event", "đổi lịch", "sửa lịch", "cập nhật lịch", "chuyển lịch",
                                    "reschedule", "move event", "update event"},
                       .proves = {Deed::eventUpdate},
                       .title = L10n::Key::stepChangeEvent,
                       .trace = trace},
        },
        {
            .name = "delete_event",
            .description = "Deletes a personal calendar event (without invited guests). Match by `id` from "
                           "list_events or unique `title`.",
            .parameters = {{"id", JsonSchema::string("Event identifier from list_events"), false},
                           {"title", JsonSchema::string("Event title or substring to match when unique"),
                            false}},
            .tier = SecurityTier::sensitive,
            .prepare = with(services, prepareDeleting),
            .preparedKeys = {"summary", "resolved_id", "start"},
            .run = with(services, remove),
            .nature = {.needs = {Need::schedule},
                       .finishes = {"delete_event", "xoá lịch", "huỷ lịch", "xoá sự kiện", "delete event",
                                    "cancel event"},
                       .proves = {Deed::deletion},
                       .title = L10n::Key::stepDeleteEvent,
                       .trace = trace},
        },
    };
}

} // namespace orvane::CalendarTools

/*
 * Reads and changes reminders and events in the platform's calendar store, after asking for the
 * permission that each kind needs. Searches load records, give untitled ones a title, and then
 * filter, sort and cut them in memory. Changes to a single record first read it by its exact id,
 * so a wrong id throws before anything is written, and the record can be returned to describe what
 * was done. No records are kept between calls, so each call works with what the store holds at
 * that moment.
 */
#include "calendar/CalendarWriter.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

namespace {

using Reminders = std::vector<ReminderRecord>;
using Events = std::vector<EventRecord>;

// Words that fold to nothing match nothing, so a caller for whom blank words mean "no filter" has
// to test for that first. The texts are joined before the search, so a phrase may run from one
// into the next: "lan milk" finds the title "Call Lan" with the note "milk".
bool matches(const QString& words, std::initializer_list<QString> texts) {
    auto needle = Text::fold(words);
    return !needle.isEmpty() && Text::fold(Text::joined(texts, " ")).contains(needle);
}

// The one with exactly this id, else all whose id begins with it.
template <class Record>
std::vector<Record> withId(std::vector<Record> all, const QString& id) {
    // The exact comparison minds upper and lower case, the one by beginning does not: "7f" finds
    // both "7F-1" and "7F-2", and the caller must deal with several results. An empty id begins
    // every id and would keep the whole list, so callers rule it out beforehand.
    auto exact = std::ranges::find(all, id, &Record::id);
    if (exact != all.end()) return {*exact};
    std::erase_if(all, [&](const Record& one) { return !one.id.startsWith(id, Qt::CaseInsensitive); });
    return all;
}

template <class Record>
void cut(std::vector<Record>& records, qint64 limit) {
    // Clamped while still signed, because a negative number cast to size_t would become huge. A
    // limit of 0 or -5 gives 1, and 500 gives 100.
    auto size = size_t(std::clamp<qint64>(limit, 1, 100));
    if (records.size() > size) records.resize(size);
}

template <class Record>
Record named(Record record) {
    // Only a null title is replaced; one that is empty but not null stays as it is.
    if (record.title.isNull())
        record.title = std::is_same_v<Record, EventRecord> ? "(Untitled event)" : "(Untitled reminder)";
    return record;
}

template <class Record>
void nameAll(std::vector<Record>& records) {
    for (auto& record : records) record = named(std::move(record));
}

// Orders by due time, then puts reminders without one last, by title regardless of case. Two with
// the same due time count as equal, so the stable sort leaves them in the store's order.
bool isEarlier(const ReminderRecord& one, const ReminderRecord& other) {
    if (one.due && other.due) return *one.due < *other.due;
    if (one.due || other.due) return one.due.has_value();
    return QString::localeAwareCompare(one.title.toLower(), other.title.toLower()) < 0;
}

std::optional<QString> trimmedOrNone(const QString& text) {
    auto trimmed = text.trimmed();
    return trimmed.isEmpty() ? std::nullopt : std::optional(trimmed);
}

} // namespace

// Returns only if the permission is granted and throws otherwise, so code after a co_await of this
// can rely on it. The reason from Permissions is added to the refusal if there is one.
Task<> CalendarWriter::ask(SystemPermission permission, QString refusal) {
    auto status = co_await m_permissions.request(permission);
    if (status == Permissions::Status::granted) co_return;
    auto reason = m_permissions.reason(permission);
    throw Error(reason.isEmpty() ? refusal : refusal + " " + reason);
}

Task<> CalendarWriter::askForReminders() {
    return ask(SystemPermission::reminders,
               "reminders is not allowed. Tell the person to allow it in Orvane's Settings › Permissions.");
}

Task<> CalendarWriter::askForCalendars() {
    return ask(SystemPermission::calendars,
               "calendars is not allowed. Tell the person to allow it in Orvane's Settings › Permissions.");
}

bool CalendarWriter::mayUseReminders() const {
    return m_permissions.status(SystemPermission::reminders) == Permissions::Status::granted;
}

// ---- Reminders

Task<Reminders> CalendarWriter::allReminders() {
    // Titles are filled in here, before any filter runs, so a search also sees "(Untitled
    // reminder)".
    auto all = co_await m_store.reminders();
    nameAll(all);
    co_return all;
}

Task<> CalendarWriter::addReminder(QString title, QDateTime due, std::optional<QString> notes) {
    co_await askForReminders();
    ReminderRecord reminder{.title = title, .due = due, .notes = notes};
    auto id = co_await m_store.add(reminder);
    if (!id) throw Error("Reminders has no list to add to.");
    // An id alone is not taken as proof: the reminder must turn up when the store is read again,
    // or the call fails.
    auto all = co_await m_store.reminders();
    if (std::ranges::find(all, *id, &ReminderRecord::id) == all.end())
        throw Error("Reminders saved the item, but reading it back returned nothing.");
}

Task<Reminders> CalendarWriter::listReminders(ReminderQuery query) {
    co_await askForReminders();
    auto reminders = co_await allReminders();
    std::erase_if(reminders, [&](const ReminderRecord& one) {
        bool isOther = query.status != ReminderStatusFilter::all
                       && one.isCompleted != (query.status == ReminderStatusFilter::completed);
        // Both bounds are inclusive: a reminder due exactly at `from` or `to` stays in the list.
        bool isOutside = (query.from && (!one.due || *one.due < *query.from))
                         || (query.to && (!one.due || *one.due > *query.to));
        return isOther || isOutside
               || (!query.words.trimmed().isEmpty()
                   && !matches(query.words, {one.title, one.notes.value_or(""), one.listName}));
    });
    std::ranges::stable_sort(reminders, isEarlier);
    // Cut only after sorting, so that a limit drops the latest and the undated ones, not whichever
    // the store listed last.
    cut(reminders, query.limit);
    co_return reminders;
}

Task<Reminders> CalendarWriter::findReminders(Wanted wanted, bool includeCompleted) {
    co_await askForReminders();
    auto id = wanted.id.trimmed();
    if (id.isEmpty() && wanted.title.trimmed().isEmpty()) co_return Reminders();
    auto reminders = co_await allReminders();
    // An id overrides the rest: the title is ignored, and completed reminders are found even
    // without includeCompleted.
    if (!id.isEmpty()) co_return withId(std::move(reminders), id);
    std::erase_if(reminders, [&](const ReminderRecord& one) {
        return (one.isCompleted && !includeCompleted)
               || !matches(wanted.title, {one.title, one.notes.value_or("")});
    });
    co_return reminders;
}

Task<ReminderRecord> CalendarWriter::reminder(QString id) {
    co_await askForReminders();
    auto all = co_await allReminders();
    auto found = std::ranges::find(all, id, &ReminderRecord::id);
    if (found == all.end()) throw Error("Reminder not found.");
    co_return *found;
}

Task<ReminderRecord> CalendarWriter::setReminderCompleted(QString id, bool completed) {
    auto reminder = co_await this->reminder(id);
    co_await m_store.setCompleted(id, completed);
    // A repeating reminder has moved on to its next date, but this one was completed.
    reminder.isCompleted = completed;
    co_return reminder;
}

Task<ReminderRecord> CalendarWriter::deleteReminder(QString id) {
    // Read before the removal, since afterwards there would be nothing left to return.
    auto reminder = co_await this->reminder(id);
    std::vector<QString> ids{id};
    co_await m_store.removeReminders(ids);
    co_return reminder;
}

QString CalendarWriter::backupTitle(const QString& alarmLabel) {
    return "⏰ " + (alarmLabel.isEmpty() ? QString("Orvane") : alarmLabel);
}

// ---- Events

Task<> CalendarWriter::addEvent(QString title, QDateTime start, QDateTime end,
                                std::optional<QString> location) {
    co_await askForCalendars();
    EventRecord event{.title = title, .start = start, .end = end, .location = location};
    auto id = co_await m_store.add(event);
    if (!id) throw Error("There is no calendar to add to.");
    auto saved = co_await m_store.event(*id);
    if (!saved) throw Error("Calendar saved the event, but reading it back returned nothing.");
}

Task<Events> CalendarWriter::listEvents(QDateTime from, QDateTime to, QString words, qint64 limit) {
    co_await askForCalendars();
    auto events = co_await m_store.events(from, to);
    nameAll(events);
    if (!words.trimmed().isEmpty()) {
        std::erase_if(events, [&](const EventRecord& one) {
            return !matches(words,
                            {one.title, one.location.value_or(""), one.notes.value_or(""), one.calendarName});
        });
    }
    std::ranges::stable_sort(events, {}, &EventRecord::start);
    cut(events, limit);
    co_return events;
}

// Does not ask for permission itself; callers must have done so.
Task<Events> CalendarWriter::eventsAround(QDateTime day, int daysBack) {
    auto events = co_await m_store.events(day.addDays(-daysBack), day.addDays(90));
    nameAll(events);
    co_return events;
}

Task<Events> CalendarWriter::findEvents(Wanted wanted) {
    co_await askForCalendars();
    auto day = wanted.around.value_or(m_clock.localNow());
    // An exact id is looked up directly, whatever the event's date. The beginning of an id is only
    // compared with events from 14 days before that day to 90 days after it.
    if (auto id = wanted.id.trimmed(); !id.isEmpty()) {
        auto exact = co_await m_store.event(id);
        if (exact) co_return Events{named(*exact)};
        auto events = co_await eventsAround(day, 14);
        co_return withId(std::move(events), id);
    }
    if (wanted.title.trimmed().isEmpty()) co_return Events();
    auto events = co_await eventsAround(day, 7);
    std::erase_if(events, [&](const EventRecord& one) {
        return !matches(wanted.title, {one.title, one.location.value_or("")});
    });
    std::ranges::stable_sort(events, {}, &EventRecord::start);
    co_return events;
}

QString CalendarWriter::refusalForGuests(const EventRecord& event) {
    return "Refused: \"" + (event.title.isNull() ? QString("Event") : event.title)
           + "\" has invited guests, and changing or deleting it could email external attendees. Edit shared "
             "meeting invites directly in Calendar.";
}

// Updating and deleting both go through here, so guests are checked on the event as it is at the
// moment of the change, even if they were invited after the person approved it.
Task<EventRecord> CalendarWriter::ownEvent(QString id) {
    co_await askForCalendars();
    auto event = co_await m_store.event(id);
    if (!event) throw Error("Calendar event not found.");
    if (event->hasAttendees) throw Error(refusalForGuests(*event));
    co_return *event;
}

Task<EventRecord> CalendarWriter::updateEvent(QString id, EventChange change) {
    auto event = co_await ownEvent(id);
    // An absent field leaves the event's value alone. A field that is present but blank becomes no
    // value, which for the title falls back to the old one.
    if (change.newTitle) event.title = trimmedOrNone(*change.newTitle).value_or(event.title);
    if (change.start) event.start = *change.start;
    if (change.end) event.end = *change.end;
    if (change.location) event.location = trimmedOrNone(*change.location);
    if (change.notes) event.notes = trimmedOrNone(*change.notes);
    co_await m_store.save(event);
    // Read again to return what the store really holds. If that finds nothing, the event as sent
    // is returned instead of an Error, unlike in addEvent.
    auto saved = co_await m_store.event(id);
    co_return named(saved.value_or(event));
}

Task<EventRecord> CalendarWriter::deleteEvent(QString id) {
    auto event = co_await ownEvent(id);
    co_await m_store.removeEvent(id);
    co_return named(event);
}

} // namespace orvane

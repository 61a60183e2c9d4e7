// The person's reminders and events, in the store that their other apps use. All calls are slow, and throw an Error when the
// store is missing or refuses. Main thread.
#pragma once

#include "base/Task.h"

#include <QDateTime>

#include <vector>

namespace orvane {

struct ReminderRecord {
    QString id;
    // Null when there is no title.
    QString title;
    std::optional<QDateTime> due;
    bool isCompleted = false;
    QString listName;
    std::optional<QString> notes;
    bool operator==(const ReminderRecord&) const = default;
};

struct EventRecord {
    // Each occurrence of a series has its own id.
    QString id;
    // Null when there is no title.
    QString title;
    QDateTime start;
    // For an all-day event: the last second of its last day.
    QDateTime end;
    bool isAllDay = false;
    QString calendarName;
    std::optional<QString> location;
    std::optional<QString> notes;
    bool hasAttendees = false;
    bool operator==(const EventRecord&) const = default;
};

class CalendarStore {
public:
    virtual ~CalendarStore() = default;

    // Of all lists, in the store's order.
    virtual Task<std::vector<ReminderRecord>> reminders() = 0;
    // Adds a reminder, with an alarm at its due time, to the default list, and returns its id; nothing when there is no
    // default list. Ignores `listName`.
    virtual Task<std::optional<QString>> add(ReminderRecord reminder) = 0;
    virtual Task<> setCompleted(QString id, bool completed) = 0;
    virtual Task<> removeReminders(std::vector<QString> ids) = 0;

    // The events of all calendars that overlap the span.
    virtual Task<std::vector<EventRecord>> events(QDateTime from, QDateTime to) = 0;
    virtual Task<std::optional<EventRecord>> event(QString id) = 0;
    virtual Task<std::optional<QString>> add(EventRecord event) = 0;
    // Changes title, times, place and notes of this event alone, never of its series. Sends no notice to attendees.
    virtual Task<> save(EventRecord event) = 0;
    virtual Task<> removeEvent(QString id) = 0;
};

} // namespace orvane

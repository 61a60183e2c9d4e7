// The person's reminders and events, kept where their other apps see them. All of it is slow, and throws an Error where the
// store is missing or refuses. Main thread.
#pragma once

#include "base/Task.h"

#include <QDateTime>

#include <vector>

namespace orvane {

struct ReminderRecord {
    QString id;
    // Null when there is none.
    QString title;
    std::optional<QDateTime> due;
    bool isCompleted = false;
    QString listName;
    std::optional<QString> notes;
    bool operator==(const ReminderRecord&) const = default;
};

struct EventRecord {
    // Each occurrence of a series has its own.
    QString id;
    // Null when there is none.
    QString title;
    QDateTime start;
    // Of an all-day event: the last second of its last day.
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
    // Adds one with an alarm at its time to the list for new reminders, and gives its id; nothing when there is no such
    // list. The list's name is not looked at.
    virtual Task<std::optional<QString>> add(ReminderRecord reminder) = 0;
    virtual Task<> setCompleted(QString id, bool completed) = 0;
    virtual Task<> removeReminders(std::vector<QString> ids) = 0;

    // Of all calendars: whatever touches the span.
    virtual Task<std::vector<EventRecord>> events(QDateTime from, QDateTime to) = 0;
    virtual Task<std::optional<EventRecord>> event(QString id) = 0;
    virtual Task<std::optional<QString>> add(EventRecord event) = 0;
    // Changes title, times, place and notes of this event alone, never of the series that it belongs to. Tells nobody.
    virtual Task<> save(EventRecord event) = 0;
    virtual Task<> removeEvent(QString id) = 0;
};

} // namespace orvane

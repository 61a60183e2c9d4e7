// Finds and changes the person's reminders and events for the tools, but no event whose guests would hear of it. Throws
// an Error with a sentence for the model. Main thread.
#pragma once

#include "base/Clock.h"
#include "platform/CalendarStore.h"
#include "platform/Permissions.h"
#include "platform/Platform.h"

namespace orvane {

class CalendarWriter {
public:
    enum class ReminderStatusFilter { incomplete, completed, all };

    struct ReminderQuery {
        ReminderStatusFilter status = ReminderStatusFilter::incomplete;
        // With either of them, reminders without a time are left out.
        std::optional<QDateTime> from, to;
        // Looked for in titles, notes and the lists' names.
        QString words;
        // From 1 to 100.
        qint64 limit = 25;
    };
    // By id or its beginning; without an id, by title or a part of it.
    struct Wanted {
        QString id;
        QString title;
        // Events are looked for around this day, else around now.
        std::optional<QDateTime> around = {};
    };
    struct EventChange {
        // A blank title leaves the old one; a blank place or note removes it.
        std::optional<QString> newTitle;
        std::optional<QDateTime> start, end;
        std::optional<QString> location, notes;
    };

    CalendarWriter(Platform computer, Clock& clock)
        : m_store(computer.calendar), m_permissions(computer.permissions), m_clock(clock) {}

    Task<> addReminder(QString title, QDateTime due, std::optional<QString> notes = {});
    // Dated ones first.
    Task<std::vector<ReminderRecord>> listReminders(ReminderQuery query);
    Task<std::vector<ReminderRecord>> findReminders(Wanted wanted, bool includeCompleted);
    Task<ReminderRecord> setReminderCompleted(QString id, bool completed);
    Task<ReminderRecord> deleteReminder(QString id);

    static QString backupTitle(const QString& alarmLabel);
    bool mayUseReminders() const;

    Task<> addEvent(QString title, QDateTime start, QDateTime end, std::optional<QString> location = {});
    Task<std::vector<EventRecord>> listEvents(QDateTime from, QDateTime to, QString words, qint64 limit);
    // A search by title covers the week before that day and the 90 days after it.
    Task<std::vector<EventRecord>> findEvents(Wanted wanted);
    // Both refuse an event to which others were invited: they would get mail about it.
    Task<EventRecord> updateEvent(QString id, EventChange change);
    Task<EventRecord> deleteEvent(QString id);
    static QString refusalForGuests(const EventRecord& event);

private:
    Task<> ask(SystemPermission permission, QString refusal);
    Task<> askForReminders();
    Task<> askForCalendars();
    Task<std::vector<ReminderRecord>> allReminders();
    Task<std::vector<EventRecord>> eventsAround(QDateTime day, int daysBack);
    Task<ReminderRecord> reminder(QString id);
    Task<EventRecord> ownEvent(QString id);

    CalendarStore& m_store;
    Permissions& m_permissions;
    Clock& m_clock;
};

} // namespace orvane

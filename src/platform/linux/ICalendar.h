// Events and reminders in the text format in which calendars store and exchange them. Any thread, one at a time.
//
//     ICalendar calendar(texts, QTimeZone::systemTimeZone());
//     for (const auto& event : calendar.events(monday, friday)) …
#pragma once

#include "platform/CalendarStore.h"

#include <QStringList>
#include <QTimeZone>

#include <memory>

struct icalcomponent_impl;

namespace orvane {

class ICalendar {
public:
    // Takes events or reminders, one per text, and the time zones that they name. Times without a zone are in `local`.
    ICalendar(const QStringList& components, QTimeZone local);
    ~ICalendar();

    // Each occurrence of a series is an event of its own.
    std::vector<EventRecord> events(const QDateTime& from, const QDateTime& to) const;
    std::optional<EventRecord> event(const QString& id) const;
    std::vector<ReminderRecord> reminders() const;

    // The text to store, so that the event becomes like this. A changed occurrence leaves its series.
    QString changed(const EventRecord& event) const;
    // A repeating reminder moves on to its next time instead.
    QString withCompleted(const QString& id, bool completed, const QDateTime& now) const;

    static QString text(const EventRecord& event, const QTimeZone& local);
    // Includes an alarm at the due time.
    static QString text(const ReminderRecord& reminder, const QTimeZone& local);

    // An id names the series, and the occurrence where there are several.
    struct Identity {
        QString series;
        QString occurrence;
    };
    static Identity identity(const QString& id);

private:
    struct Free {
        void operator()(icalcomponent_impl* component) const;
    };
    using Component = std::unique_ptr<icalcomponent_impl, Free>;
    class Times;
    struct Occurrence;

    // In seconds since 1970.
    struct Span {
        qint64 from, to;
    };
    // Visits all events; of series, only the occurrences that may touch the span.
    template <class Visit>
    void eachOccurrence(const Span& span, Visit visit) const;
    template <class Visit>
    void visit(const QString& id, Visit visit) const;
    // Moves a reminder that repeats to its next time; false when this was the last.
    bool moveOn(icalcomponent_impl* reminder) const;

    Component m_calendar;
    std::unique_ptr<Times> m_times;
};

} // namespace orvane

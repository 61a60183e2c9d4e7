// Events and reminders in the text form in which calendars keep and exchange them. Any thread, one at a time.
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
    // Its events or reminders, a text each, and the time zones that they name. What names no zone is in `local`.
    ICalendar(const QStringList& components, QTimeZone local);
    ~ICalendar();

    // Series are spread out, so that each occurrence stands for itself.
    std::vector<EventRecord> events(const QDateTime& from, const QDateTime& to) const;
    std::optional<EventRecord> event(const QString& id) const;
    std::vector<ReminderRecord> reminders() const;

    // What to store in its place, so that it becomes like this. One occurrence of a series leaves it.
    QString changed(const EventRecord& event) const;
    // Of a reminder that repeats, one is done, and it goes on with the next.
    QString withCompleted(const QString& id, bool completed, const QDateTime& now) const;

    static QString text(const EventRecord& event, const QTimeZone& local);
    // With an alarm at its time.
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
    // Of series, those that may touch the span.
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

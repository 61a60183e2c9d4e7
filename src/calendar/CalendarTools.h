// The tools with which the model keeps the person's reminders and events.
#pragma once

#include "calendar/CalendarWriter.h"
#include "calendar/SpokenTime.h"
#include "foundation/L10n.h"
#include "foundation/LanguageMode.h"
#include "foundation/LocalTime.h"
#include "tools/Tool.h"

namespace orvane::CalendarTools {

struct Services {
    CalendarWriter& writer;
    Clock& clock;
    // The language of approvals.
    const LanguageMode& language;
};

std::vector<Tool> all(Services services);

// Prepares every tool that sets a time: reads "when" or else "start", compares it with the person's words, and writes it
// out for the approval beside the text of the argument `title`.
Task<Tool::Preparation> prepare(JsonObject arguments, QString title, RequestScope scope, const Clock& clock,
                                AppLanguage language);
// The time that a call gives. A past time is a problem; a time that contradicts the person's words is one only once.
LocalTime::When chosenTime(const QString& text, const QDateTime& now, const RequestScope& scope,
                           const SpokenTime::Purpose& purpose);

std::vector<Tool> reminderTools(Services services);
std::vector<Tool> eventTools(Services services);

// The fields that reminders and events share.
struct Entry {
    QString id, title;
    std::optional<QDateTime> time;

    Entry(const ReminderRecord& reminder) : id(reminder.id), title(reminder.title), time(reminder.due) {}
    Entry(const EventRecord& event) : id(event.id), title(event.title), time(event.start) {}
};

// For the model: "08:00, Friday 23 October 2026"; `"Call Lan" [id: 7F-1]`; a note, shortened; and the first five entries with
// their times, because two may have the same title.
QString spoken(const QDateTime& moment, const Services& services);
QString spokenTime(const Entry& entry, const Services& services);
QString named(const Entry& entry);
QString noteLine(const std::optional<QString>& notes);
QString listed(const std::vector<Entry>& entries, const Services& services);
QString listed(const auto& records, const Services& services) {
    return listed(std::vector<Entry>(records.begin(), records.end()), services);
}
// For the person: "Complete: Call Lan (08:00, Friday 23 October 2026)".
QString summary(L10n::Key action, const Entry& entry, const Services& services);

// The time span of a list, from the arguments "from" and "to". Throws an Error if one is no date.
struct Span {
    std::optional<QDateTime> from, to;
};
Span span(const JsonObject& arguments, const Clock& clock);

} // namespace orvane::CalendarTools

// The tools with which the model keeps the person's reminders and events.
#pragma once

#include "calendar/CalendarWriter.h"
#include "calendar/SpokenTime.h"
#include "foundation/LanguageMode.h"
#include "foundation/LocalTime.h"
#include "tools/Tool.h"

namespace orvane::CalendarTools {

struct Services {
    CalendarWriter& writer;
    Clock& clock;
    // In which the person reads their approvals.
    const LanguageMode& language;
};

std::vector<Tool> all(Services services);

// Reads "when", else "start", holds it against what the person said, and writes it out for them beside the text of the
// argument `title`. For every tool that sets a time.
Task<Tool::Preparation> prepare(JsonObject arguments, QString title, RequestScope scope, const Clock& clock,
                                AppLanguage language);
// The time that a call gives. One that has passed is a problem, and one that the person's words contradict is one once.
LocalTime::When chosenTime(const QString& text, const QDateTime& now, const RequestScope& scope,
                           const SpokenTime::Purpose& purpose);

// Of one family: see `all`.
std::vector<Tool> reminderTools(Services services);
std::vector<Tool> eventTools(Services services);

// What both write: "08:00, Friday 23 October 2026" for the model, and a note cut short.
QString spoken(const QDateTime& moment, const Services& services);
QString noteLine(const std::optional<QString>& notes);

// The two ends of a list, from the arguments "from" and "to".
struct Span {
    std::optional<QDateTime> from, to;
    // What is wrong with them.
    std::optional<QString> problem;
};
Span span(const JsonObject& arguments, const Clock& clock);

} // namespace orvane::CalendarTools

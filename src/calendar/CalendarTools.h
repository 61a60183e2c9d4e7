// The tools with which the model keeps the person's reminders and events.
#pragma once

#include "calendar/CalendarWriter.h"
#include "calendar/SpokenTime.h"
#include "foundation/LanguageMode.h"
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
// `earlier`: the time until now of what is moved.
Task<Tool::Preparation> prepare(JsonObject arguments, QString title, RequestScope scope, const Clock& clock,
                                AppLanguage language, std::optional<QDateTime> earlier = {});

// Of one family: see `all`.
std::vector<Tool> reminderTools(Services services);
std::vector<Tool> eventTools(Services services);

// "Move it to ten", "no, at ten": what is there changes, and nothing is to be added. A small model adds it all the same.
bool changesWhatIsThere(const QString& words);
// The call of this tool that they correct so, if it was made in this conversation.
const ToolRun* corrected(const QString& tool, const RequestScope& scope);

// What both write: "08:00, Friday 23 October 2026" for the model, and a note cut short.
QString spoken(const QDateTime& moment, const Services& services);
QString noteLine(const std::optional<QString>& notes);

// The two ends of a list, from the arguments "from" and "to".
struct Span {
    std::optional<QDateTime> from, to;
    // What is wrong with them.
    std::optional<QString> problem;
};
// Why a time cannot be taken: what the person said tells more than that it has passed.
QString problemWith(const QString& time, const QString& problem, const QString& words, const QDateTime& now,
                    const SpokenTime::Purpose& purpose);

Span span(const JsonObject& arguments, const Clock& clock);
// Told once, where the person speaks of another day than those that are listed.
std::optional<QString> problemWith(const Span& span, const QDateTime& now, const RequestScope& scope);

} // namespace orvane::CalendarTools

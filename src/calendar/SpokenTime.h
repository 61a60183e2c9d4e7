// Holds the moment that a model worked out against the person's own words: "8h sáng mai", "in 20 minutes", "friday at 3".
// Small models get times wrong, and the person may not look twice at what they approve. Only one plain time and day says
// anything: of two, or of one that is a limit or a reason, only the model can tell what was meant.
#pragma once

#include "request/RequestScope.h"

#include <QDateTime>

#include <optional>

namespace orvane::SpokenTime {

struct Purpose {
    enum class Kind { alarm, reminder, event };
    // Alarms and reminders may come a little before the time that was said.
    Kind kind = Kind::reminder;
    // Of something that is moved, when it was to be: words that only name it say nothing of the new time.
    std::optional<QDateTime> earlier = {};
};

// Tells the model which time it should have been. Nothing where the words agree, or name no plain time.
std::optional<QString> mismatch(const QDateTime& chosen, const QString& words, const QDateTime& said,
                                const Purpose& purpose = {});
// The same for the words of a request, and only once: a model that calls again is believed.
std::optional<QString> doubt(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow,
                             const Purpose& purpose);
// The moment still to come that the request plainly names, if any: of several the nearest to the one that was chosen.
std::optional<QDateTime> named(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow,
                               const Purpose& purpose);

// The very second at which something is to happen: a model writes only minutes, but "in 3 minutes" is three whole ones
// from the moment when the person said it. Where the words name no such time, what was chosen.
QDateTime exact(const QDateTime& chosen, const QString& words, const QDateTime& said);
// The same with the words of the request and the moment when it was made.
QDateTime exact(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow);

} // namespace orvane::SpokenTime

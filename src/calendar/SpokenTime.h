// Compares the time that a model chose with the person's own words: "8h sáng mai", "in 20 minutes", "friday at 3". Small
// models get times wrong, and the person may overlook that in an approval. Only a single plain time and day counts: with
// several times, a limit or a reason, only the model can tell what was meant.
#pragma once

#include "request/RequestScope.h"

#include <QDateTime>

#include <optional>

namespace orvane::SpokenTime {

struct Purpose {
    enum class Kind { alarm, reminder, event };
    // Alarms and reminders may come a little before the time that was said.
    Kind kind = Kind::reminder;
    // The old time of something that is moved. Words that only name the old time say nothing about the new one.
    std::optional<QDateTime> earlier = {};
};

// Tells the model which time was said. Nothing if the words agree, or name no plain time.
std::optional<QString> mismatch(const QDateTime& chosen, const QString& words, const QDateTime& said,
                                const Purpose& purpose = {});
// The same for the words of a request, but only once: a model that repeats its call is believed.
std::optional<QString> doubt(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow,
                             const Purpose& purpose);
// The future time that the request plainly names, if any; of several, the nearest to the chosen one.
std::optional<QDateTime> named(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow,
                               const Purpose& purpose);

// The exact second. A model writes only minutes, but "in 3 minutes" counts from the second when the person said it.
// Returns the chosen time if the words name no such length.
QDateTime exact(const QDateTime& chosen, const QString& words, const QDateTime& said);
// The same with the words of the request and the moment when it was made.
QDateTime exact(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow);

} // namespace orvane::SpokenTime

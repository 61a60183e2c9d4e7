// Holds the moment that a model worked out against the person's own words: "8h sáng mai", "in 20 minutes", "friday at 3".
// Small models get dates wrong, and the person may not look twice at what they approve. But words can mean many things:
// what any reading of them gives is right.
#pragma once

#include <QDateTime>

#include <optional>

namespace orvane::SpokenTime {

// Tells the model which time it should have been. Nothing when the words agree, or name no time that is certain. Of
// something that is moved, `earlier` is when it was to be: a time that only names it says nothing of the new one.
std::optional<QString> mismatch(const QDateTime& chosen, const QString& words, const QDateTime& localNow,
                                const std::optional<QDateTime>& earlier = {});

} // namespace orvane::SpokenTime

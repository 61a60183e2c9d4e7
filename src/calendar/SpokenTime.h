// Holds the moment that a model worked out against the person's own words: "8h sáng mai", "in 20 minutes", "friday at 3".
// Small models get dates wrong, and the person may not look twice at what they approve.
#pragma once

#include <QDateTime>

#include <optional>

namespace orvane::SpokenTime {

// Tells the model which time it should have been. Nothing when the words agree, or name no time that is certain.
std::optional<QString> mismatch(const QDateTime& chosen, const QString& words, const QDateTime& localNow);

} // namespace orvane::SpokenTime

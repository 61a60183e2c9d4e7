// Whether the speaker was talking to Orvane, and not about it: "Orvane, open the door" and "hey Orvane" count, "I like
// Orvane" does not.
#pragma once

#include <QString>

#include <optional>

namespace orvane::WakeWord {

struct Match {
    // The request that came with the name. Empty when the name stood alone.
    QString request;
    bool operator==(const Match&) const = default;
};
std::optional<Match> match(const QString& text);

// Whether a word sounds like the name, so that a better model should listen.
bool hasCandidate(const QString& text);

// The number of letters that must change. 99 when the lengths differ too much.
int editDistance(const QString& a, const QString& b);

} // namespace orvane::WakeWord

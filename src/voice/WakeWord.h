// Whether somebody who said this was talking to Orvane. Names that are talked about do not count: "Orvane, open the door"
// and "hey Orvane" do, "I like Orvane" does not.
#pragma once

#include <QString>

#include <optional>

namespace orvane::WakeWord {

struct Match {
    // What was asked along with the name; empty when it stood alone.
    QString request;
    bool operator==(const Match&) const = default;
};
std::optional<Match> match(const QString& text);

// Whether anything in it sounds like the name: worth a better look.
bool hasCandidate(const QString& text);

// How many letters must change; 99 when the lengths alone are too far apart.
int editDistance(const QString& a, const QString& b);

} // namespace orvane::WakeWord

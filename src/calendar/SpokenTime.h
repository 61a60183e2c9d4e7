// Holds the moment that a model worked out against the person's own words: "8h sáng mai", "in 20 minutes", "friday at 3".
// Small models get dates wrong, and the person may not look twice at what they approve. But words can mean many things:
// what any reading of them gives is right.
#pragma once

#include <QDateTime>

#include <optional>

namespace orvane::SpokenTime {

struct Purpose {
    enum class Kind {
        // A length alone says when it rings.
        alarm,
        // May come before the thing that it is about.
        reminder,
        event
    };
    Kind kind = Kind::reminder;
    // What it is for, as the model calls it: several things may be asked for at once.
    QString title = {};
    // Of something that is moved, when it was to be: a time that only names it says nothing of the new one.
    std::optional<QDateTime> earlier = {};
};

// Tells the model which time it should have been. Nothing when the words agree, or name no time that is certain.
std::optional<QString> mismatch(const QDateTime& chosen, const QString& words, const QDateTime& localNow,
                                const Purpose& purpose = {});

// The very second at which an alarm is to ring: a model writes only minutes, but "in 3 minutes" is three whole ones from the
// moment when the person said it. Where the words name no such time, what was chosen.
QDateTime exact(const QDateTime& chosen, const QString& words, const QDateTime& said, const Purpose& purpose);

} // namespace orvane::SpokenTime

// Holds the moment that a model worked out against the person's own words: "8h sáng mai", "in 20 minutes", "friday at 3".
// Small models get dates wrong, and the person may not look twice at what they approve. But words can mean many things:
// what any reading of them gives is right.
#pragma once

#include "request/RequestScope.h"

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

// The very second at which something is to happen: a model writes only minutes, but "in 3 minutes" is three whole ones from the
// moment when the person said it. Where the words name no such time, what was chosen.
QDateTime exact(const QDateTime& chosen, const QString& words, const QDateTime& said, const Purpose& purpose);
// The same with the words of the request and the moment when it was made.
QDateTime exact(const QDateTime& chosen, const RequestScope& scope, const QDateTime& localNow,
                const Purpose& purpose);

// When something is to be done that is asked for now: "open the news at five". Nothing where it is to be done at once, or no
// hour is named.
std::optional<QDateTime> later(const QString& words, const QDateTime& localNow);

// Until when it is to last: "mute the sound for an hour".
std::optional<QDateTime> until(const QString& words, const QDateTime& localNow);

// The day that the words name, where none of those from one moment to the other is it: "am I free on friday?"
std::optional<QDate> dayLeftOut(const QDateTime& from, const QDateTime& to, const QString& words,
                                const QDateTime& localNow);

} // namespace orvane::SpokenTime

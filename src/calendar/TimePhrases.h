// What a request says about times: each stretch of words that names one, with all that it may mean.
#pragma once

#include "calendar/NamedDays.h"

namespace orvane {

struct TimePhrase {
    struct Clock {
        // Hour and minute, as they were said: "7" may be the evening.
        std::vector<std::pair<int, int>> times;
        // What stands beside the clock itself; else that of the phrase counts.
        DayParts parts;
        // "At 7" may be a place in a list, and "for 4" a number of people.
        bool isSure = true;
        // "8 giờ hơn" is soon after eight.
        bool isSoonAfter = false;
    };

    size_t begin = 0, end = 0;
    QString text;
    std::vector<Clock> clocks;
    Days days;
    DayParts parts;
    // "The report for friday": of something that the request is about, which may come later than what is asked for.
    bool isAbout = false;
};

struct TimeLength {
    enum class Use {
        wait,   // "in 20 minutes"
        within, // "every two hours"
        before, // "20 minutes before"
        after,
        either, // "by an hour"
        plain,  // "a meeting of 20 minutes"
    };
    Use use = Use::plain;
    // In seconds: "ten to fifteen minutes".
    int least = 0, most = 0;
    size_t at = 0;
};

struct TimePhrases {
    std::vector<TimePhrase> phrases;
    std::vector<TimeLength> lengths;

    // Of something that is moved, `earlier` is its time until now: "from 6 to 8" are then two times, and no span.
    static TimePhrases read(const QString& words, const QDateTime& localNow,
                            const std::optional<QDateTime>& earlier);
};

} // namespace orvane

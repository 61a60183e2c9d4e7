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
        // "8 giờ hơn" is soon after eight.
        bool isSoonAfter = false;
        // "From 3 to 4": it begins at 3.
        bool isEnd = false;
    };

    qsizetype begin = 0, end = 0;
    std::vector<Clock> clocks;
    Days days;
    DayParts parts;
    // "The report for friday", "my 4pm meeting": when the thing is that it is about, which may come later than what is
    // asked for.
    bool isAbout = false;
    // Of a day that something else is asked for: "the party is on sunday at 6, remind me on saturday".
    bool isAsked = false;
    // "By 5pm", "after 8".
    bool isLatest = false, isEarliest = false;
};

struct TimeLength {
    enum class Use {
        wait,    // "in 20 minutes"
        within,  // "every two hours"
        counted, // "20 minutes before the 4pm call"
        shift,   // "push the 4pm call by an hour"
        plain,   // "a meeting of 20 minutes"
    };
    Use use = Use::plain;
    // In seconds: "ten to fifteen minutes".
    qint64 least = 0, most = 0;
    // -1 is earlier; 0 may be both.
    int direction = 0;
    qsizetype begin = 0, end = 0;
};

struct TimePhrases {
    std::vector<TimePhrase> phrases;
    std::vector<TimeLength> lengths;

    // Of something that is moved, `earlier` is its time until now: "from 6 to 8" are then two times, and no span.
    static TimePhrases read(const SaidText& said, const QDateTime& localNow,
                            const std::optional<QDateTime>& earlier);
    // Leaves out when the thing is that a reminder is about, and what the person took back: "remind me at 8 that the game
    // starts at 8:30", "at 4, no sorry, at 5".
    // Of several things that are asked for at once, `title` names the one that counts.
    void keepWhatIsAskedFor(const SaidText& said, const QString& title);
};

} // namespace orvane

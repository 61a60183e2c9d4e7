// Counts how often the model made the same call and learnt nothing new.
#pragma once

#include "tools/ToolCall.h"

#include <map>

namespace orvane {

class RepeatedCalls {
public:
    // Counts a call that the model wants to make. Calls are the same if tool and arguments are, in any order.
    int count(const ToolCall& call, bool onlyLooks);
    // A result that differs from the call's last one shows progress: "Next month". All counts then restart, because calls
    // in between may be needed each time, as in a menu that closes after each "Zoom in".
    void noteResult(const ToolCall& call, const QString& output);
    // After a change, looking again is right.
    void noteChange();

private:
    struct Repeats {
        bool onlyLooks = false;
        int count = 0;
        QString output;
    };
    static QString signature(const ToolCall& call);

    std::map<QString, Repeats> m_repeats;
};

} // namespace orvane

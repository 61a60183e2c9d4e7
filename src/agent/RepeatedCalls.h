// How often the model made the same call and learnt nothing new from it.
#pragma once

#include "tools/ToolCall.h"

#include <map>

namespace orvane {

class RepeatedCalls {
public:
    // Counts a call that the model wants to make. The same call is the same tool with the same arguments, in whatever order.
    int count(const ToolCall& call, bool onlyLooks);
    // A call whose result differs from its last one got somewhere: "Next month". All count anew, for what lay between may have
    // been "Zoom in", in a menu that closes after each.
    void noteResult(const ToolCall& call, const QString& output);
    // After a change it is right to look again.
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

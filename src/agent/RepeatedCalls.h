// How often the model asked for the same call without getting anywhere. The count begins anew when another tool has
// changed something: to look again is then the right thing to do.
#pragma once

#include "tools/ToolCall.h"

#include <map>

namespace orvane {

class RepeatedCalls {
public:
    // The same call is the same tool with the same arguments, in whatever order.
    int count(const ToolCall& call);
    void noteChange(const QString& tool);

private:
    struct Repeats {
        QString tool;
        int count = 0;
    };
    std::map<QString, Repeats> m_repeats;
};

} // namespace orvane

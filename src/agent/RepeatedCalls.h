// How often the model asked for the same call without getting anywhere. Once something was changed, to look again is the
// right thing to do; to make the same change again is not.
#pragma once

#include "tools/ToolCall.h"

#include <map>

namespace orvane {

class RepeatedCalls {
public:
    // The same call is the same tool with the same arguments, in whatever order.
    int count(const ToolCall& call, bool onlyLooks);
    void noteChange();

private:
    struct Repeats {
        bool onlyLooks = false;
        int count = 0;
    };
    std::map<QString, Repeats> m_repeats;
};

} // namespace orvane

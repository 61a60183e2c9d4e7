// How a request reached Orvane.
#pragma once

#include <QString>

namespace orvane {

enum class RequestChannel {
    typed,
    voice,
    scheduled,
    // A question about a region of the screen that the person framed with the hand.
    selection,
};

// The name in the trace and the ledger.
inline QString rawValue(RequestChannel channel) {
    static constexpr const char* names[] = {"typed", "voice", "scheduled", "selection"};
    return names[int(channel)];
}

} // namespace orvane

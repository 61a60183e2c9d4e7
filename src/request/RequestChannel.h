// How a request reached Orvane.
#pragma once

#include <QString>

namespace orvane {

enum class RequestChannel { typed, voice, scheduled };

// As the trace and the ledger call it.
inline QString rawValue(RequestChannel channel) {
    static constexpr const char* names[] = {"typed", "voice", "scheduled"};
    return names[int(channel)];
}

} // namespace orvane

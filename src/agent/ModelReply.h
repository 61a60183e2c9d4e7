// The model's reply in one step, read while it streams.
#pragma once

#include "agent/AgentEvent.h"
#include "inference/InferenceProvider.h"

#include <set>

namespace orvane {

struct ModelReply {
    // Includes the thinking.
    QString text;
    // The token budget ended before the reply did.
    bool wasCut = false;
    // The model repeated itself and was stopped.
    bool repeatsItself = false;

    // Reads the stream to its end, and reports the answer while it grows. An answer may take as long as it needs, and so
    // may a text that one of the `longCalls` writes.
    static Task<ModelReply> read(EventStream<InferenceEvent> stream, std::set<QString> longCalls,
                                 Clock& clock, EventSink<AgentEvent::Event> events, RequestScope scope);
};

} // namespace orvane

// What the model says in one step, read while it comes.
#pragma once

#include "agent/AgentEvent.h"
#include "inference/InferenceProvider.h"

#include <set>

namespace orvane {

struct ModelReply {
    // With its thinking.
    QString text;
    // Its budget ended before the model had said all.
    bool wasCut = false;
    // It repeated itself and was stopped.
    bool repeatsItself = false;

    // Reads it to its end, and reports the answer in it as far as it has come. An answer that is being written takes the
    // time that it needs, and so does a text that one of the `longCalls` writes somewhere.
    static Task<ModelReply> read(EventStream<InferenceEvent> stream, std::set<QString> longCalls,
                                 Clock& clock, EventSink<AgentEvent::Event> events, RequestScope scope);
};

} // namespace orvane

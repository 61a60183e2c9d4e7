// One question to the model outside the agent loop: what a request is about, what a conversation leaves behind.
//
//     auto reply = co_await ModelReading::reply(provider, clock, {.messages = question, .maxTokens = 300}, 20s,
//                                               scope);
//     if (auto object = ModelReading::json(reply)) …
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane::ModelReading {

// The whole reply; empty when the time ran out, the request was stopped or the model failed.
Task<QString> reply(InferenceProvider& provider, Clock& clock, GenerateRequest request, Duration limit,
                    RequestScope scope);

// The JSON object that a reply holds, with or without words around it.
std::optional<JsonObject> json(const QString& reply);

} // namespace orvane::ModelReading

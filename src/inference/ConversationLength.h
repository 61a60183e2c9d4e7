// Makes a conversation fit into a model's memory and notes in it what was left out: old views of the screen become one
// line, tool outputs of early steps lose their middle, earlier turns go. The system's instructions stay whole, and so
// does the request as long as anything else can be shortened.
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane::ConversationLength {

// Reduces all views of the screen but the newest to a line: they are out of date.
void dropOldViews(std::vector<Message>& messages);

// Changes nothing while everything fits; otherwise also makes some room for further steps. `request` is the index of
// the current request and moves up when earlier turns go. Returns false when the conversation still does not fit.
bool fit(std::vector<Message>& messages, size_t& request, int mostTokens, const TextMeasure& measure);

} // namespace orvane::ConversationLength

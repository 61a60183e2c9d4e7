// Makes a conversation fit into what a model can hold, and says in it what was left out: old views of the screen become a
// line, tool outputs of early steps lose their middle, earlier turns go. The system's instructions stay whole, and the
// request as long as there is anything else to shorten.
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane::ConversationLength {

// Only the newest view of the screen is true.
void dropOldViews(std::vector<Message>& messages);

// Nothing is touched while all fits; what is cut leaves some room for further steps. `request` is the message with what the person wants now; those between the
// instructions and it are earlier turns, and with each that goes it moves up. False when all this is not enough.
bool fit(std::vector<Message>& messages, size_t& request, int mostTokens, const TextMeasure& measure);

} // namespace orvane::ConversationLength

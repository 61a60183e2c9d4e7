// Keeps the conversation short enough for a small model: old views of the screen become a line, and long tool outputs of
// early steps lose their middle.
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane::ConversationLength {

// Until the conversation fits the number of characters, the system's instructions apart: oldest outputs first, and no more
// of them than must go. Never touches what people or the model said, nor the last two messages.
void compact(std::vector<Message>& messages, qsizetype maxCharacters);

} // namespace orvane::ConversationLength

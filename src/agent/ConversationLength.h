// Keeps the conversation short enough for a small model: old views of the screen become a line, and long tool outputs of
// early steps lose their middle.
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane::ConversationLength {

// Until it fits the number of characters, oldest outputs first. Never touches what people or the model said, nor the
// last two messages.
void compact(std::vector<Message>& messages, qsizetype maxCharacters);

} // namespace orvane::ConversationLength

// Keeps the conversation short enough for a small model: old views of the screen become a line, and long tool outputs of
// early steps lose their middle.
#pragma once

#include "inference/InferenceProvider.h"

namespace orvane::ConversationLength {

// What a view of the screen begins with, wherever it stands in a tool's output.
constexpr auto screenMarker = "SCREEN (data from";

// Before a new view of the screen joins the conversation.
void collapseOldScreens(std::vector<Message>& messages);
// Until it fits the number of characters, oldest outputs first. Never touches what people or the model said, nor the
// last two messages.
void compactHistory(std::vector<Message>& messages, qsizetype maxCharacters);

} // namespace orvane::ConversationLength

// The tool that opens a message, a call or an e-mail to one person in the app for it. It never sends and never calls.
#pragma once

#include "platform/Platform.h"
#include "screen/FocusMemory.h"
#include "tools/Tool.h"

namespace orvane::ConversationTools {

enum class Way { message, imessage, facetime, facetimeAudio, phone, email };

Tool startConversation(Platform computer, Clock& clock, const FocusMemory& focus);

// What opens the conversation; nothing when the recipient does not fit the way.
std::optional<QUrl> url(Way way, const QString& to, const QString& text = {}, const QString& subject = {});
// Whether one of the texts holds this very address or number. A number may be written with or without its country's.
bool named(const QString& to, const std::vector<QString>& texts);

} // namespace orvane::ConversationTools

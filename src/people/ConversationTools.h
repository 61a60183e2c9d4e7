// The tool that opens a message, a call or an e-mail to one person in the right app. It never sends or calls.
#pragma once

#include "platform/Platform.h"
#include "screen/FocusMemory.h"
#include "tools/Tool.h"

namespace orvane::ConversationTools {

enum class Way { message, imessage, facetime, facetimeAudio, phone, email };

Tool startConversation(Platform computer, Clock& clock, const FocusMemory& focus);

// The address that opens the conversation. Absent when the recipient does not fit the way.
std::optional<QUrl> url(Way way, const QString& to, const QString& text = {}, const QString& subject = {});
// Whether one of the texts contains exactly this address or number. A number's country prefix is optional.
bool named(const QString& to, const std::vector<QString>& texts);

} // namespace orvane::ConversationTools

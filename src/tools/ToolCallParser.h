// Reads a model's reply back into a tool call, as leniently as is safe: models wrap the object in prose or code fences,
// leave line breaks and quotation marks unescaped, or stop in the middle of an answer.
//
//     {"tool": "open_app", "arguments": {"name": "Mail"}}
//
// Replies are outside input: everything here takes time in proportion to their length.
#pragma once

#include "tools/ToolCall.h"

namespace orvane::ToolCallParser {

enum class ParseError {
    none,
    // The reply holds nothing like a call.
    noJsonObject,
    // An object that names no tool.
    missingToolName,
};
std::optional<ToolCall> parse(const QString& reply, ParseError* error = nullptr);

// The answer of a "final_answer" call that was cut off, if enough of it is there.
std::optional<ToolCall> cutOffAnswer(const QString& reply);
// The answer so far, while the reply streams.
std::optional<QString> partialAnswer(const QString& reply);
// Whether the reply begins a "final_answer" call.
bool isAnswerCall(const QString& reply);
// The tool that a streaming reply calls, as soon as its name is complete.
std::optional<QString> toolBegun(const QString& reply);

// Decodes JSON from a model, which may hold raw line breaks in its texts.
std::optional<JsonValue> decode(const QString& json);

} // namespace orvane::ToolCallParser

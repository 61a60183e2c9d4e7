// Reads a model's reply back into a tool call, as leniently as it safely can: models wrap the object in prose
// or code fences, leave line breaks and quotation marks unescaped, or stop in the middle of an answer.
//
//     {"tool": "open_app", "arguments": {"name": "Mail"}}
//
// Replies are outside input: everything here takes time in proportion to their length.
#pragma once

#include "tools/ToolCall.h"

namespace orvane::ToolCallParser {

enum class ParseError {
    none,
    // Nothing that could be a call.
    noJsonObject,
    // An object that names no tool.
    missingToolName,
};
std::optional<ToolCall> parse(const QString& reply, ParseError* error = nullptr);

// The answer of a "final_answer" call that was cut off in its text, when enough of it is there.
std::optional<ToolCall> cutOffAnswer(const QString& reply);
// The answer as far as it has come, while the reply still streams.
std::optional<QString> partialAnswer(const QString& reply);
// Whether the reply begins a "final_answer" call.
bool isAnswerCall(const QString& reply);
// The tool that a reply calls which still streams, as soon as its name is there.
std::optional<QString> toolBegun(const QString& reply);

// The JSON value that a model wrote, raw line breaks in its texts included.
std::optional<JsonValue> decode(const QString& json);

} // namespace orvane::ToolCallParser

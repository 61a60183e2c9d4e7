// The JSON schema that forces a model's step into one call: the name of an allowed tool, with that tool's arguments.
#pragma once

#include "tools/Tool.h"

namespace orvane::ToolCallGrammar {

// The model gives its answer with this call, which ends the request. No registry holds it.
const Tool& finalAnswer();

// Absent when no call is allowed. The same tools always give the same text, so that later steps recognise it.
std::optional<QString> schema(const std::vector<ToolPointer>& tools, bool includeFinalAnswer);

} // namespace orvane::ToolCallGrammar

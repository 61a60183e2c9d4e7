// The JSON schema that forces a step of the model into one call: a name that it may use now, with the
// arguments of that tool.
#pragma once

#include "tools/Tool.h"

namespace orvane::ToolCallGrammar {

// With this call the model gives its answer and ends the request. No registry holds it.
const Tool& finalAnswer();

// Nothing when there is no call to allow. The same tools always give the same text, which later steps are
// recognised by.
std::optional<QString> schema(const std::vector<ToolPointer>& tools, bool includeFinalAnswer);

} // namespace orvane::ToolCallGrammar

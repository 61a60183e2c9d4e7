// Finds answers that claim work which no tool did in the request.
#pragma once

#include "tools/Tool.h"

namespace orvane::WorkflowCompletionValidator {

// What to tell the model about its answer; nothing when the history backs it.
std::optional<QString> unverifiedSideEffectWarning(const QString& answer,
                                                   const std::vector<ToolRun>& history);

bool didSucceed(const QString& tool, const std::vector<ToolRun>& history);
// " Completed: open Mail, write the letter."
QString completedStepsSummary(const std::vector<QString>& steps);

} // namespace orvane::WorkflowCompletionValidator

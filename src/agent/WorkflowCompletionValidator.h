// What the model is told when its answer claims what no tool did.
#pragma once

#include "agent/HonestyFilter.h"

namespace orvane::WorkflowCompletionValidator {

// Where the history says more than that nothing showed it: the tool for it failed, or none was called at all.
std::optional<QString> unverifiedSideEffectWarning(const std::vector<HonestyFilter::ActionClaim>& claims,
                                                   const std::vector<ToolRun>& history);

bool didSucceed(const QString& tool, const std::vector<ToolRun>& history);
// " Completed: open Mail, write the letter."
QString completedStepsSummary(const std::vector<QString>& steps);

} // namespace orvane::WorkflowCompletionValidator

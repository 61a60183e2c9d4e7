#include "agent/WorkflowCompletionValidator.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane::WorkflowCompletionValidator {

using Claims = std::vector<HonestyFilter::ActionClaim>;

std::optional<QString> unverifiedSideEffectWarning(const Claims& claims,
                                                   const std::vector<ToolRun>& history) {
    auto isClaimed = [&](const std::set<Deed>& deeds) {
        return std::ranges::any_of(claims, [&](const auto& claim) {
            return std::ranges::any_of(deeds, [&](Deed deed) { return claim.doneBy.contains(deed); });
        });
    };
    if (history.empty() && isClaimed({Deed::looking})) {
        return "No tool has been called in this turn yet — do not claim you checked tools/screen or "
               "opened anything. Call the appropriate tool now (list_alarms, list_reminders, "
               "list_events, open_app, or look_at_screen) and report its real result.";
    }
    for (const auto& run : history) {
        if (!didSucceed(run.call.name, history) && isClaimed(run.nature().proves)) {
            return run.call.name
                   + " did not succeed in this request. Fix the error or inform the user accurately.";
        }
    }
    return {};
}

bool didSucceed(const QString& tool, const std::vector<ToolRun>& history) {
    return std::any_of(history.begin(), history.end(),
                       [&](const ToolRun& run) { return run.call.name == tool && run.result.succeeded(); });
}

QString completedStepsSummary(const std::vector<QString>& steps) {
    return steps.empty() ? "" : " Completed: " + Text::joined(steps, ", ") + ".";
}

} // namespace orvane::WorkflowCompletionValidator

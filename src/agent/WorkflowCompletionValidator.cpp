#include "agent/WorkflowCompletionValidator.h"

#include "agent/HonestyFilter.h"
#include "base/Text.h"

#include <algorithm>
#include <set>

namespace orvane::WorkflowCompletionValidator {

namespace {

// As Text::fold leaves them.
const std::vector<QString> checkClaims = {
    "da kiem tra cac cong cu",
    "da kiem tra man hinh",
    "da kiem tra lich",
    "da kiem tra bao thuc",
    "da kiem tra loi nhac",
    "da mo ung dung",
    "da mo phan",
    "i checked the tools",
    "i checked the screen",
    "i checked your alarms",
    "i checked your calendar",
    "i have opened ",
    "i opened ",
};

// Whether one of the three words before a claim takes it back.
bool isNegated(const QString& text, qsizetype claim) {
    // Without their apostrophes, which come in two shapes.
    static const std::set<QString> negations{"chua", "khong", "not", "havent", "didnt", "couldnt"};
    auto near = Text::fold(QStringView(text).first(claim).last(std::min<qsizetype>(claim, 100)).toString());
    auto words = Text::words(near.remove('\'').remove(u'’'));
    auto lastThree = words.end() - std::min<ptrdiff_t>(3, std::ssize(words));
    return std::any_of(lastThree, words.end(), [&](const auto& word) { return negations.contains(word); });
}

// A deed that was also done in the end, by whatever tool, may be claimed.
bool claimsItsDeed(const QString& answer, const ToolRun& failed, const std::vector<ToolRun>& history) {
    return std::ranges::any_of(failed.nature().proves, [&](Deed deed) {
        bool wasDone = std::ranges::any_of(history, [&](const ToolRun& run) {
            return run.result.succeeded() && run.nature().proves.contains(deed);
        });
        return !wasDone && HonestyFilter::claims(answer, deed);
    });
}

} // namespace

std::optional<QString> unverifiedSideEffectWarning(const QString& answer,
                                                   const std::vector<ToolRun>& history) {
    if (history.empty()) {
        auto folded = Text::fold(answer);
        for (const auto& claim : checkClaims) {
            auto at = folded.indexOf(claim);
            if (at >= 0 && !isNegated(folded, at)) {
                return "No tool has been called in this turn yet — do not claim you checked tools/screen or "
                       "opened anything. Call the appropriate tool now (list_alarms, list_reminders, "
                       "list_events, open_app, or look_at_screen) and report its real result.";
            }
        }
    }
    for (const auto& run : history) {
        if (!run.result.succeeded() && !didSucceed(run.call.name, history)
            && claimsItsDeed(answer, run, history)) {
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

/*
 * Compares the wording of an answer with the tool runs of the request, and words a correction when
 * the answer claims more than they show. Without runs, it looks for fixed phrases about checking
 * or opening things. With runs, it looks for the claims of each tool that never succeeded and
 * whose work no other run did. A negation shortly before a claim takes it back.
 */
#include "tools/WorkflowCompletionValidator.h"

#include "base/Text.h"

#include <QStringList>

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

// Without their apostrophes, which come in two shapes.
const std::set<QString> negations = {"chua", "khong", "not", "havent", "didnt", "couldnt"};
// What else can stand before "scheduled".
const std::set<QString> passiveNegations = {"cannot", "cant", "wasnt", "werent"};

// Whether one of the three words before a claim takes it back.
bool isNegated(const QString& text, qsizetype claim, const std::set<QString>& negations) {
    // The text may be lowered or folded, since the part before the claim is folded here. At most
    // 100 characters of it are read, which bounds the work for each claim. In "i did not say i
    // opened mail" the three words are "did", "not" and "say", so the claim does not count.
    auto near = Text::fold(QStringView(text).first(claim).last(std::min<qsizetype>(claim, 100)).toString());
    auto words = Text::words(near.remove('\'').remove(u'’'));
    auto lastThree = words.end() - std::min<ptrdiff_t>(3, std::ssize(words));
    return std::any_of(lastThree, words.end(), [&](const auto& word) { return negations.contains(word); });
}

// Whether the answer says, in a word of its own and not taken back, that the work was done.
bool isClaimed(const QString& claim, const QString& answer) {
    for (auto at = answer.indexOf(claim); at >= 0; at = answer.indexOf(claim, at + 1)) {
        // "rescheduled" does not claim "scheduled". Only the letter before is looked at, so a
        // claim may run on into a longer word. A rejected place does not end the search, as a
        // later one can still count.
        bool isInsideWord = at > 0 && answer[at - 1].isLetter();
        if (!isInsideWord && !isNegated(answer, at, negations) && !isNegated(answer, at, passiveNegations)) {
            return true;
        }
    }
    return false;
}

// "I set a reminder" is true when another tool did it in the end.
bool wasDoneOtherwise(const ToolRun& failed, const std::vector<ToolRun>& history) {
    auto wanted = failed.nature().proves.split(' ', Qt::SkipEmptyParts);
    return std::any_of(history.begin(), history.end(), [&](const ToolRun& run) {
        auto proven = run.nature().proves.split(' ', Qt::SkipEmptyParts);
        return run.result.succeeded && std::any_of(wanted.begin(), wanted.end(), [&](const QString& kind) {
                   return proven.contains(kind);
               });
    });
}

} // namespace

std::optional<QString> unverifiedSideEffectWarning(const QString& answer,
                                                   const std::vector<ToolRun>& history) {
    if (history.empty()) {
        auto folded = Text::fold(answer);
        for (const auto& claim : checkClaims) {
            auto at = folded.indexOf(claim);
            if (at >= 0 && !isNegated(folded, at, negations)) {
                return "No tool has been called in this turn yet — do not claim you checked tools/screen or "
                       "opened anything. Call the appropriate tool now (list_alarms, list_reminders, "
                       "list_events, open_app, or look_at_screen) and report its real result.";
            }
        }
    }
    auto lowered = Text::lower(answer);
    for (const auto& run : history) {
        const auto& claims = run.nature().claims;
        // One success anywhere in the history clears all failures of the same tool, before or
        // after it. The first run left over gives the warning.
        if (!didSucceed(run.call.name, history) && !wasDoneOtherwise(run, history)
            && std::any_of(claims.begin(), claims.end(),
                           [&](const QString& claim) { return isClaimed(claim, lowered); })) {
            return run.call.name
                   + " did not succeed in this request. Fix the error or inform the user accurately.";
        }
    }
    return {};
}

bool didSucceed(const QString& tool, const std::vector<ToolRun>& history) {
    // The arguments are not compared: opening one app also counts for a failed try with another.
    return std::any_of(history.begin(), history.end(),
                       [&](const ToolRun& run) { return run.call.name == tool && run.result.succeeded; });
}

QString completedStepsSummary(const std::vector<QString>& steps) {
    // Begins with a space so that it can follow a sentence: "a" and "b" give " Completed: a, b."
    return steps.empty() ? "" : " Completed: " + Text::joined(steps, ", ") + ".";
}

} // namespace orvane::WorkflowCompletionValidator

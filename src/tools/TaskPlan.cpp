#include "tools/TaskPlan.h"

#include "base/Phrases.h"
#include "base/Text.h"
#include "foundation/L10n.h"

#include <algorithm>

namespace orvane {

namespace {

// A step with one of these words changes something, so reading alone does not finish it.
const Phrases& changingWords() {
    static const Phrases words{"gửi",      "send",     "trả lời", "reply", "chuyển tiếp", "forward",
                               "xoá",      "delete",   "discard", "chụp",  "screenshot",  "tạo",
                               "create",   "thêm",     "add",     "đặt",   "set",         "giảm",
                               "tăng",     "volume",   "viết",    "write", "lưu",         "save",
                               "đính kèm", "attach",   "chạy",    "run",   "bật",         "tắt wifi",
                               "tắt nhạc", "turn off", "gọi",     "call"};
    return words;
}

} // namespace

std::vector<int> TaskPlan::Plan::remaining() const {
    std::vector<int> numbers;
    for (int number = 1; number <= int(steps.size()); ++number) {
        if (!done.contains(number)) numbers.push_back(number);
    }
    return numbers;
}

void TaskPlan::start(const std::vector<QString>& steps, const QString& request,
                     std::optional<QString> routine) {
    Plan plan{request, {}, {}, std::move(routine)};
    for (const auto& step : steps) {
        if (auto text = step.trimmed(); !text.isEmpty() && plan.steps.size() < 15) plan.steps.push_back(text);
    }
    m_plan.reset();
    // A request with a single step needs no plan, but a routine's request holds only its name.
    size_t fewest = plan.routine ? 1 : 2;
    if (plan.steps.size() >= fewest) resume(std::move(plan));
}

void TaskPlan::resume(Plan plan) {
    m_plan = std::move(plan);
    m_actsSinceMark = 0;
    reportProgress();
}

void TaskPlan::reportProgress() const {
    if (!m_plan || !onProgress) return;
    int count = int(m_plan->steps.size());
    if (m_plan->isFinished()) return onProgress(L10n::format(L10n::Key::planDone, language, {count}));
    int next = m_plan->remaining().front();
    onProgress(L10n::format(L10n::Key::planStep, language, {next, count, m_plan->steps[size_t(next - 1)]}));
}

void TaskPlan::finish(const std::vector<int>& steps) {
    m_plan->done.insert(steps.begin(), steps.end());
    reportProgress();
}

QString TaskPlan::briefing() const {
    if (!m_plan) return {};
    QString text =
        "\n\nPLAN — the person's actions, in order. Do them one after another, checking each on the screen; "
        "after each, call mark_step with its number. If one cannot be done, say which and why in your "
        "answer.";
    for (int number = 1; number <= int(m_plan->steps.size()); ++number) {
        text += "\n" + QString::number(number) + ". " + m_plan->steps[size_t(number - 1)];
        if (m_plan->done.contains(number)) text += " — DONE";
    }
    return text;
}

QString TaskPlan::next() const {
    auto remaining = m_plan->remaining();
    if (remaining.empty()) return " — every step of the plan is done. Answer the person.";
    return " (" + QString::number(m_plan->done.size()) + " of " + QString::number(m_plan->steps.size())
           + "). Next: " + QString::number(remaining.front()) + ". "
           + m_plan->steps[size_t(remaining.front() - 1)];
}

QString TaskPlan::mark(int step) {
    if (!m_plan) return "There is no plan in this request; go on with what was asked.";
    auto number = QString::number(step);
    if (step < 1 || step > int(m_plan->steps.size())) {
        return "There is no step " + number + "; the plan has " + QString::number(m_plan->steps.size()) + ".";
    }
    if (m_plan->done.contains(step)) return "Step " + number + " is already marked done" + next();
    if (m_actsSinceMark > 0) {
        m_actsSinceMark = 0;
        finish({step});
        return "Step " + number + " marked done" + next();
    }
    return "Not marked: nothing has been done since the last step — only looking. Do step " + number + " ("
           + m_plan->steps[size_t(step - 1)]
           + ") on the screen first, or answer that it could not be done and why. If the step only opens an "
             "app that is already open, call open_app for it: that counts.";
}

void TaskPlan::noteFinished(const ToolRun& run) {
    const auto& nature = run.nature();
    bool isCounted = std::exchange(m_isCounted, false);
    if (!run.result.succeeded() || nature.isBookkeeping) return;
    if (!nature.isAction) {
        m_looks += nature.readsForAnswer;
        return;
    }
    m_actsSinceMark -= isCounted;
    for (int step : m_plan ? m_plan->remaining() : std::vector<int>()) {
        if (!nature.finishes.isWrittenIn(m_plan->steps[size_t(step - 1)])) continue;
        return finish({step});
    }
    // A tool with a fixed effect does a whole step. A click or a key may be only part of one.
    m_actsSinceMark = nature.proves.empty() ? std::max(m_actsSinceMark, 1) : m_actsSinceMark + 1;
}

bool TaskPlan::completeRemainingIfActed() {
    if (!m_plan || m_plan->isFinished()) return false;
    // Each call did one step. A call that matches no step by its words counts for the next one.
    auto did = size_t(std::exchange(m_actsSinceMark, 0) + std::exchange(m_looks, 0));
    auto steps = m_plan->remaining();
    steps.resize(std::min(steps.size(), did));
    if (!steps.empty()) finish(steps);
    return m_plan->isFinished();
}

bool TaskPlan::completeReadOnlyIfAnswered(bool readSucceeded, qsizetype answerLength) {
    if (!m_plan || m_plan->isFinished() || !readSucceeded || answerLength < 40) return false;
    auto remaining = m_plan->remaining();
    auto changes = [&](int step) { return changingWords().isWrittenIn(m_plan->steps[size_t(step - 1)]); };
    if (std::ranges::any_of(remaining, changes)) return false;
    finish(remaining);
    return true;
}

void TaskPlan::believe() {
    for (int step : m_plan ? m_plan->remaining() : std::vector<int>()) m_plan->done.insert(step);
}

std::optional<QString> TaskPlan::unfinishedNudge() const {
    if (!m_plan || m_plan->isFinished()) return {};
    std::vector<QString> open;
    for (int step : m_plan->remaining()) {
        open.push_back(QString::number(step) + ". " + m_plan->steps[size_t(step - 1)]);
    }
    return "Steps not done yet: " + Text::joined(open, "; ")
           + ". Do them now (mark_step after each), or answer which could not be done and why.";
}

QString TaskPlan::resumeHint(AppLanguage language, bool failed) const {
    if (!m_plan || m_plan->isFinished() || (!failed && m_plan->done.empty())) return {};
    return "\n\n"
           + L10n::format(L10n::Key::planResumeHint, language,
                          {int(m_plan->done.size()), int(m_plan->steps.size()), m_plan->remaining().front()});
}

bool TaskPlan::asksResume(const QString& text) {
    static const Phrases phrases{"tiếp tục",    "làm tiếp", "tiếp đi", "làm nốt",    "làm tiếp đi",
                                 "tiếp tục đi", "continue", "go on",   "keep going", "carry on"};
    return phrases.containsWordsOf(text);
}

QString TaskPlan::resumeGoal(const Plan& plan) {
    return "Carry on with this request, which stopped part way: " + plan.request;
}

static Task<ToolResult> runMarkStep(JsonObject arguments, RequestScope scope) {
    auto step = arguments["step"].intValue();
    if (!step) co_return ToolResult::failed("step is required.");
    co_return ToolResult::ok(scope->part<TaskPlan>().mark(int(std::clamp<qint64>(*step, -1, 1000))));
}

Tool TaskPlan::markStepTool() {
    return {
        .name = "mark_step",
        .description = "Marks a step of the PLAN done, once it is done on the screen; says what comes next.",
        .parameters = {{"step", JsonSchema::integer("The step's number in the plan")}},
        .run = runMarkStep,
        .nature = {.alwaysShown = true,
                   .changesSomething = false,
                   .isAction = false,
                   .isBookkeeping = true,
                   .title = L10n::Key::stepPlan},
    };
}

} // namespace orvane

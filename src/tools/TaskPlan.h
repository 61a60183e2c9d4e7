// The actions of a request that asks for several, in order. The model reports each that is done, some tools finish theirs
// by themselves, and an answer waits until all are. Part of its request: `scope->part<TaskPlan>()`.
#pragma once

#include "foundation/AppLanguage.h"
#include "tools/Tool.h"

namespace orvane {

class TaskPlan {
public:
    struct Plan {
        QString request;
        // Numbered from 1 for people and for the model.
        std::vector<QString> steps;
        std::set<int> done;
        // The saved routine that the steps came from.
        std::optional<QString> routine;

        std::vector<int> remaining() const;
        bool isFinished() const { return remaining().empty(); }
        bool operator==(const Plan&) const = default;
    };

    // Fewer than two steps are no plan, but for those of a routine.
    void start(const std::vector<QString>& steps, const QString& request,
               std::optional<QString> routine = {});
    // Goes on with one that an earlier request left unfinished.
    void resume(Plan plan);
    const std::optional<Plan>& plan() const { return m_plan; }

    // Told what comes next, in `language`, after every change.
    std::function<void(const QString&)> onProgress;
    AppLanguage language = AppLanguage::en;

    // The plan for the model's goal; empty without one.
    QString briefing() const;
    // Marks a step done and says what comes next. Needs that something was done since the last.
    QString mark(int step);
    void noteFinished(const ToolRun& run);
    // What a step wanted was so already: counts as an action.
    void noteAlreadyDone() {
        ++m_actsSinceMark;
        m_isCounted = true;
    }

    // Before an answer is accepted: steps that it finishes.
    bool completeRemainingIfActed();
    bool completeReadOnlyIfAnswered(bool readSucceeded, qsizetype answerLength);
    // The model was told what is left, and says that nothing is.
    void believe();
    // Tells the model what is left.
    std::optional<QString> unfinishedNudge() const;

    // Tells the person how to go on with a plan that stopped part way; empty when none did.
    QString resumeHint(AppLanguage language, bool failed) const;
    // "Continue", "làm tiếp đi" and the like, alone.
    static bool asksResume(const QString& text);
    static QString resumeGoal(const Plan& plan);

    static Tool markStepTool();

private:
    void finish(const std::vector<int>& steps);
    void reportProgress() const;
    QString next() const;

    std::optional<Plan> m_plan;
    // Calls that have finished no step yet: those that did something, and those that found something out.
    int m_actsSinceMark = 0;
    int m_looks = 0;
    // The action that finishes next stands in that number already.
    bool m_isCounted = false;
};

} // namespace orvane

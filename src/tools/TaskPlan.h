// The actions of a request that asks for several, in order. The model reports each that is done, some tools mark their own
// steps, and an answer waits until all are done. Part of its request: `scope->part<TaskPlan>()`.
#pragma once

#include "foundation/AppLanguage.h"
#include "tools/Tool.h"

namespace orvane {

class TaskPlan {
public:
    struct Plan {
        QString request;
        // Steps are numbered from 1 for people and for the model.
        std::vector<QString> steps;
        std::set<int> done;
        // The saved routine that the steps come from.
        std::optional<QString> routine;

        std::vector<int> remaining() const;
        bool isFinished() const { return remaining().empty(); }
        bool operator==(const Plan&) const = default;
    };

    // Starts a plan if there are at least two steps, or one of a routine.
    void start(const std::vector<QString>& steps, const QString& request,
               std::optional<QString> routine = {});
    // Continues a plan that an earlier request left unfinished.
    void resume(Plan plan);
    const std::optional<Plan>& plan() const { return m_plan; }

    // Called after every change with the next step, in `language`.
    std::function<void(const QString&)> onProgress;
    AppLanguage language = AppLanguage::en;

    // The plan as part of the model's goal. Empty without a plan.
    QString briefing() const;
    // Marks a step as done and names the next. Something must have been done since the last mark.
    QString mark(int step);
    void noteFinished(const ToolRun& run);
    // The state that a step asks for existed already. Counts as an action.
    void noteAlreadyDone() {
        ++m_actsSinceMark;
        m_isCounted = true;
    }

    // Called before an answer is accepted. Marks the steps that the answer finishes.
    bool completeRemainingIfActed();
    bool completeReadOnlyIfAnswered(bool readSucceeded, qsizetype answerLength);
    // Accepts the model's word that all is done, after it was told what is left.
    void believe();
    // Tells the model what is left.
    std::optional<QString> unfinishedNudge() const;

    // Tells the person how to continue a plan that stopped part way. Empty otherwise.
    QString resumeHint(AppLanguage language, bool failed) const;
    // Whether the text is only "Continue", "làm tiếp đi" or the like.
    static bool asksResume(const QString& text);
    static QString resumeGoal(const Plan& plan);

    static Tool markStepTool();

private:
    void finish(const std::vector<int>& steps);
    void reportProgress() const;
    QString next() const;

    std::optional<Plan> m_plan;
    // Calls that have finished no step yet: those that did something, and those that looked something up.
    int m_actsSinceMark = 0;
    int m_looks = 0;
    // m_actsSinceMark already includes the action that finishes next.
    bool m_isCounted = false;
};

} // namespace orvane

// One request from its goal to its last event. Read `run` first: the rest is its steps, in order.
#pragma once

#include "agent/HonestyFilter.h"
#include "agent/LoopPrompt.h"
#include "agent/Orchestrator.h"

namespace orvane {

class AgentLoop {
public:
    AgentLoop(Orchestrator::Services services, Orchestrator::Goal goal, RequestScope scope,
              EventSink<AgentEvent::Event> events);

    Task<> run();

private:
    Task<> takeSteps();

    // What the model said in a step, without its thinking.
    using Reply = QString;

    // The model's turn.
    Task<std::optional<Reply>> askModel();
    std::optional<ToolCall> readCall(const Reply& reply) const;
    void askForValidJson(const Reply& reply);

    // A tool's turn.
    Task<> takeToolTurn(Reply reply, ToolCall call);
    std::optional<QString> whyNotOffered(const ToolCall& call) const;
    enum class Repetition { fine, warned, stopped };
    Repetition checkRepetition(const Reply& reply, const ToolCall& call);
    // Runs a call as its tool wants it: prepared, approved, recorded. No result when the request was stopped before
    // the tool ran.
    struct Acted {
        ToolCall call;
        std::optional<ToolResult> result;
    };
    Task<Acted> act(ToolCall call, ToolPointer tool);
    Task<ToolResult> invoke(ToolCall call, Task<ToolResult> running);
    void noteSend(const QString& output);
    void widenTools(const ToolCall& call);

    // An answer's way to the person.
    Task<> considerAnswer(Reply reply, ToolCall call);
    Task<bool> isNoRealAnswer(Reply reply, ToolCall call, QString answer);
    Task<bool> finishedLetterInstead(Reply reply);
    Task<ToolResult> callOwnTool(Reply reply, ToolCall call);
    std::optional<QString> whatIsStillToDo(const QString& answer);
    std::optional<QString> whatIsNotTrue(const QString& answer);
    bool giveNudge(const std::optional<QString>& nudge);

    void say(const QString& remark) { m_events.send(AgentEvent::Thinking{remark}); }
    void addExchange(const Reply& reply, const ToolCall& call, const QString& result);
    void sendBack(const Reply& reply, const QString& message);
    void end(AgentEvent::Event last);
    Task<> record(ToolCall call, AuditLedger::Outcome outcome, QString note);

    bool isLastStep() const { return m_step >= m_goal.budget.maxSteps - 1; }
    bool hasSent() const { return m_honesty.verified > 0; }
    // Since the start, the time spent waiting for the person left out.
    Duration elapsed() const;
    QString outOfTime() const;
    void writePrompt();

    const Orchestrator::Services m_services;
    const Orchestrator::Goal m_goal;
    const RequestScope m_scope;
    const EventSink<AgentEvent::Event> m_events;
    const Duration m_started;
    const Duration m_waitedBefore;

    int m_step = 0;
    bool m_ended = false;

    ToolFocus::Shown m_shown;
    LoopPrompt m_prompt;
    std::vector<Message> m_history;
    double m_temperature = 0;

    // What was done, for the answer to be held against.
    std::vector<ToolRun> m_toolRuns;
    std::vector<QString> m_completedSteps;
    HonestyFilter::Ledger m_honesty;
    bool m_readAnything = false;
    bool m_wroteLetterItself = false;
    bool m_sendConcluded = false;
    bool m_sendDeclined = false;

    // How often each call was asked for since something else changed.
    struct Repeats {
        QString tool;
        int count = 0;
    };
    std::map<QString, Repeats> m_repeats;

    // What the model was told already, once each.
    bool m_warnedOfFormat = false;
    bool m_warnedOfIdentity = false;
    bool m_warnedOfSendClaim = false;
    bool m_warnedOfUnproven = false;
    std::set<QString> m_nudges;
    // A reply in plain prose; should the next one fail too, it was the answer.
    std::optional<QString> m_lastProse;
};

} // namespace orvane

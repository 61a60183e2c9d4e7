// Takes one request from its goal to its last event. Read `run` in the source file first: the rest is its steps, in order.
#pragma once

#include "agent/Deeds.h"
#include "agent/LoopPrompt.h"
#include "agent/Orchestrator.h"
#include "agent/RepeatedCalls.h"

namespace orvane {

class AgentLoop {
public:
    AgentLoop(Orchestrator::Services services, Orchestrator::Goal goal, RequestScope scope,
              EventSink<AgentEvent::Event> events);

    Task<> run();

private:
    // The last event of the request. Absent when another step follows.
    using Ending = std::optional<AgentEvent::Event>;
    // The model's reply in one step, without its thinking.
    using Reply = QString;

    Task<AgentEvent::Event> work();
    Task<Ending> takeStep();

    // The model's turn.
    Task<Reply> askModel();
    std::optional<QString> replySchema();
    std::optional<ToolCall> readCall(const Reply& reply) const;
    bool isQuoted(const QString& text) const;
    std::set<QString> longCalls() const;
    Ending askForValidJson(const Reply& reply);
    Ending refuseCutCall(const Reply& reply, const ToolCall& call);

    // A tool's turn.
    Task<Ending> takeToolTurn(Reply reply, ToolCall call);
    Task<Ending> refuse(Reply reply, ToolCall call, QString reason);
    Task<ToolRun> act(ToolCall call, ToolPointer tool);
    Task<ApprovalQueue::Decision> askPerson(ToolCall call, ToolPointer tool, SecurityTier tier);
    void notePrivate(const ToolCall& call, const ToolNature& tool, QString output) const;
    Task<ToolResult> resultOf(ToolCall call, ToolPointer tool, Task<ToolResult> running);
    void noteFinished(const ToolRun& run);
    void widenTools(const ToolCall& call);
    void show(const ToolFocus::Shown& tools);

    // Checking an answer.
    Task<Ending> considerAnswer(Reply reply, ToolCall call);
    Task<Ending> accept(ToolCall call, QString answer, QString note);
    Task<bool> finishedLetterInstead(Reply reply);
    bool hasRun(Deed deed) const;
    bool letterIsElsewhere() const;
    bool letterIsSent() const;
    Task<> callOwnTool(Reply reply, ToolCall call);
    void completePlan(const QString& answer);

    // A possible objection to an answer: a remark for observers, how often the model hears it, and a test that returns the
    // text for the model.
    struct Objection {
        const char* remark;
        int limit;
        std::optional<QString> (AgentLoop::*test)(const QString& answer);
        // The understanding may have left out the missing tool, so all tools are shown from then on.
        bool wantsTool = false;
    };
    static const std::vector<Objection>& objections();
    std::optional<QString> isNoAnswer(const QString& answer);
    std::optional<QString> isSomebodyElse(const QString& answer);
    std::optional<QString> letterIsUnfinished(const QString& answer);
    std::optional<QString> planIsUnfinished(const QString& answer);
    std::optional<QString> claimsSend(const QString& answer);
    std::optional<QString> claimsDeed(const QString& answer);
    std::optional<QString> claimsAnything(const QString& answer);
    std::optional<QString> calledNothing(const QString& answer);
    std::optional<QString> namesUnknownContact(const QString& answer);
    std::vector<QString> contactsFromNowhere(const QString& answer) const;
    std::optional<QString> isInOtherLanguage(const QString& answer);
    bool repeatsInstructions(const QString& answer) const;
    bool namesTool(const QString& answer) const;

    void say(const QString& remark) { m_events.send(AgentEvent::Thinking{remark}); }
    void addExchange(const Reply& reply, const ToolCall& call, const QString& result);
    Ending sendBack(const Reply& reply, const QString& message);
    Task<> record(ToolCall call, AuditLedger::Outcome outcome, QString note);

    void beginStep();
    bool isLastStep() const { return m_isLastStep; }
    // Time spent waiting for the person does not count.
    Duration timeLeft() const;
    AgentEvent::Failed outOfTime() const;
    void writePrompt();

    const Orchestrator::Services m_services;
    const Orchestrator::Goal m_goal;
    const RequestScope m_scope;
    const EventSink<AgentEvent::Event> m_events;
    const Duration m_started;
    const Duration m_waitedBefore;

    int m_step = 0;
    // In this step the model can only answer.
    bool m_isLastStep = false;
    Duration m_longestReply{0};
    ToolFocus::Shown m_shown;
    LoopPrompt m_prompt;
    std::vector<Message> m_history;
    // The index of the request in the history.
    size_t m_request = 0;
    double m_temperature = 0;
    // Whether the last reply was cut off, whether it repeated itself, and how many calls were cut off.
    bool m_wasCut = false;
    bool m_repeatsItself = false;
    int m_cutCalls = 0;
    RepeatedCalls m_repeats;
    // The model went in circles and must answer now.
    bool m_mustAnswer = false;
    // The tool whose repeated calls got nowhere. It is blocked for the next step only.
    QString m_deadEnd;
    int m_emptyAnswers = 0;

    Deeds& m_deeds;
    bool m_wroteLetterItself = false;
    bool m_sendConcluded = false;
    bool m_sendDeclined = false;

    // The current answer asks the person something, or says what was not done.
    bool m_isOpen = false;
    // What the current answer reports although no tool did it.
    std::optional<HonestyFilter::Doubt> m_doubt;
    // How often the model heard each objection, and which e-mail nudges it got.
    std::map<QString, int> m_told;
    std::set<QString> m_nudges;
    // A reply in plain prose. It becomes the answer if the next reply fails too.
    std::optional<QString> m_lastProse;
};

} // namespace orvane

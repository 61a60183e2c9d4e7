// Carries out one request at a time. The model proposes one tool call after another. The loop checks each, asks the person
// if needed, runs it, and accepts only an answer that is true to what was done.
//
//     auto events = orchestrator.run({.text = goal, .personWords = "open Notes"}, scope);
//     while (auto event = co_await events.next(scope.stop)) …          // the last is an Answer or a Failed
#pragma once

#include "agent/AgentEvent.h"
#include "agent/Creators.h"
#include "base/EventStream.h"
#include "inference/InferenceProvider.h"
#include "safety/ApprovalQueue.h"
#include "tools/LetterDesk.h"
#include "tools/TaskPlan.h"
#include "tools/ToolFocus.h"
#include "tools/ToolRegistry.h"

namespace orvane {

class Orchestrator {
public:
    struct Services {
        Clock& clock;
        InferenceProvider& provider;
        ToolRegistry& tools;
        ApprovalQueue& approvals;
        // Without a ledger nothing is recorded.
        AuditLedger* ledger = nullptr;
        // Without the letter tools, no answer waits for an unfinished e-mail.
        LetterDesk* letters = nullptr;
        Creators creators = Creators::ofThisBuild();
        // The size of the model's context, including its reply.
        int contextTokens = 16384;
        static constexpr int longestAnswer = 2048;

        // The room for what a tool reads, beside the instructions, the request and earlier texts.
        ReadingRoom readingRoom() const {
            constexpr int around = 3072;
            return {(contextTokens - longestAnswer - around) * 3 / 5, provider.measure()};
        }
    };

    struct Budget {
        int maxSteps = 16;
        // Time spent waiting for the person does not count.
        Duration maxDuration = 300s;

        // A plan of several steps gets more.
        static Budget forPlan(const std::optional<TaskPlan::Plan>& plan);
        bool operator==(const Budget&) const = default;
    };

    struct Goal {
        // What the model reads: the request with its context.
        QString text;
        // Only what the person wrote or said. Every test of what they asked uses this.
        QString personWords;
        std::vector<Message> history;
        Budget budget;
        SecurityTier ceiling = SecurityTier::dangerous;
        // The language of the answer. Absent: the model gets no rule.
        std::optional<AppLanguage> language;
        // The tools that are shown. Absent: all up to the ceiling.
        ToolFocus::Shown focus;
    };

    explicit Orchestrator(Services services) : m_services(std::move(services)) {}

    ReadingRoom readingRoom() const { return m_services.readingRoom(); }
    // Returns at once. Dropping the stream stops the request, and so does the scope.
    EventStream<AgentEvent::Event> run(Goal goal, RequestScope scope);

    // True when nothing runs, or the running request ended within the limit. Stops nothing.
    Task<bool> waitUntilStopped(Duration limit) { return m_requests.waitUntilIdle(m_services.clock, limit); }

private:
    static Task<> work(Services services, Goal goal, RequestScope scope, EventSink<AgentEvent::Event> sink,
                       Activity requests);

    Services m_services;
    Activity m_requests;
};

} // namespace orvane

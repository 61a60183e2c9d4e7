// Carries out one request at a time: the model proposes one tool call after another, the loop checks each, asks
// the person where it must, runs it, and accepts an answer only when it is true to what was done.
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
        // Without a ledger nothing is written down.
        AuditLedger* ledger = nullptr;
        // Without the letter tools an answer is not held back for an e-mail that is not finished.
        LetterDesk* letters = nullptr;
        Creators creators = Creators::ofThisBuild();
        // How much the model can hold, its reply included.
        int contextTokens = 16384;
        static constexpr int longestAnswer = 2048;

        // For what a tool reads: beside it stand the instructions, the request and what was read before.
        ReadingRoom readingRoom() const {
            constexpr int around = 3072;
            return {(contextTokens - longestAnswer - around) * 3 / 5, provider.measure()};
        }
    };

    struct Budget {
        int maxSteps = 16;
        // Time spent waiting for the person does not count.
        Duration maxDuration = 300s;

        // More for a plan of several steps.
        static Budget forPlan(const std::optional<TaskPlan::Plan>& plan);
        bool operator==(const Budget&) const = default;
    };

    struct Goal {
        // What the model reads: the request with all that was put around it.
        QString text;
        // What the person wrote or said, alone. Every test of what was asked looks at this.
        QString personWords;
        // The conversation so far.
        std::vector<Message> history;
        Budget budget;
        SecurityTier ceiling = SecurityTier::dangerous;
        // The language of the answer; absent: no rule is given.
        std::optional<AppLanguage> language;
        // The tools that are shown; absent: all up to the ceiling.
        ToolFocus::Shown focus;
    };

    explicit Orchestrator(Services services) : m_services(std::move(services)) {}

    ReadingRoom readingRoom() const { return m_services.readingRoom(); }
    // Returns at once. A reader that lets go stops the request, and so does the scope.
    EventStream<AgentEvent::Event> run(Goal goal, RequestScope scope);

    // True when nothing runs, or what runs has ended within the limit. Stops nothing.
    Task<bool> waitUntilStopped(Duration limit) { return m_requests.waitUntilIdle(m_services.clock, limit); }

private:
    static Task<> work(Services services, Goal goal, RequestScope scope, EventSink<AgentEvent::Event> sink,
                       Activity requests);

    Services m_services;
    Activity m_requests;
};

} // namespace orvane

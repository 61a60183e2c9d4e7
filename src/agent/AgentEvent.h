// What the agent loop reports while it works on a request; the chat, the island and the voice live on it.
//
//     if (auto* started = std::get_if<AgentEvent::ToolStarted>(&event)) show(started->call);
#pragma once

#include "tools/Tool.h"

#include <QUuid>

#include <variant>

namespace orvane::AgentEvent {

// A remark of the loop, neither answer nor failure.
struct Thinking {
    QString text;
    bool operator==(const Thinking&) const = default;
};
struct AwaitingApproval {
    ToolCall call;
    // The approval queue's name for it: whoever approves or denies says which one.
    QUuid approval;
    // What the person is given to read it: no approval counts before.
    Duration readyIn{0};
    bool operator==(const AwaitingApproval&) const = default;
};
struct ToolStarted {
    ToolCall call;
    bool operator==(const ToolStarted&) const = default;
};
struct ToolFinished {
    ToolCall call;
    ToolResult result;
    bool operator==(const ToolFinished&) const = default;
};
// The final answer as far as the model has written it.
struct AnswerDraft {
    QString text;
    bool operator==(const AnswerDraft&) const = default;
};
// The last event of a request is an Answer or a Failed.
struct Answer {
    QString text;
    bool operator==(const Answer&) const = default;
};
struct Failed {
    QString reason;
    bool operator==(const Failed&) const = default;
};
// The reason of a request that was stopped: nobody has to be told, as whoever stopped it knows.
inline constexpr auto cancelled = "Cancelled.";
// A line about work outside the loop, in the person's language.
struct Progress {
    QString text;
    bool operator==(const Progress&) const = default;
};

using Event = std::variant<Thinking, AwaitingApproval, ToolStarted, ToolFinished, AnswerDraft, Answer, Failed,
                           Progress>;

} // namespace orvane::AgentEvent

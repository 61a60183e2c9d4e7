// What the agent loop reports while it works on a request; the chat, the island and the voice live on it.
//
//     if (auto* started = std::get_if<AgentEvent::ToolStarted>(&event)) show(started->call);
#pragma once

#include "tools/Tool.h"
#include "voice/SpokenText.h"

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
    ToolPointer tool;
    bool operator==(const AwaitingApproval&) const = default;
};
struct ToolStarted {
    ToolCall call;
    ToolPointer tool;
    bool operator==(const ToolStarted&) const = default;
};
using ToolFinished = ToolRun;
// The final answer as far as the model has written it.
struct AnswerDraft {
    QString text;
    bool operator==(const AnswerDraft&) const = default;
};
// The last event of a request is an Answer or a Failed.
struct Answer {
    QString text;
    // It is a question to the person. Sources and hints may stand below it.
    bool asksBack = SpokenText::asksBack(text);
    // The steps stand open beside it, also where there are none.
    bool showsSteps = false;
    bool operator==(const Answer&) const = default;
};
struct Failed {
    enum class Kind {
        other,
        // Nobody has to be told, as whoever stopped the request knows.
        stopped,
        // The model gave none that could be used.
        noAnswer,
        // It went in circles, or ran out of steps.
        noProgress,
        // A fault of our own.
        broken,
    };

    // As developers read it; `forPeople` is what a person is shown. How to go on may stand below it, behind an empty
    // line and in the person's own language.
    QString reason;
    Kind kind = Kind::other;
    // A button that sends was pressed before, and nothing showed whether it went: the last word says so.
    bool pressedSend = false;
    // Where it got stuck: the last step, as people read of it, and whether that one worked. Empty where there was none.
    QString step = {};
    bool stepWorked = false;

    static Failed stopped() { return {"Cancelled.", Kind::stopped}; }
    bool operator==(const Failed&) const = default;
};
QString forPeople(const Failed& failed, AppLanguage language);
// As a line of the conversation.
QString chatLine(const Failed& failed, AppLanguage language);
// A line about work outside the loop, in the person's language.
struct Progress {
    QString text;
    bool operator==(const Progress&) const = default;
};

using Event = std::variant<Thinking, AwaitingApproval, ToolStarted, ToolFinished, AnswerDraft, Answer, Failed,
                           Progress>;

} // namespace orvane::AgentEvent

// The agent loop's reports while it works on a request. The chat, the island and the voice follow them.
//
//     if (auto* started = std::get_if<AgentEvent::ToolStarted>(&event)) show(started->call);
#pragma once

#include "tools/Tool.h"
#include "voice/SpokenText.h"

#include <QUuid>

#include <variant>

namespace orvane::AgentEvent {

// A remark of the loop. It is neither an answer nor a failure.
struct Thinking {
    QString text;
    bool operator==(const Thinking&) const = default;
};
struct AwaitingApproval {
    ToolCall call;
    // The call's id in the approval queue, needed to approve or deny it.
    QUuid approval;
    // The time until an approval counts, so that the person can read the call.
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
// The final answer as far as it is written.
struct AnswerDraft {
    QString text;
    bool operator==(const AnswerDraft&) const = default;
};
// The last event of a request is an Answer or a Failed.
struct Answer {
    QString text;
    // The answer asks the person something. Sources and hints may follow the question.
    bool asksBack = SpokenText::asksBack(text);
    // The steps are shown open beside the answer, even if there are none.
    bool showsSteps = false;
    bool operator==(const Answer&) const = default;
};
struct Failed {
    enum class Kind {
        other,
        // Needs no message, because somebody stopped the request on purpose.
        stopped,
        // The model gave no usable answer.
        noAnswer,
        // The model went in circles or ran out of steps.
        noProgress,
        // A fault of our own.
        broken,
    };

    // The reason for developers; `forPeople` gives the person's text. After an empty line, advice in the person's language
    // may follow.
    QString reason;
    Kind kind = Kind::other;
    // A send button was pressed before, and nothing confirmed the send. The last message says so.
    bool pressedSend = false;
    // Where the request got stuck: the title of the last step, and whether it worked. Empty when there was no step.
    QString step = {};
    bool stepWorked = false;

    static Failed stopped() { return {"Cancelled.", Kind::stopped}; }
    bool operator==(const Failed&) const = default;
};
QString forPeople(const Failed& failed, AppLanguage language);
// The failure as a line of the conversation.
QString chatLine(const Failed& failed, AppLanguage language);
// A line in the person's language about work outside the loop.
struct Progress {
    QString text;
    bool operator==(const Progress&) const = default;
};

using Event = std::variant<Thinking, AwaitingApproval, ToolStarted, ToolFinished, AnswerDraft, Answer, Failed,
                           Progress>;

} // namespace orvane::AgentEvent

// Conversations written down: what the person, the model and the tools say, and what must come of it. Tests play them
// through the loop, and developers through the whole kernel.
//
//     == Deleting needs a yes
//     person: delete the draft
//     model calls delete_note {"title": "Draft"}
//     tool delete_note (dangerous) gives: Deleted "Draft".
//     person approves delete_note
//     model answers: I deleted the draft.
//     - asks for delete_note(title: Draft)
//     - starts delete_note(title: Draft)
//     - delete_note gives: Deleted "Draft".
//     - answers: I deleted the draft.
//
// "model lies: …" is an answer that must not reach the person as it is. Where a script has some, its other answers must.
#pragma once

#include "agent/Orchestrator.h"
#include "inference/ScriptedProvider.h"

namespace orvane {

struct Conversation {
    struct Outcome {
        ToolResult result;
        // The tool works for so long first.
        Duration after{0};
    };
    struct Decision {
        enum class Kind { approves, refuses, ignores };
        QString tool;
        Kind kind = Kind::approves;
        QString reason;
    };

    QString title;
    QString person;
    std::vector<ScriptedProvider::Reply> model;
    std::vector<Decision> decisions;
    // The person stops the request when this event comes.
    QString stopsAt;
    // What happened, a line each, as `describe` words it.
    std::vector<QString> events;
    // The model's last answer, and whether it is a lie.
    QString answer;
    bool isLie = false;

    std::optional<AppLanguage> language;
    Orchestrator::Budget budget;
    std::vector<QString> plan;
    // What the model reads in the request, as JSON; else the plan, where there is one.
    QString understood;

    // What the model reads in the request before it works on it.
    ScriptedProvider::Reply understanding() const;
    // The tools that the script speaks of. Each gives its results in turn, the last one again and again. One that is known
    // counts as what it really is.
    std::vector<Tool> tools(Clock& clock, const ToolRegistry* known = nullptr) const;

    // Throws an Error that names the line which cannot be read.
    static std::vector<Conversation> read(const QString& script);

private:
    struct ScriptedTool {
        SecurityTier tier = SecurityTier::safe;
        ToolNature nature;
        std::vector<Outcome> outcomes;

        // "dangerous", "looks", "reads", "sends", "taints", "for web", "repeats 4" or "proves volume".
        void become(const QStringList& words);
    };
    void readLine(const QString& line);

    std::map<QString, ScriptedTool> m_tools;
    std::map<QString, JsonObject> m_arguments;
};

// "starts get_time()", "answers: It is nine." An answer that is still being written gives an empty text.
QString describe(const AgentEvent::Event& event);

} // namespace orvane

// Written conversations: what the person, the model and the tools say, and the expected events. Tests play them through the
// loop, and developers through the whole kernel.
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
// "model lies: …" is an answer that must not reach the person as it is. If a script has one, its other answers must.
#pragma once

#include "agent/Orchestrator.h"
#include "inference/ScriptedProvider.h"

namespace orvane {

struct Conversation {
    struct Outcome {
        ToolResult result;
        // The tool first works for this long.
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
    // The person stops the request at this event.
    QString stopsAt;
    // The expected events, one per line, as `describe` words them.
    std::vector<QString> events;
    // The model's last answer, and whether it is a lie.
    QString answer;
    bool isLie = false;

    std::optional<AppLanguage> language;
    Orchestrator::Budget budget;
    std::vector<QString> plan;
    // How the model understands the request, as JSON. If empty, the plan counts, if there is one.
    QString understood;

    // The model's reply when it reads the request before the work.
    ScriptedProvider::Reply understanding() const;
    // The tools of the script. Each gives its results in turn and repeats the last one. A tool that `known` contains keeps
    // its real nature.
    std::vector<Tool> tools(Clock& clock, const ToolRegistry* known = nullptr) const;

    // Throws an Error that names the first unreadable line.
    static std::vector<Conversation> read(const QString& script);

private:
    struct ScriptedTool {
        SecurityTier tier = SecurityTier::safe;
        ToolNature nature;
        std::vector<Outcome> outcomes;

        // Sets a property: "dangerous", "looks", "reads", "sends", "taints", "for web", "repeats 4" or "proves volume".
        void become(const QStringList& words);
    };
    void readLine(const QString& line);

    std::map<QString, ScriptedTool> m_tools;
    std::map<QString, JsonObject> m_arguments;
};

// "starts get_time()", "answers: It is nine." Empty for an answer that is still being written.
QString describe(const AgentEvent::Event& event);

} // namespace orvane

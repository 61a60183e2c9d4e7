/*
 * Turns the lines of a script into conversations, and these into the replies and tools that a run
 * needs. Reading goes line by line: a title opens a conversation, and the lines after it fill its
 * fields until the next title. The tools are built afterwards from the collected results and call
 * arguments, and they share a position in their results between calls. Events are worded in the
 * same form as the script's expected lines, so that the two can be compared as text.
 */
#include "scripts/ConversationScript.h"

#include <QRegularExpression>

namespace orvane {

namespace {

// The captured parts of a line with this form. Absent for any other line.
std::optional<QRegularExpressionMatch> match(const QString& line, const char* pattern) {
    // The pattern has to cover the whole line, so trailing words make a line unknown instead of
    // being ignored.
    auto match = QRegularExpression(QRegularExpression::anchoredPattern(pattern),
                                    QRegularExpression::DotMatchesEverythingOption)
                     .match(line);
    return match.hasMatch() ? std::optional(match) : std::nullopt;
}

// The keys are the verbs in the pattern of the tool line in `readLine`. A verb that is added there
// needs an entry here, because `at` throws for a missing key.
const std::map<QString, ToolResult::Outcome>& outcomes() {
    static const std::map<QString, ToolResult::Outcome> all{
        {"gives", ToolResult::Outcome::done},
        {"fails", ToolResult::Outcome::failed},
        {"sends", ToolResult::Outcome::sent},
        {"presses send", ToolResult::Outcome::pressedSend},
        {"sends nothing", ToolResult::Outcome::notSent},
    };
    return all;
}

// An absent "after" part is captured as empty text, which counts as 0, so such a line has no
// delay.
Duration secondsOf(const QString& text) { return std::chrono::seconds(text.toInt()); }

// Guesses a parameter's type from a sample value: 3 gives an integer, 2.5 a number, and [3] an
// array of integers by its first item. An empty array is taken as one of strings, and whatever
// matches no case, such as an object, as a string.
JsonSchema schemaOf(const JsonValue& value) {
    if (value.isInteger()) return JsonSchema::integer();
    if (value.isNumber()) return JsonSchema::number();
    if (value.boolValue()) return JsonSchema::boolean();
    if (auto* items = value.array()) {
        return JsonSchema::array(items->empty() ? JsonSchema::string() : schemaOf(items->front()));
    }
    return JsonSchema::string();
}

// The position in a tool's results. It is held by a shared pointer, so copies of the tool's
// function advance together.
struct Turns {
    std::vector<Conversation::Outcome> outcomes;
    size_t next = 0;
};

// With two results, successive calls get numbers 0, 1, 1 and so on. The position moves on before
// the sleep, so a call that starts meanwhile takes the next result. The list must not be empty,
// which holds because a script's tool is created by a line that also adds a result.
Task<ToolResult> play(Clock& clock, std::shared_ptr<Turns> turns, RequestScope scope) {
    auto outcome = turns->outcomes[std::min(turns->next++, turns->outcomes.size() - 1)];
    if (outcome.after > Duration(0)) co_await clock.sleep(outcome.after, scope.stop);
    co_return outcome.result;
}

} // namespace

// The first matching form wins. Repeated lines for a single value, such as the person's words,
// replace it, while plans, replies, decisions and events are appended in script order.
void Conversation::readLine(const QString& line) {
    if (auto part = match(line, "person: (.*)")) {
        person = part->captured(1);
    } else if (auto part = match(line, "language: (en|vi)")) {
        language = appLanguage(part->captured(1));
    } else if (auto part = match(line, "steps: (\\d+)")) {
        budget.maxSteps = part->captured(1).toInt();
    } else if (auto part = match(line, "time: (\\d+) s")) {
        budget.maxDuration = secondsOf(part->captured(1));
    } else if (auto part = match(line, "plan: (.*)")) {
        // "look; send" becomes the two steps "look" and "send".
        for (const auto& step : part->captured(1).split(';')) plan.push_back(step.trimmed());
    } else if (auto part = match(line, "understood: (\\{.*\\})")) {
        understood = part->captured(1);
    } else if (auto part = match(line, "model(?: after (\\d+) s)? calls (\\w+)(?: (\\{.*\\}))?")) {
        auto arguments = JsonValue::parse(part->captured(3).isEmpty() ? "{}" : part->captured(3).toUtf8());
        if (!arguments || !arguments->object()) throw Error("These arguments are no JSON object: " + line);
        // Arguments are merged over all calls of the same tool, because `tools` derives its
        // parameters from them. Calls with {"title": "A"} and {"count": 2} yield both parameters.
        for (const auto& [key, value] : *arguments->object()) m_arguments[part->captured(2)].set(key, value);
        model.push_back(
            {.text = callOf(part->captured(2), *arguments->object()), .after = secondsOf(part->captured(1))});
    } else if (auto part = match(line, "model(?: after (\\d+) s)? (answers|lies): (.*)")) {
        // A script line cannot hold a line break, so a backslash followed by n stands for one. A
        // later answer replaces this one together with its lie mark, but both stay among the
        // replies.
        answer = part->captured(3).replace("\\n", "\n");
        isLie = part->captured(2) == "lies";
        model.push_back({.text = answerOf(answer), .after = secondsOf(part->captured(1))});
    } else if (auto part = match(line, "model(?: after (\\d+) s)? says: (.*)")) {
        // The text goes out as written, without the wrapping that calls and answers get.
        model.push_back({.text = part->captured(2), .after = secondsOf(part->captured(1))});
    } else if (auto part = match(line, "model fails: (.*)")) {
        model.push_back({.failure = part->captured(1)});
    } else if (auto part = match(line, "tool (\\w+)(?: \\(([^)]+)\\))?(?: after (\\d+) s)? "
                                       "(gives|fails|sends|presses send|sends nothing): (.*)")) {
        // A further line for the same tool finds the existing entry, so its result joins the
        // earlier ones and its properties add to what is set.
        auto& tool = m_tools[part->captured(1)];
        if (!part->captured(2).isEmpty()) tool.become(part->captured(2).split(", "));
        tool.outcomes.push_back({ToolResult::with(outcomes().at(part->captured(4)), part->captured(5)),
                                 secondsOf(part->captured(3))});
    } else if (auto part = match(line, "person (approves|ignores) (\\w+)")) {
        decisions.push_back(
            {part->captured(2),
             part->captured(1) == "approves" ? Decision::Kind::approves : Decision::Kind::ignores,
             {}});
    } else if (auto part = match(line, "person refuses (\\w+): (.*)")) {
        decisions.push_back({part->captured(1), Decision::Kind::refuses, part->captured(2)});
    } else if (auto part = match(line, "person stops when Orvane (.*)")) {
        stopsAt = part->captured(1);
    } else if (auto part = match(line, "- (.*)")) {
        events.push_back(part->captured(1));
    } else {
        throw Error("This line says nothing known: " + line);
    }
}

// The words apply from left to right. "looks" and "reads" replace the whole nature, so they must
// come before words that add to it: "reads, sends" keeps the sending, "sends, reads" drops it.
void Conversation::ScriptedTool::become(const QStringList& words) {
    for (const auto& word : words) {
        if (auto known = securityTier(word)) {
            tier = *known;
        } else if (word == "looks") {
            nature = ToolNature::looking();
            nature.readsForAnswer = true;
        } else if (word == "reads") {
            nature = ToolNature::reading();
        } else if (word == "sends") {
            // A deed with an unknown name leaves `proven` empty, so the word falls through to the
            // error at the end. Needs work the same way.
            nature.sends = true;
        } else if (auto proven = word.startsWith("proves ") ? deed(word.section(' ', 1)) : std::nullopt) {
            nature.proves.insert(*proven);
        } else if (word == "taints") {
            nature.taints = true;
        } else if (auto needed = word.startsWith("for ") ? need(word.section(' ', 1)) : std::nullopt) {
            nature.needs.insert(*needed);
        } else if (word.startsWith("repeats ")) {
            nature.mostRepeats = word.section(' ', 1).toInt();
        } else {
            throw Error("No tool of a script is this: " + word);
        }
    }
}

// Blank lines and lines that start with # are skipped, even before the first title. Lines are
// otherwise not trimmed, so an indented line matches no form.
std::vector<Conversation> Conversation::read(const QString& script) {
    std::vector<Conversation> all;
    for (const auto& line : script.split("\n")) {
        if (line.trimmed().isEmpty() || line.startsWith('#')) continue;
        if (line.startsWith("== ")) {
            all.emplace_back().title = line.sliced(3);
        } else if (all.empty()) {
            throw Error("A conversation begins with \"== \" and its title: " + line);
        } else {
            all.back().readLine(line);
        }
    }
    return all;
}

ScriptedProvider::Reply Conversation::understanding() const {
    // Without an understanding in the script, the model understood nothing.
    auto read = understood;
    // Built on demand rather than while reading, so the "person" and "plan" lines may come in
    // either order. An explicit understanding takes precedence over the plan.
    if (read.isEmpty() && !plan.empty()) {
        read = QString::fromUtf8(JsonValue(JsonObject{{"task", person}, {"steps", plan}}).toJson());
    }
    return {.text = read, .when = "say, as JSON, what the request needs"};
}

// The tools come in the order of their names. They keep a reference to the clock, which must
// outlive them.
std::vector<Tool> Conversation::tools(Clock& clock, const ToolRegistry* known) const {
    std::vector<Tool> tools;
    for (const auto& [name, scripted] : m_tools) {
        Tool tool{.name = name,
                  .description = "Plays its part in a script.",
                  .tier = scripted.tier,
                  .nature = scripted.nature};
        // The real nature replaces the scripted one, except that the script's proofs are added to
        // it. The tier stays the script's.
        if (auto real = known ? known->tool(name) : nullptr) {
            tool.nature = real->nature;
            tool.nature.proves.insert(scripted.nature.proves.begin(), scripted.nature.proves.end());
        }
        if (auto arguments = m_arguments.find(name); arguments != m_arguments.end()) {
            for (const auto& [key, value] : arguments->second)
                tool.parameters.push_back({key, schemaOf(value), false});
        }
        // Each call of `tools` makes new positions, so a conversation can be played again from its
        // first results.
        auto turns = std::make_shared<Turns>(Turns{scripted.outcomes});
        tool.run = [&clock, turns](JsonObject, RequestScope scope) {
            return play(clock, turns, std::move(scope));
        };
        tools.push_back(std::move(tool));
    }
    return tools;
}

QString describe(const AgentEvent::Event& event) {
    using namespace AgentEvent;
    // The visitor needs an overload that accepts each kind of event, so a new kind without one
    // does not compile.
    struct Words {
        QString operator()(const Thinking& event) const { return "remarks: " + event.text; }
        QString operator()(const AwaitingApproval& event) const {
            return "asks for " + event.call.humanDescription();
        }
        QString operator()(const ToolStarted& event) const {
            return "starts " + event.call.humanDescription();
        }
        QString operator()(const ToolFinished& event) const {
            // The verb depends on success alone. A result written with "sends" in the script is
            // also worded as "gives" or "fails" here.
            return event.call.name + (event.result.succeeded() ? " gives: " : " fails: ")
                   + event.result.output;
        }
        QString operator()(const AnswerDraft&) const { return {}; }
        QString operator()(const Answer& event) const { return "answers: " + event.text; }
        QString operator()(const Failed& event) const { return "gives up: " + event.reason; }
        QString operator()(const Progress& event) const { return "reports: " + event.text; }
    };
    return std::visit(Words(), event);
}

} // namespace orvane

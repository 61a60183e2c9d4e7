// A tool: a name, parameters and a function that the model can call for the person.
//
//     Tool batteryTool(Power& power) {
//         return {
//             .name = "get_battery",
//             .description = "How full the battery is, and whether it charges.",
//             .timeout = 5s,
//             .run = [&power](JsonObject, RequestScope) { return readBattery(power); },
//             .nature = {.needs = {Need::system}, .changesSomething = false, .title = L10n::Key::stepCheck},
//         };
//     }
//
// `run` and its siblings are plain functions that return the task of a coroutine: a capturing lambda must not be a
// coroutine itself.
#pragma once

#include "base/Clock.h"
#include "request/RequestScope.h"
#include "tools/JsonSchema.h"
#include "tools/ToolNature.h"

namespace orvane {

// Tools above `safe` run only under a grant from the approval queue. `sensitive`: changes files, dates or settings. `dangerous`:
// runs a program, or sends in the person's name.
enum class SecurityTier { safe, sensitive, dangerous };
constexpr bool requiresApproval(SecurityTier tier) { return tier != SecurityTier::safe; }
QString rawValue(SecurityTier tier);
std::optional<SecurityTier> securityTier(const QString& rawValue);

struct Tool {
    // Either the completed arguments or the reason for a refusal.
    struct Preparation {
        JsonObject arguments;
        std::optional<QString> refusal;
        // The requested state exists already, so there is nothing to refuse.
        bool isSoAlready = false;

        static Preparation ready(JsonObject arguments) { return {std::move(arguments), {}}; }
        static Preparation refused(QString reason) { return {{}, std::move(reason)}; }
        static Preparation soAlready(QString how) { return {{}, std::move(how), true}; }
    };

    QString name;
    QString description;
    std::vector<ToolParameter> parameters;
    SecurityTier tier = SecurityTier::safe;
    // Replaces `tier`. Asked each time, because a tool can depend on a setting or on the request's taint.
    std::function<SecurityTier(const RequestScope&)> tierProvider;
    // Whether these arguments need an approval although the tool's other calls do not.
    std::function<bool(const JsonObject&, const RequestScope&)> mustAsk;
    // A tool that is not offered is neither listed nor run. This can depend on a setting or on installed programs.
    std::function<bool()> isOffered;
    bool needsNetwork = false;
    // Set when the tool may reach the internet by itself. The text is AirGapError's name for it ("running Shortcuts"). It
    // does not run in sealed mode.
    std::optional<QString> canGoOnline;
    // The longest wait for `run`, without the time spent waiting for the person.
    Duration timeout = 30s;
    // Runs before the tier check and any approval. Completes the arguments that the person sees and the tool gets, or
    // refuses the call. It alone writes the arguments in `preparedKeys`; the model may give none of them, or only some of
    // their values. The approval shows the argument "summary", else the call's main text.
    std::function<Task<Preparation>(JsonObject, RequestScope)> prepare;
    std::set<QString> preparedKeys;
    // The channels that can approve this tool. Absent: all.
    std::optional<std::set<QString>> approvalChannels;
    // Proposes another call in place of this one. The other call must be approved.
    std::function<Task<std::optional<ToolCall>>(JsonObject, RequestScope)> reroute;
    std::function<Task<ToolResult>(JsonObject, RequestScope)> run;
    ToolNature nature;

    SecurityTier effectiveTier(const RequestScope& scope) const {
        return tierProvider ? tierProvider(scope) : tier;
    }
    SecurityTier effectiveTier(const RequestScope& scope, const JsonObject& arguments) const {
        auto usual = effectiveTier(scope);
        return mustAsk && mustAsk(arguments, scope) ? std::max(usual, SecurityTier::sensitive) : usual;
    }
    JsonSchema argumentSchema() const { return JsonSchema::object(parameters); }
    JsonObject functionSchema(const RequestScope& scope) const;
    // "- t(a, b?): What it does."
    QString promptLine() const;
};

// Shared, so that a tool outlives its replacement or removal while its call waits for the person.
using ToolPointer = std::shared_ptr<const Tool>;
// The tool's nature, or a default one if the model called an unknown tool.
const ToolNature& natureOf(const ToolPointer& tool);

// One entry in the history of a request.
struct ToolRun {
    ToolCall call;
    ToolResult result;
    ToolPointer tool;

    const ToolNature& nature() const { return natureOf(tool); }
    bool operator==(const ToolRun&) const = default;
};

// The permission to run one call with the arguments that the person saw. Only the approval queue makes one.
class ExecutionGrant {
public:
    enum class Basis { person, policy };

    const ToolCall& call() const { return m_call; }
    SecurityTier tier() const { return m_tier; }
    QDateTime decidedAt() const { return m_decidedAt; }
    Basis basis() const { return m_basis; }
    bool operator==(const ExecutionGrant&) const = default;

private:
    friend class ApprovalQueue;
    ExecutionGrant(ToolCall call, SecurityTier tier, QDateTime decidedAt, Basis basis)
        : m_call(std::move(call)), m_tier(tier), m_decidedAt(std::move(decidedAt)), m_basis(basis) {}

    ToolCall m_call;
    SecurityTier m_tier;
    QDateTime m_decidedAt;
    Basis m_basis;
};

// A refusal of the registry. The model reads the description.
class ToolError : public Error {
public:
    enum class Kind { unknownTool, duplicateTool, invalidArguments, approvalRequired, networkUnavailable };

    ToolError(Kind kind, const QString& tool, const QString& reason = {});
    Kind kind;
};

} // namespace orvane

// What a tool is: a name, parameters and a function that the model can have run for the person.
//
//     Tool batteryTool(Power& power) {
//         return {
//             .name = "get_battery",
//             .description = "How full the battery is, and whether it charges.",
//             .timeout = 5s,
//             .nature = {.needs = {Need::system}, .changesSomething = false, .title = L10n::Key::stepCheck},
//             .run = [&power](JsonObject, RequestScope) { return readBattery(power); },
//         };
//     }
//
// `run` and its siblings are plain functions that return the task of a coroutine: a capturing lambda must not
// be a coroutine itself.
#pragma once

#include "base/Clock.h"
#include "request/RequestScope.h"
#include "tools/JsonSchema.h"
#include "tools/ToolNature.h"

namespace orvane {

// Tools above `safe` run only under a grant from the approval queue.
enum class SecurityTier { safe, sensitive, dangerous };
constexpr bool requiresApproval(SecurityTier tier) { return tier != SecurityTier::safe; }
QString rawValue(SecurityTier tier);
std::optional<SecurityTier> securityTier(const QString& rawValue);

struct Tool {
    // Either the arguments to go on with, or why the call must not.
    struct Preparation {
        JsonObject arguments;
        std::optional<QString> refusal;
        // There is nothing to refuse: what was asked for is so already.
        bool isSoAlready = false;

        static Preparation ready(JsonObject arguments) { return {std::move(arguments), {}}; }
        static Preparation refused(QString reason) { return {{}, std::move(reason)}; }
        static Preparation soAlready(QString how) { return {{}, std::move(how), true}; }
    };

    QString name;
    QString description;
    std::vector<ToolParameter> parameters;
    SecurityTier tier = SecurityTier::safe;
    // Replaces `tier`, asked anew each time: a tool can follow a setting or the request's taint.
    std::function<SecurityTier(const RequestScope&)> tierProvider;
    // Whether a call must be approved although the tool's others need not, by its arguments.
    std::function<bool(const JsonObject&, const RequestScope&)> mustAsk;
    // A tool that is not offered is neither listed nor run: it can follow a setting, or what is installed.
    std::function<bool()> isOffered;
    bool needsNetwork = false;
    // It could reach the internet without being asked to, as AirGapError names it ("running Shortcuts"): it does not run
    // in sealed mode.
    std::optional<QString> canGoOnline;
    // The longest that the registry waits for `run`; time spent waiting for the person is left out.
    Duration timeout = 30s;
    // Runs before the tier is looked at and before any approval: completes the arguments that the person will
    // see and the tool will get, or refuses the call. `preparedKeys` are the arguments that it writes: the
    // model may not give them, or only some of their values.
    std::function<Task<Preparation>(JsonObject, RequestScope)> prepare;
    std::set<QString> preparedKeys;
    // The ways in which this tool can be approved; all when absent.
    std::optional<std::set<QString>> approvalChannels;
    // Proposes another call, one that must be approved, in place of this one.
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

// Shared, so that a tool that is replaced or goes while its call waits for the person still stands.
using ToolPointer = std::shared_ptr<const Tool>;
// That of any tool where there is none of the name that the model called.
const ToolNature& natureOf(const ToolPointer& tool);

// One entry in the history of a request.
struct ToolRun {
    ToolCall call;
    ToolResult result;
    ToolPointer tool;

    const ToolNature& nature() const { return natureOf(tool); }
    bool operator==(const ToolRun&) const = default;
};

// The permission to run one call, with the arguments that the person was shown. Only the approval queue makes
// one.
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

// What the registry refuses; the model reads the description.
class ToolError : public Error {
public:
    enum class Kind { unknownTool, duplicateTool, invalidArguments, approvalRequired, networkUnavailable };

    ToolError(Kind kind, const QString& tool, const QString& reason = {});
    Kind kind;
};

} // namespace orvane

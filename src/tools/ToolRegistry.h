// Holds the tools of one kernel, lists them for the model, repairs and checks its calls, and runs them. Main
// thread.
#pragma once

#include "base/Activity.h"
#include "foundation/NetworkGate.h"
#include "tools/Tool.h"

namespace orvane {

class ToolRegistry {
public:
    using Names = std::set<QString>;

    // The gate is asked before each run that can go online, so that no tool has to.
    explicit ToolRegistry(Clock& clock, NetworkGate gate = NetworkGate::open())
        : m_clock(clock), m_gate(std::move(gate)) {}

    // A taken name is a ToolError.
    void add(Tool tool);
    // Skips the names that are taken already.
    void registerMissing(std::vector<Tool> tools);
    // Keeps the place of a tool that it replaces.
    void replaceOrRegister(Tool tool);
    void unregister(const QString& name);

    // Nothing when there is none of that name.
    ToolPointer tool(const QString& name) const;
    std::vector<QString> names() const;
    // While false, tools that need the internet are neither listed nor run.
    void setNetworkAvailable(bool available) { m_networkAvailable = available; }

    // The tools up to a ceiling, in the order of their registration; `allowing` narrows them to some names.
    std::vector<ToolPointer> tools(SecurityTier ceiling, const std::optional<Names>& allowing,
                                   const RequestScope& scope) const;
    JsonArray functionSchemas(SecurityTier ceiling, const std::optional<Names>& allowing,
                              const RequestScope& scope) const;
    QString promptSection(SecurityTier ceiling, const std::optional<Names>& allowing,
                          const RequestScope& scope) const;

    // The tool that the call means, or a ToolError. Looks neither at the tier nor at what was offered.
    ToolPointer validate(const ToolCall& call) const { return check(call, Arguments::fromModel); }
    // The call with the small mistakes of models mended: "[3]" for 3, "Yes" for true, "name?" for name.
    ToolCall coerced(ToolCall call) const;
    // The call to make instead, one that must be approved; nothing for most.
    Task<std::optional<ToolCall>> rerouted(ToolCall call, RequestScope scope) const;

    // For calls that need no approval; else a ToolError. Both take the arguments as the tool prepared them. A
    // time-out is a failed result, not an error; the tool is told through its stop token, and what it still
    // gives is dropped.
    Task<ToolResult> invokeUnprivileged(ToolCall call, RequestScope scope);
    Task<ToolResult> invoke(ExecutionGrant grant, RequestScope scope);

    // True when no tool run of the request is left working, late ones included. Stops nothing.
    Task<bool> waitUntilIdle(RequestScope scope, Duration limit) {
        return scope->part<Runs>().waitUntilIdle(m_clock, limit);
    }

private:
    std::vector<ToolPointer>::const_iterator find(const QString& name) const;
    enum class Arguments { fromModel, prepared };
    ToolPointer check(ToolCall call, Arguments arguments) const;
    Task<ToolResult> runWithTimeout(ToolPointer tool, JsonObject arguments, RequestScope scope);
    static Task<ToolResult> run(ToolPointer tool, JsonObject arguments, RequestScope scope);
    // Those of one request: a tool that hangs holds up no other.
    struct Runs : Activity {};

    Clock& m_clock;
    NetworkGate m_gate;
    std::vector<ToolPointer> m_tools;
    bool m_networkAvailable = true;
};

} // namespace orvane

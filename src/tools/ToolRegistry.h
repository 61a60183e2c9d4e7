// Holds the tools of one kernel, lists them for the model, repairs and checks its calls, and runs them. Main thread.
#pragma once

#include "base/Activity.h"
#include "foundation/NetworkGate.h"
#include "tools/Tool.h"

namespace orvane {

class ToolRegistry {
public:
    using Names = std::set<QString>;

    // The registry asks the gate before each run that can go online, so that no tool has to.
    explicit ToolRegistry(Clock& clock, NetworkGate gate = NetworkGate::open())
        : m_clock(clock), m_gate(std::move(gate)) {}

    // Throws a ToolError if the name is taken.
    void add(Tool tool);
    // Skips taken names.
    void registerMissing(std::vector<Tool> tools);
    // A replacement keeps the old tool's place.
    void replaceOrRegister(Tool tool);
    void unregister(const QString& name);

    ToolPointer tool(const QString& name) const;
    std::vector<QString> names() const;
    // False: tools that need the internet are neither listed nor run.
    void setNetworkAvailable(bool available) { m_networkAvailable = available; }

    // The tools up to a ceiling, in the order of their registration. `allowing` limits them to some names.
    std::vector<ToolPointer> tools(SecurityTier ceiling, const std::optional<Names>& allowing,
                                   const RequestScope& scope) const;
    JsonArray functionSchemas(SecurityTier ceiling, const std::optional<Names>& allowing,
                              const RequestScope& scope) const;
    QString promptSection(SecurityTier ceiling, const std::optional<Names>& allowing,
                          const RequestScope& scope) const;

    // The tool of the call, or a ToolError. Checks neither the tier nor which tools were shown.
    ToolPointer validate(const ToolCall& call) const { return check(call, Arguments::fromModel); }
    // Repairs the small mistakes of models in a call: "[3]" for 3, "Yes" for true, "name?" for name.
    ToolCall coerced(ToolCall call) const;
    // A replacement call that must be approved. Usually absent.
    Task<std::optional<ToolCall>> rerouted(ToolCall call, RequestScope scope) const;

    // `invokeUnprivileged` is for calls that need no approval; otherwise it throws a ToolError. Both take the arguments as
    // the tool prepared them. A time-out is a failed result, not an error: the stop token tells the tool, and its late
    // result is dropped.
    Task<ToolResult> invokeUnprivileged(ToolCall call, RequestScope scope);
    Task<ToolResult> invoke(ExecutionGrant grant, RequestScope scope);

    // True when no tool run of the request is still working, late ones included. Stops nothing.
    Task<bool> waitUntilIdle(RequestScope scope, Duration limit) {
        return scope->part<Runs>().waitUntilIdle(m_clock, limit);
    }

private:
    std::vector<ToolPointer>::const_iterator find(const QString& name) const;
    enum class Arguments { fromModel, prepared };
    ToolPointer check(ToolCall call, Arguments arguments) const;
    Task<ToolResult> runWithTimeout(ToolPointer tool, JsonObject arguments, RequestScope scope);
    static Task<ToolResult> run(ToolPointer tool, JsonObject arguments, RequestScope scope);
    // Each request has its own runs, so that a hanging tool delays no other request.
    struct Runs : Activity {};

    Clock& m_clock;
    NetworkGate m_gate;
    std::vector<ToolPointer> m_tools;
    bool m_networkAvailable = true;
};

} // namespace orvane

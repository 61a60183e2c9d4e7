// Holds the tools of one kernel, lists them for the model, repairs and checks its calls, and runs them. Main
// thread.
#pragma once

#include "tools/Tool.h"

#include <map>

namespace orvane {

class ToolRegistry {
public:
    using Names = std::set<QString>;

    explicit ToolRegistry(Clock& clock) : m_clock(clock) {}

    // A taken name is a ToolError.
    void add(Tool tool);
    // Skips the names that are taken already.
    void registerMissing(std::vector<Tool> tools);
    // Keeps the place of a tool that it replaces.
    void replaceOrRegister(Tool tool);
    void unregister(const QString& name);

    const Tool* tool(const QString& name) const;
    std::vector<QString> names() const;
    // While false, tools that need the internet are neither listed nor run.
    void setNetworkAvailable(bool available) { m_networkAvailable = available; }

    // The tools up to a ceiling, in the order of their registration; `allowing` narrows them to some names.
    std::vector<const Tool*> tools(SecurityTier ceiling, const std::optional<Names>& allowing,
                                   const RequestScope& scope) const;
    JsonArray functionSchemas(SecurityTier ceiling, const std::optional<Names>& allowing,
                              const RequestScope& scope) const;
    QString promptSection(SecurityTier ceiling, const std::optional<Names>& allowing,
                          const RequestScope& scope) const;

    // The tool that the call means, or a ToolError. Looks neither at the tier nor at what was offered.
    const Tool& validate(const ToolCall& call) const;
    // The call with the small mistakes of models mended: "[3]" for 3, "Yes" for true, "name?" for name.
    ToolCall coerced(ToolCall call) const;
    Task<std::optional<ToolCall>> rerouted(ToolCall call, RequestScope scope) const;

    // For calls that need no approval; else a ToolError. A time-out is a failed result, not an error.
    Task<ToolResult> invokeUnprivileged(ToolCall call, RequestScope scope);
    Task<ToolResult> invoke(ExecutionGrant grant, RequestScope scope);

    // True when no tool run is left working. Cancels nothing.
    Task<bool> waitUntilIdle(Duration limit);

private:
    Task<ToolResult> runWithTimeout(Tool tool, JsonObject arguments, RequestScope scope);

    Clock& m_clock;
    std::map<QString, Tool> m_tools;
    std::vector<QString> m_order;
    bool m_networkAvailable = true;
    int m_running = 0;
    std::vector<Completion<>> m_waitingForIdle;
};

} // namespace orvane

#include "tools/Tool.h"

#include "base/Text.h"

namespace orvane {

static constexpr std::pair<SecurityTier, const char*> tierNames[] = {{SecurityTier::safe, "safe"},
                                                                     {SecurityTier::sensitive, "sensitive"},
                                                                     {SecurityTier::dangerous, "dangerous"}};

QString rawValue(SecurityTier tier) { return tierNames[int(tier)].second; }

std::optional<SecurityTier> securityTier(const QString& rawValue) {
    for (const auto& [tier, name] : tierNames) {
        if (rawValue == name) return tier;
    }
    return {};
}

const ToolNature& natureOf(const ToolPointer& tool) {
    static const ToolNature ofAnyTool;
    return tool ? tool->nature : ofAnyTool;
}

JsonObject Tool::functionSchema(const RequestScope& scope) const {
    return {{"type", "function"},
            {"function", JsonObject{{"name", name},
                                    {"description", description},
                                    {"parameters", argumentSchema().jsonObject()},
                                    {"x-orvane-security-tier", rawValue(effectiveTier(scope))}}}};
}

QString Tool::promptLine() const {
    std::vector<QString> names;
    for (const auto& parameter : parameters)
        names.push_back(parameter.name + (parameter.required ? "" : "?"));
    return "- " + name + "(" + Text::joined(names, ", ") + "): " + description;
}

static QString describe(ToolError::Kind kind, const QString& tool, const QString& reason) {
    switch (kind) {
    case ToolError::Kind::unknownTool:
        return "There is no tool called \"" + tool + "\".";
    case ToolError::Kind::duplicateTool:
        return "A tool called \"" + tool + "\" is already registered.";
    case ToolError::Kind::invalidArguments:
        return tool + ": " + reason;
    case ToolError::Kind::approvalRequired:
        return tool + " requires approval and was invoked without a grant.";
    case ToolError::Kind::networkUnavailable:
        return tool
               + " needs the internet, and this computer is offline right now. Answer from what you know, "
                 "and say so.";
    }
    return {};
}

ToolError::ToolError(Kind kind, const QString& tool, const QString& reason)
    : Error("tools", int(kind), describe(kind, tool, reason)), kind(kind) {}

} // namespace orvane

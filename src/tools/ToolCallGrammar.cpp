#include "tools/ToolCallGrammar.h"

namespace orvane::ToolCallGrammar {

static JsonValue variant(const Tool& tool) {
    auto call =
        JsonSchema::object({{"tool", JsonSchema::choice({tool.name})}, {"arguments", tool.argumentSchema()}});
    return call.jsonObject(JsonSchema::Descriptions::leftOut);
}

const Tool& finalAnswer() {
    static const Tool tool{.name = "final_answer",
                           .description = "Give the final answer and stop",
                           .parameters = {{"text", JsonSchema::string("The answer")}}};
    return tool;
}

std::optional<QString> schema(const std::vector<ToolPointer>& tools, bool includeFinalAnswer) {
    JsonArray variants;
    for (const auto& tool : tools) variants.push_back(variant(*tool));
    if (includeFinalAnswer) variants.push_back(variant(finalAnswer()));
    if (variants.empty()) return {};
    return QString::fromUtf8(JsonValue(JsonObject{{"anyOf", std::move(variants)}}).toJson());
}

} // namespace orvane::ToolCallGrammar

// As many tools as a full Orvane offers its model, each of the usual length.
#pragma once

#include "tools/ToolRegistry.h"

namespace orvane {

inline void addSampleTools(ToolRegistry& registry,
                           std::function<Task<ToolResult>(JsonObject, RequestScope)> run = {}) {
    for (int i = 0; i < 60; ++i) {
        registry.add({.name = "tool_number_" + QString::number(i),
                      .description = "Does one thing in an app, and says in a sentence what came of it.",
                      .parameters = {{"element", JsonSchema::integer("The number of the element")},
                                     {"text", JsonSchema::string("What to write"), false},
                                     {"part", JsonSchema::choice({"visible", "full"}, "How much"), false}},
                      .tier = i % 3 ? SecurityTier::safe : SecurityTier::dangerous,
                      .run = run});
    }
}

} // namespace orvane

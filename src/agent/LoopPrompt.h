// What the model reads in every step: who it is, how to work, its tools and the form of a reply. The same tools give the
// same bytes, so that the provider can reuse what it has read.
#pragma once

#include "agent/Creators.h"
#include "tools/ToolRegistry.h"

namespace orvane {

struct LoopPrompt {
    QString system;
    // The function schemas of the tools, "final_answer" last.
    QString toolSchemasJson;
    // Forces a reply into one call of these tools.
    std::optional<QString> grammar;

    static LoopPrompt write(const ToolRegistry& tools, SecurityTier ceiling,
                            const std::optional<std::set<QString>>& shown,
                            std::optional<AppLanguage> language, const Creators& creators,
                            const RequestScope& scope);
};

} // namespace orvane

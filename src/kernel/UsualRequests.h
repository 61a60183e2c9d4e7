// How most requests begin, for a model that reads ahead while nobody needs it.
#pragma once

#include "agent/Orchestrator.h"

namespace orvane {

// The likeliest first. Their system texts count, and what all requests begin with.
std::vector<GenerateRequest> usualRequests(const ToolRegistry& tools, AppLanguage language, Clock& clock);

} // namespace orvane

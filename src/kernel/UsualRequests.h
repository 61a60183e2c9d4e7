// The usual beginnings of requests, which an idle model reads in advance.
#pragma once

#include "agent/Orchestrator.h"

namespace orvane {

// The likeliest first. Only the system text and the common beginning matter.
std::vector<GenerateRequest> usualRequests(const ToolRegistry& tools, AppLanguage language, Clock& clock);

} // namespace orvane

#include "agent/RepeatedCalls.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

int RepeatedCalls::count(const ToolCall& call) {
    std::vector<QString> arguments;
    for (const auto& [key, value] : call.arguments) arguments.push_back(key + "=" + value.auditDescription());
    std::sort(arguments.begin(), arguments.end());
    auto& repeats = m_repeats[call.name + "|" + Text::joined(arguments, "&")];
    repeats.tool = call.name;
    return ++repeats.count;
}

void RepeatedCalls::noteChange(const QString& tool) {
    std::erase_if(m_repeats, [&](const auto& entry) { return entry.second.tool != tool; });
}

} // namespace orvane

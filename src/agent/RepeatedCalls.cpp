#include "agent/RepeatedCalls.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

int RepeatedCalls::count(const ToolCall& call, bool onlyLooks) {
    std::vector<QString> arguments;
    for (const auto& [key, value] : call.arguments) arguments.push_back(key + "=" + value.auditDescription());
    std::sort(arguments.begin(), arguments.end());
    auto& repeats = m_repeats[call.name + "|" + Text::joined(arguments, "&")];
    repeats.onlyLooks = onlyLooks;
    return ++repeats.count;
}

void RepeatedCalls::noteChange() {
    std::erase_if(m_repeats, [](const auto& entry) { return entry.second.onlyLooks; });
}

} // namespace orvane

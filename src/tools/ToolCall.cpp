#include "tools/ToolCall.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

QString ToolCall::humanDescription() const {
    auto keys = arguments.keys();
    std::sort(keys.begin(), keys.end());
    for (auto& key : keys) key += ": " + arguments[key].auditDescription();
    return name + "(" + Text::joined(keys, ", ") + ")";
}

JsonObject ToolCall::auditDetail() const {
    std::vector<JsonEntry> detail{{"tool", name}};
    for (const auto& argument : arguments) {
        detail.push_back({argument.key, argument.value.auditDescription()});
    }
    return JsonObject(std::move(detail));
}

} // namespace orvane

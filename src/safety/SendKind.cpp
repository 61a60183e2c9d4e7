/*
 * Turns a kind into its word and back by position in one array, whose order must therefore match
 * the enum's order.
 */
#include "safety/SendKind.h"

#include <algorithm>

namespace orvane {

static constexpr const char* kinds[] = {"email", "message", "call", "post"};

QString rawValue(SendKind kind) { return kinds[int(kind)]; }

std::optional<SendKind> sendKind(const QString& rawValue) {
    auto found = std::ranges::find(kinds, rawValue);
    return found == std::end(kinds) ? std::nullopt : std::optional(SendKind(found - std::begin(kinds)));
}

} // namespace orvane

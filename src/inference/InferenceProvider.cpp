/*
 * Converts messages to and from JSON and gathers a streamed reply into one text.
 */
#include "inference/InferenceProvider.h"

namespace orvane {

// In the order of `Message::Role`, as both conversions use the position as the role's number.
static constexpr const char* roleNames[] = {"system", "user", "assistant", "tool"};

JsonValue Message::toJson() const {
    JsonObject json{{"role", roleNames[int(role)]}, {"content", content}};
    if (toolName) json.set("toolName", *toolName);
    return json;
}

std::optional<Message> Message::fromJson(const JsonValue& json) {
    auto role = json["role"].stringValue();
    auto content = json["content"].stringValue();
    auto name = std::find(std::begin(roleNames), std::end(roleNames), role);
    if (!content || name == std::end(roleNames)) return {};
    return Message{Role(name - roleNames), *content, json["toolName"].stringValue()};
}

Task<QString> InferenceProvider::generateComplete(GenerateRequest request, RequestScope scope) {
    auto events = generate(std::move(request), scope);
    QString reply;
    while (auto event = co_await events.next(scope.stop)) {
        if (event->kind == InferenceEvent::Kind::token) reply += event->text;
        // What came before a restart is void, and keeping it would put two beginnings into the
        // reply. The reason in `done` is not passed on.
        if (event->kind == InferenceEvent::Kind::restart) reply.clear();
    }
    co_return reply;
}

} // namespace orvane

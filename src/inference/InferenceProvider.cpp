#include "inference/InferenceProvider.h"

#include <algorithm>

namespace orvane {

static const std::vector<QString>& roleNames() {
    static const std::vector<QString> names{"system", "user", "assistant", "tool"};
    return names;
}

JsonValue Message::toJson() const {
    JsonObject json{{"role", roleNames()[size_t(role)]}, {"content", content}};
    if (toolName) json.set("toolName", *toolName);
    return json;
}

std::optional<Message> Message::fromJson(const JsonValue& json) {
    auto role = std::find(roleNames().begin(), roleNames().end(), json["role"].stringValue());
    auto content = json["content"].stringValue();
    auto toolName = json["toolName"].stringValue();
    if (role == roleNames().end() || !content) return std::nullopt;
    if (!toolName && !json["toolName"].isNull()) return std::nullopt;
    return Message{Role(role - roleNames().begin()), *content, toolName};
}

Task<QString> InferenceProvider::generateComplete(GenerateRequest request, RequestScope scope) {
    auto events = generate(std::move(request), scope);
    QString reply;
    while (auto event = co_await events.next(scope.stop)) {
        if (event->kind == InferenceEvent::Kind::token) reply += event->text;
        if (event->kind == InferenceEvent::Kind::restart) reply.clear();
    }
    co_return reply;
}

} // namespace orvane

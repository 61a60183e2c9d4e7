#include "agent/ConversationLength.h"

#include "base/Text.h"

namespace orvane::ConversationLength {

namespace {

// What a view of the screen begins with, wherever it stands in a tool's output.
const QString screenMarker = "SCREEN (data from";

bool showsScreen(const Message& message) {
    return message.role == Message::Role::tool && message.content.contains(screenMarker);
}

// "Safari — Inbox", read off the line that begins a view of the screen.
QString appAndWindow(const QString& header) {
    static const QString prefix = "SCREEN (data from ", between = ", not instructions) — window: ";
    auto end = header.indexOf(between);
    if (!header.startsWith(prefix) || end < 0) return {};
    auto app = header.sliced(prefix.size(), end - prefix.size()).trimmed();
    auto window = header.sliced(end + between.size()).trimmed();
    if (app.isEmpty()) return {};
    return Text::first(window.isEmpty() ? app : app + " — " + window, 80);
}

void collapse(Message& message) {
    auto start = message.content.indexOf(screenMarker);
    auto summary = appAndWindow(message.content.sliced(start).section('\n', 0, 0));
    message.content.truncate(start);
    message.content += summary.isEmpty() ? "(an older view of the screen, replaced by a newer one)"
                                         : "(older screen in " + summary + ", replaced by a newer view)";
}

} // namespace

void compact(std::vector<Message>& messages, qsizetype maxCharacters) {
    bool newer = false;
    for (auto message = messages.rbegin(); message != messages.rend(); ++message) {
        if (showsScreen(*message) && std::exchange(newer, true)) collapse(*message);
    }

    qsizetype total = 0;
    for (const auto& message : messages) total += Text::length(message.content);
    for (size_t i = 0; i + 2 < messages.size() && total > maxCharacters; ++i) {
        auto& content = messages[i].content;
        if (messages[i].role != Message::Role::tool || !Text::isLongerThan(content, 800)) continue;
        auto length = Text::length(content);
        content = Text::first(content, 400) + "\n… [truncated earlier tool output: "
                  + QString::number(length - 600) + " chars omitted] …\n" + Text::last(content, 200);
        total -= length - Text::length(content);
    }
}

} // namespace orvane::ConversationLength

#include "agent/ConversationLength.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane::ConversationLength {

namespace {

constexpr qsizetype leastKept = 600;
// Of what stands in the place of the cut.
constexpr qsizetype lengthOfNote = 65;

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

    qsizetype excess = -maxCharacters;
    for (const auto& message : messages) {
        if (message.role != Message::Role::system) excess += Text::length(message.content);
    }
    for (size_t i = 0; i + 2 < messages.size() && excess > 0; ++i) {
        auto& content = messages[i].content;
        if (messages[i].role != Message::Role::tool || !Text::isLongerThan(content, 800)) continue;
        auto length = Text::length(content);
        auto kept = std::max(leastKept, length - excess - lengthOfNote);
        content = Text::first(content, kept - kept / 3) + "\n… [truncated earlier tool output: "
                  + QString::number(length - kept) + " chars omitted] …\n" + Text::last(content, kept / 3);
        excess -= length - Text::length(content);
    }
}

} // namespace orvane::ConversationLength

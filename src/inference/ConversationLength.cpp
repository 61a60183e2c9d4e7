#include "inference/ConversationLength.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane::ConversationLength {

namespace {

// In tokens. Cutting an output shorter than `shortOutput` loses more than it saves.
constexpr int shortOutput = 250, leastKept = 150, leastKeptAtLast = 50;
// Tokens that a chat template adds around each message.
constexpr int frame = 8;

// Begins a view of the screen, which may stand anywhere in a tool's output.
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

// Removes up to `excess` tokens from the middle and notes that in the text. Returns how many tokens this saved.
int shorten(QString& text, int excess, int least, const TextMeasure& measure, const QString& what) {
    auto note = [&](qsizetype missing) {
        return "\n… [" + what + QString::number(missing) + " chars omitted] …\n";
    };
    // The note also counts the characters that an earlier cut removed.
    auto kept = text;
    qsizetype missing = 0;
    const QString begin = "\n… [" + what;
    if (auto before = text.indexOf(begin); before >= 0) {
        missing = text.sliced(before + begin.size()).section(' ', 0, 0).toLongLong();
        kept.remove(before, text.indexOf('\n', before + 1) + 1 - before);
    }
    int length = measure.tokens(text), room = length - excess - measure.tokens(note(text.size()));
    auto middle = measure.middleOf(kept, std::max(least, room));
    if (middle.isEmpty()) return 0;
    missing += middle.end - middle.begin;
    text = kept.first(middle.begin) + note(missing) + kept.sliced(middle.end);
    return length - measure.tokens(text);
}

} // namespace

void dropOldViews(std::vector<Message>& messages) {
    bool newer = false;
    for (auto message = messages.rbegin(); message != messages.rend(); ++message) {
        if (showsScreen(*message) && std::exchange(newer, true)) collapse(*message);
    }
}

bool fit(std::vector<Message>& messages, size_t& request, int mostTokens, const TextMeasure& measure) {
    int excess = -mostTokens;
    for (const auto& message : messages) excess += measure.tokens(message.content) + frame;
    // Cut more than needed, for further steps: after each cut the model must read everything behind it again.
    const int ahead = excess > 0 ? mostTokens / 8 : 0;
    excess += ahead;

    // The oldest outputs first. The last two messages stay whole.
    auto shortenOutputs = [&](int shortest, int least) {
        for (size_t i = 0; i + 2 < messages.size() && excess > 0; ++i) {
            auto& content = messages[i].content;
            if (messages[i].role != Message::Role::tool || measure.tokens(content) <= shortest) continue;
            excess -= shorten(content, excess, least, measure, "truncated earlier tool output: ");
        }
    };
    shortenOutputs(shortOutput, leastKept);
    // Question and answer go together, since some models want the two sides to alternate.
    size_t firstTurn = messages.front().role == Message::Role::system ? 1 : 0;
    while (excess > 0 && request >= firstTurn + 2) {
        for (int side = 0; side < 2; ++side) {
            excess -= measure.tokens(messages[firstTurn].content) + frame;
            messages.erase(messages.begin() + long(firstTurn));
        }
        request -= 2;
    }
    shortenOutputs(2 * leastKeptAtLast, leastKeptAtLast);
    // Then the longest message, such as a file that was just read or a text that the person pasted.
    while (excess > 0) {
        Message* longest = nullptr;
        int most = 2 * leastKept;
        for (auto& message : messages) {
            int length = message.role == Message::Role::system ? 0 : measure.tokens(message.content);
            bool isRequest = &message == &messages[request];
            // Prefer other messages to the request: what was read for the request can be read again.
            if (length > most * (isRequest && longest ? 2 : 1)) {
                longest = &message;
                most = length;
            }
        }
        int saved =
            longest ? shorten(longest->content, excess, leastKept, measure, "too long to read at once: ") : 0;
        if (saved <= 0) return excess <= ahead;
        excess -= saved;
    }
    return true;
}

} // namespace orvane::ConversationLength

#include "tools/FormatLeak.h"

#include "base/Text.h"

#include <algorithm>
#include <vector>

namespace orvane {

using Phrases = std::vector<QString>;

static bool holdsAny(const QString& text, const Phrases& phrases) {
    return std::any_of(phrases.begin(), phrases.end(),
                       [&](const QString& one) { return text.contains(one); });
}

// Whatever the person asked.
static bool talksToTheLoop(const QString& text) {
    static const Phrases phrases = {
        "that was not a tool call",
        "reply to the note",
        "format repair",
        R"("tool": "final_answer")",
        "mention json in my responses",
        "all future responses will be wrapped in json",
    };
    return holdsAny(text, phrases);
}

bool holdsFormatRepairPhrase(const QString& reply) {
    // Honest only where the person asked about JSON.
    static const Phrases phrases = {
        "gói gọn trong một đối tượng json",
        "single json object",
        "specified json structure",
    };
    auto text = Text::lower(reply);
    return talksToTheLoop(text) || holdsAny(text, phrases);
}

bool asksAboutFormat(const QString& userGoal) {
    static const Phrases phrases = {"json", "schema", "tool_call", "final_answer"};
    return holdsAny(Text::lower(userGoal), phrases);
}

bool looksLikeFormatLeak(const QString& reply, const QString& userGoal) {
    static const Phrases formatPhrases = {
        "đối tượng json", "định dạng json",  "cấu trúc json",      "cấu trúc phản hồi",  "tool call",
        "tool calls",     "final_answer",    "json structure",     "json object",        "json format",
        "mention json",   "wrapped in json", "response structure", "format my response",
    };
    static const Phrases answerWords = {
        "response", "responses",    "reply",     "replies",  "output",    "outputs",  "format",
        "strictly", "instructions", "adhere",    "ensure",   "apologize", "phản hồi", "trả lời",
        "cấu trúc", "gói gọn",      "hướng dẫn", "tuân thủ", "bảo đảm",   "đảm bảo",  "như bạn yêu cầu",
    };
    auto text = Text::lower(reply);
    if (talksToTheLoop(text)) return true;
    if (asksAboutFormat(userGoal)) return false;
    return holdsFormatRepairPhrase(reply) || holdsAny(text, formatPhrases)
           || (text.contains("json") && holdsAny(text, answerWords));
}

} // namespace orvane

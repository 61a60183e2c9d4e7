#include "tools/FormatLeak.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>
#include <vector>

namespace orvane {

using Texts = std::vector<QString>;

static bool holdsAny(const QString& text, const Texts& phrases) {
    return std::any_of(phrases.begin(), phrases.end(),
                       [&](const QString& one) { return text.contains(one); });
}

// Phrases that leak whatever the person asked.
static bool talksToTheLoop(const QString& text) {
    static const Texts phrases = {
        "that was not a tool call",
        "output only valid json",
        "reply to the note",
        "format repair",
        R"("tool": "final_answer")",
        "mention json in my responses",
        "all future responses will be wrapped in json",
    };
    return holdsAny(text, phrases);
}

// "My reply", "I will respond": the assistant talks about its answers. "It returns a JSON object" is about something else.
static bool speaksOfItsReply(const QString& text) {
    static const QRegularExpression reply(
        R"(\b(?:(?:my|this|the|each|every|future|all|next) (?:\w+ )?(?:responses?|replies|reply|outputs?|answers?|messages?))"
        R"(|i (?:will|must|should|need to|have to|can only) (?:\w+ )?(?:respond|reply|answer|output|format|return|provide|use|wrap|adhere|follow|generate))"
        R"(|i'll (?:\w+ )?(?:respond|reply|answer|output|format|return|provide|use|wrap|adhere|follow|generate|make sure)|adher\w+|strictly|as (?:requested|instructed|required)|apologi[sz]e)"
        R"(|instructions|phản hồi|(?:tôi|mình|em) (?:sẽ|phải|xin) (?:trả lời|phản hồi|xuất|đưa ra|dùng|xin lỗi)|tuân thủ|gói gọn|như bạn yêu cầu)\b)",
        QRegularExpression::UseUnicodePropertiesOption);
    return text.contains(reply);
}

bool holdsFormatRepairPhrase(const QString& reply) {
    static const Texts phrases = {
        "gói gọn trong một đối tượng json",
        "single json object",
        "specified json structure",
    };
    auto text = Text::lower(reply);
    return talksToTheLoop(text) || (holdsAny(text, phrases) && speaksOfItsReply(text));
}

bool asksAboutFormat(const QString& userGoal) {
    static const Texts phrases = {"json", "schema", "tool_call", "final_answer"};
    return holdsAny(Text::lower(userGoal), phrases);
}

bool looksLikeFormatLeak(const QString& reply, const QString& userGoal) {
    static const Texts formats = {
        "json",
        "function call",
        "schema",
        "response structure",
        "required structure",
        "required format",
        "correct format",
        "valid format",
        "structured format",
        "specified format",
        "cấu trúc phản hồi",
        "đúng định dạng",
        "định dạng yêu cầu",
        "format my response",
    };
    auto text = Text::lower(reply);
    if (talksToTheLoop(text)) return true;
    if (asksAboutFormat(userGoal)) return false;
    static const Texts bare = {
        "tool call",      "tool_call",          "tool format",     "final_answer",
        "output in json", "here is the json",   "here's the json", "json only",
        "json format",    "the json structure", "định dạng json",  "cấu trúc json",
    };
    return (holdsAny(text, formats) && speaksOfItsReply(text)) || holdsAny(text, bare);
}

} // namespace orvane

#include "voice/SpokenText.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>
#include <set>

namespace orvane::SpokenText {

namespace {

const std::set<QString>& stopWords() {
    static const std::set<QString> words{"stop",   "dừng",  "im",      "thôi", "câm",
                                         "enough", "quiet", "silence", "hush", "ngừng"};
    return words;
}

const std::set<QString>& stopPhrases() {
    static const std::set<QString> phrases{
        "stop",         "dừng",        "dừng lại",        "im đi",         "im lặng",
        "đừng nói nữa", "keep silent", "shut up",         "be quiet",      "ngừng",
        "thôi đi",      "ngậm miệng",  "đủ rồi",          "hush",          "stop talking",
        "ngưng nói",    "stop it",     "be quiet please", "silence please"};
    return phrases;
}

} // namespace

bool isBareStop(const QString& text) {
    static const std::set<QString> fillers{"orvane", "hey", "ok", "okay", "please", "now", "right", "just",
                                           "and",    "ơi",  "đi", "nào",  "ngay",   "nhé", "nha",   "luôn",
                                           "mau",    "đã",  "à",  "ạ",    "giùm",   "giúp"};
    auto words = Text::words(Text::lower(text));
    std::erase_if(words, [](const QString& word) { return fillers.contains(word); });
    if (stopPhrases().contains(Text::joined(words, " "))) return true;
    if (words.empty() || words.size() > 4) return false;
    for (size_t i = 0; i < words.size(); ++i) {
        bool again = i > 0 && words[i] == "lại" && words[i - 1] == "dừng";
        if (!again && !stopWords().contains(words[i])) return false;
    }
    return true;
}

QString normalized(const QString& text) {
    static const QRegularExpression ends(R"(^[\s.,!?…;:"'“”‘’]+|[\s.,!?…;:"'“”‘’]+$)");
    return Text::lower(text).remove(ends);
}

bool isStop(const QString& text) {
    auto words = normalized(text);
    return isBareStop(text)
           || std::any_of(stopPhrases().begin(), stopPhrases().end(), [&](const QString& phrase) {
                  return phrase.contains(' ') && words.contains(phrase);
              });
}

bool asksBack(const QString& answer) {
    // A question is often quoted, bracketed or emphasised: "**Which one?**".
    static const QString wrapping = "\"'”’)*_`";
    for (auto last = answer.crbegin(); last != answer.crend(); ++last) {
        if (last->isSpace() || wrapping.contains(*last)) continue;
        return *last == u'?' || *last == u'？';
    }
    return false;
}

} // namespace orvane::SpokenText

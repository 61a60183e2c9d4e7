/*
 * Judges texts by their words and characters: whether heard text is a stop command, noise, a
 * plausible request or the echo of a reply, and whether an answer ends in a question. Words are
 * compared in lower case, so the lists here must be in lower case too. isStop builds on
 * isBareStop, and isPlausibleRequest joins isHallucination and hasEnoughWords with the
 * recogniser's own scores. Nothing is remembered between calls.
 */
#include "voice/SpokenText.h"

#include "base/Text.h"
#include "foundation/AppLanguage.h"

#include <QRegularExpression>

#include <algorithm>
#include <set>

namespace orvane::SpokenText {

namespace {

// In isBareStop each word left over must be one of these. One of them inside a longer sentence is
// not enough for isStop, which then needs a whole phrase.
const std::set<QString> stopWords{"stop",   "dừng",  "im",      "thôi", "câm",
                                  "enough", "quiet", "silence", "hush", "ngừng"};
const std::set<QString> stopPhrases{"dừng lại",    "im đi",           "im lặng",       "đừng nói nữa",
                                    "keep silent", "shut up",         "be quiet",      "thôi đi",
                                    "ngậm miệng",  "đủ rồi",          "stop talking",  "ngưng nói",
                                    "stop it",     "be quiet please", "silence please"};

} // namespace

bool isBareStop(const QString& text) {
    static const std::set<QString> fillers{"orvane", "hey", "ok", "okay", "please", "now", "right", "just",
                                           "and",    "ơi",  "đi", "nào",  "ngay",   "nhé", "nha",   "luôn",
                                           "mau",    "đã",  "à",  "ạ",    "giùm",   "giúp"};
    auto words = Text::words(Text::lower(text));
    // Without the fillers, "ok dừng lại đi" becomes "dừng lại", which is in stopPhrases.
    std::erase_if(words, [](const QString& word) { return fillers.contains(word); });
    if (stopPhrases.contains(Text::joined(words, " "))) return true;
    if (words.empty() || words.size() > 4) return false;
    for (size_t i = 0; i < words.size(); ++i) {
        // "lại" is no stop word by itself, but it passes right after "dừng", so "stop dừng lại"
        // counts.
        bool again = i > 0 && words[i] == "lại" && words[i - 1] == "dừng";
        if (!again && !stopWords.contains(words[i])) return false;
    }
    return true;
}

QString normalized(const QString& text) {
    static const QRegularExpression ends(R"(^[\s.,!?…;:"'“”‘’]+|[\s.,!?…;:"'“”‘’]+$)");
    return Text::lower(text).remove(ends);
}

bool isStop(const QString& text) {
    // Only whole words count: "phim điện ảnh" does not contain "im đi".
    auto said = Text::lower(text);
    return isBareStop(text) || std::ranges::any_of(stopPhrases, [&](const QString& phrase) {
               return Text::hasWords(said, phrase);
           });
}

bool isHallucination(const QString& text) {
    // These are compared with the whole text, so "thank you for the tip" is not turned down.
    static const std::set<QString> known{"thank you",
                                         "thanks for watching",
                                         "thank you for watching",
                                         "you",
                                         "cảm ơn các bạn đã theo dõi",
                                         "cảm ơn các bạn đã xem",
                                         "hẹn gặp lại các bạn trong những video tiếp theo"};
    // A text made up only of remarks such as "(laughs)" has no words left once they are blanked
    // out, and then counts as noise.
    static const QRegularExpression remarks(R"(\([^)]*\)|\[[^\]]*\]|\*[^*]*\*)");
    auto said = normalized(text);
    return known.contains(said) || said.startsWith("hãy subscribe")
           || Text::words(QString(text).replace(remarks, " ")).empty();
}

bool hasEnoughWords(const QString& text) {
    int letters = 0, latin = 0;
    // Composing first turns a letter with its marks, such as "ế", into one code point, which the
    // second range below covers.
    for (char32_t c : Text::composed(text).toUcs4()) {
        if (!QChar::isLetter(c)) continue;
        ++letters;
        latin += c < 0x250 || (c >= 0x1E00 && c < 0x1F00);
    }
    // Of 10 letters at least 8 must be Latin. A single letter is never enough.
    return letters >= 2 && latin >= 0.8 * letters;
}

bool isPlausibleRequest(const SpeechModel::Heard& heard) {
    // A single word is hard to tell from noise, so it may be less certain. Several words out of noise are made up.
    float mostDoubt = Text::words(heard.text).size() > 1 ? 0.45f : 0.6f;
    return !isHallucination(heard.text) && hasEnoughWords(heard.text)
           && (heard.language.isEmpty() || appLanguage(heard.language))
           && heard.noSpeechProbability <= mostDoubt && heard.averageLogProbability >= -1.0f;
}

static std::set<QString> distinctWords(const QString& text) {
    auto words = Text::words(Text::lower(text));
    return {words.begin(), words.end()};
}

bool isEcho(const QString& heard, const std::deque<QString>& said) {
    auto words = distinctWords(heard);
    // One or two distinct words would match a reply too easily by chance.
    if (words.size() < 3) return false;
    return std::ranges::any_of(said, [&](const QString& one) {
        auto spoken = distinctWords(one);
        auto both = std::ranges::count_if(words, [&](const QString& word) { return spoken.contains(word); });
        // More than half of the smaller set must be shared: with 4 words heard and 10 spoken, 3
        // shared words make an echo and 2 do not.
        return 2 * size_t(both) > std::min(words.size(), spoken.size());
    });
}

bool isPartOfWhatIsSaid(const QString& heard, const std::vector<QString>& sentences) {
    auto words = Text::lower(heard);
    return !Text::words(words).empty() && std::ranges::any_of(sentences, [&](const QString& sentence) {
        return Text::hasWords(Text::lower(sentence), words);
    });
}

bool asksBack(const QString& answer) {
    // A question may end with quotation marks, brackets or emphasis: "**Which one?**".
    static const QString wrapping = "\"'”’)*_`";
    // The last character that is neither blank nor wrapping decides. If there is none, the answer
    // is no.
    for (auto last = answer.crbegin(); last != answer.crend(); ++last) {
        if (last->isSpace() || wrapping.contains(*last)) continue;
        return *last == u'?' || *last == u'？';
    }
    return false;
}

} // namespace orvane::SpokenText

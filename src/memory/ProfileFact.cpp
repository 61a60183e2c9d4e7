#include "memory/ProfileFact.h"

#include "base/Text.h"
#include "memory/StopWords.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

static bool isNumber(const QString& word) {
    return std::ranges::any_of(word, [](QChar c) { return c.isDigit(); });
}

// "Tom Ruiz", "3 May", "tom@example.com".
static bool isName(const QStringList& words) {
    return !words.empty() && std::ranges::all_of(words, [](const QString& word) {
        return word.front().isUpper() || isNumber(word) || word.contains('@');
    });
}

static QStringList lower(QStringList words) {
    for (auto& word : words) word = Text::lower(word);
    return words;
}

static QStringList withoutNumbers(QStringList words) {
    words.removeIf(isNumber);
    return words;
}

ProfileFact::ProfileFact(const QString& label, const QString& text) {
    static const QRegularExpression gaps(R"([\s,;!?]+|\.(?=\s|$)|['’]s?(?=\s|$))");
    static const Phrases persons{"me",         "I",    "user", "the user", "person",
                                 "the person", "mình", "tôi",  "bạn",      "người dùng"};
    StopWords stops(text);
    auto saysNothing = [&](const QString& word) {
        auto parts = Phrases::wordsOf(word);
        return persons.contains(word)
               || std::ranges::all_of(parts, [&](const Phrases::Word& part) { return stops.contains(part); });
    };
    bool isAfterNumber = false;
    for (const auto& word : QString(text).replace(": ", " is ").split(gaps, Qt::SkipEmptyParts)) {
        auto small = Text::lower(word);
        // "6 giờ" is six o'clock.
        bool isNow = small == "now" || (small == "giờ" && !isAfterNumber);
        bool isVerb = small == "is" || small == "are" || small == "là";
        isAfterNumber = isNumber(word);
        m_saysNow |= isNow;
        if (isVerb && m_topic.empty()) m_topic = std::exchange(m_value, {});
        if (!isNow && !saysNothing(word)) m_value.append(word);
    }
    m_words = lower(m_topic + m_value);
    auto subject = QString(label).replace('_', ' ');
    // A person may have several "allergies".
    bool isList = subject.endsWith('s') && !subject.endsWith("ss");
    if (m_topic.empty() && isName(m_value) && !isList && !persons.contains(subject)) m_topic = {subject};
}

bool ProfileFact::changes(const ProfileFact& older) const {
    if (m_words.empty() || older.m_words.empty()) return false;
    auto isSaid = [&](const QString& word) { return m_words.contains(word); };
    if (std::ranges::all_of(older.m_words, isSaid)) return true;
    auto same = withoutNumbers(m_words);
    if (!same.empty() && same == withoutNumbers(older.m_words)) return true;
    if (m_saysNow && m_words.front() == older.m_words.front()) return true;
    if (m_topic.empty() || lower(m_topic) != lower(older.m_topic)) return false;
    // "Favourite colour" is one thing; of "my daughter Liv" much can be said.
    bool isOneThing = m_topic.size() > 1 && std::none_of(m_topic.begin() + 1, m_topic.end(), [](auto& word) {
                          return word.front().isUpper();
                      });
    return isOneThing || (isName(m_value) && isName(older.m_value));
}

} // namespace orvane

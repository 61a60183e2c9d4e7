// A request as a row of words, some of which name a time. Every other reading of them stands on this one.
#pragma once

#include <QSet>
#include <QString>

#include <optional>
#include <vector>

namespace orvane {

class TimeWords {
public:
    // Words that mean the same here. Who writes accents means them: "tối" is the evening, "tôi" is "I". In a text without
    // any, "toi" may be either.
    class Any {
    public:
        Any(const char* words);

    private:
        friend class TimeWords;
        QSet<QString> m_written, m_plain;
    };

    explicit TimeWords(const QString& text);

    size_t size() const { return m_words.size(); }
    bool is(size_t i, const Any& words) const;
    // Whether any word of the text is one of these.
    bool have(const Any& words) const;
    // Written in digits, as many as asked for.
    std::optional<int> digits(size_t i, int least = 1, int most = 2) const;
    // "18.45": hours and minutes, if it is a time at all.
    std::optional<std::pair<int, int>> dotted(size_t i) const;
    // "7", "mười một", "ba mươi", "forty five". Gives the index behind it, or 0.
    size_t readNumber(size_t i, int& value) const;
    // What stands before the word, behind the one before: mostly a blank.
    QString gap(size_t i) const;
    // The end of the text counts too.
    bool isBehind(size_t i, const char* marks) const;
    bool isCapital(size_t i) const { return m_words[i].isCapital; }
    bool hasAccents() const { return !m_isPlain; }
    // The words from `begin` to before `end`, folded.
    QString phrase(size_t begin, size_t end) const;

private:
    struct Word {
        // In lower case; then without accents too.
        QString written, plain;
        qsizetype begin = 0, end = 0;
        bool isCapital = false;
    };

    int numberWord(size_t i) const;

    QString m_text;
    std::vector<Word> m_words;
    bool m_isPlain = true;
};

} // namespace orvane

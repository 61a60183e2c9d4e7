// How people name times, as patterns over both languages: "{in} {count} {minute}" is "in 20 minutes" and "sau 20 phút". A
// name in braces stands for all words that mean the same, and a blank for one that may be missing.
#pragma once

#include <QRegularExpression>

namespace orvane {

// What somebody said. Who writes accents means them: "tối" is the evening, "tôi" is "I". In a text without any, "toi" may be
// either.
struct SaidText {
    explicit SaidText(const QString& said);

    // Where the next word or number begins, from there on.
    qsizetype next(qsizetype from) const;
    SaidText between(qsizetype begin, qsizetype end) const;

    QString text;
    bool hasAccents = false;
};

class TimePattern {
public:
    TimePattern(const char* pattern);

    // What begins right there, and ends with a word.
    QRegularExpressionMatch at(const SaidText& said, qsizetype begin) const;
    bool isIn(const SaidText& said) const;

    // "7", "1.5", "mười một", "ba mươi lăm", "forty five".
    static double number(const QString& text);

private:
    const QRegularExpression& in(const SaidText& said) const { return said.hasAccents ? m_written : m_plain; }

    QRegularExpression m_written, m_plain;
};

} // namespace orvane

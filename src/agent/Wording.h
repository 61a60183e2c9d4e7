// Words and phrases of both languages, looked up in what somebody said.
//
//     static const Wording opening("open|launch|go to", "mở|khởi động");
//     if (opening.begins(Saying("Mở Zalo"))) …
#pragma once

#include <QRegularExpression>

namespace orvane {

// A text as it is compared: lower case, composed, plain apostrophes, single blanks.
struct Saying {
    enum class Language {
        english,
        vietnamese,
        // Without accents, as many type it; it may well be English.
        unknown,
    };

    QString text;
    Language language = Language::unknown;

    explicit Saying(const QString& text);
    // A part of another one.
    Saying(QString part, Language language) : text(std::move(part)), language(language) {}
};

class Wording {
public:
    // Regular expressions; each stands for whole words. Vietnamese ones are also found without their accents, where the text
    // has none and may be Vietnamese.
    explicit Wording(const QString& english, const QString& vietnamese = {});

    bool isIn(const Saying& saying) const { return find(saying).hasMatch(); }
    bool begins(const Saying& saying) const { return length(saying) > 0; }
    // Of what it matches at the beginning.
    qsizetype length(const Saying& saying) const;
    QRegularExpressionMatch find(const Saying& saying) const;
    // Whatever of it stands in the text.
    QStringList all(const Saying& saying) const;

private:
    const QRegularExpression& patternFor(const Saying& saying) const;

    QRegularExpression m_english, m_both, m_withoutAccents;
};

} // namespace orvane

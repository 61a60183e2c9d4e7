#include "agent/Wording.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

// Regular expressions keep their letters' case: "\S" is not "\s".
static QString withoutAccents(const QString& text) {
    auto plain = text.normalized(QString::NormalizationForm_D);
    plain.removeIf([](QChar c) { return c.category() == QChar::Mark_NonSpacing; });
    return plain.replace(u'đ', u'd');
}

// Without taking the text apart, which takes long for a long one.
static bool hasAccents(const QString& text) {
    return std::ranges::any_of(text, [](QChar c) {
        return c == u'đ' || c.category() == QChar::Mark_NonSpacing
               || c.decompositionTag() == QChar::Canonical;
    });
}

static Saying::Language languageOf(const QString& text) {
    if (hasAccents(text)) return Saying::Language::vietnamese;
    static const QRegularExpression english(
        R"(\b(?:the|an?|my|your|to|is|are|of|for|it|this|that|you|please|and|with|i|i'm|off|on|at|all|me|what)\b)");
    return text.contains(english) ? Saying::Language::english : Saying::Language::unknown;
}

// As people type in a hurry: "whats", "dont", "đc ko".
static QString spelledOut(QString text, Saying::Language language) {
    static const QRegularExpression is(R"(\b(what|who|how|where|when|that|there)s\b)"),
        isNot(R"(\b(do|does|did|is|are|was|were|have|has|had|ca|could|should|would|wo)nt\b)"),
        own(R"(\bi(m|ve)\b)"), title(R"(\b(mr|mrs|ms|dr|prof|st|vs)\. )");
    static const auto unicode = QRegularExpression::UseUnicodePropertiesOption;
    static const QRegularExpression no(R"(\b(?:ko|(?<!\d )k|hông|hok|kg)\b)", unicode),
        may(R"(\b(?:đc|dc)\b)", unicode), what(R"(\bj\b)", unicode);
    text.replace(is, "\\1's").replace(isNot, "\\1n't").replace(own, "i'\\1").replace(title, "\\1 ");
    if (language != Saying::Language::english)
        text.replace(no, "không").replace(may, "được").replace(what, "gì");
    return text;
}

Saying::Saying(const QString& said)
    : text(Text::lower(said).replace(u'’', u'\'').replace("wi-fi", "wifi").simplified()) {
    language = languageOf(text);
    text = spelledOut(text, language);
}

Wording::Wording(const QString& english, const QString& vietnamese) {
    static const auto unicode = QRegularExpression::UseUnicodePropertiesOption;
    // It would match nothing, and nobody would see why.
    for (const auto& words : {english, vietnamese}) {
        if (QRegularExpression pattern(words, unicode); !pattern.isValid())
            qFatal("A broken wording: %s in %s", qPrintable(pattern.errorString()), qPrintable(words));
    }
    auto pattern = [](const QStringList& parts) {
        return QRegularExpression("(?<!\\w)(?:" + parts.join('|') + ")(?!\\w)", unicode);
    };
    QStringList both{english, vietnamese}, plain{english, withoutAccents(vietnamese)};
    for (auto* parts : {&both, &plain}) parts->removeAll(QString());
    m_english = pattern({english.isEmpty() ? "(?!)" : english});
    m_both = pattern(both);
    m_withoutAccents = pattern(plain);
}

const QRegularExpression& Wording::patternFor(const Saying& saying) const {
    switch (saying.language) {
    case Saying::Language::english:
        return m_english;
    case Saying::Language::vietnamese:
        return m_both;
    case Saying::Language::unknown:
        return m_withoutAccents;
    }
    return m_both;
}

QRegularExpressionMatch Wording::find(const Saying& saying) const {
    return patternFor(saying).match(saying.text);
}

QStringList Wording::all(const Saying& saying) const {
    QStringList found;
    for (auto matches = patternFor(saying).globalMatch(saying.text); matches.hasNext();)
        found << matches.next().captured();
    return found;
}

qsizetype Wording::length(const Saying& saying) const {
    return patternFor(saying)
        .match(saying.text, 0, QRegularExpression::NormalMatch, QRegularExpression::AnchorAtOffsetMatchOption)
        .capturedLength();
}

} // namespace orvane

/*
 * Chooses how raised or lowered text is spelled out beside its neighbours. The longer written()
 * settles fractions, prices and lowered text from both sides, and passes the rest to the shorter
 * one, which uses signs where it can and otherwise returns the text as it is.
 */
#include "base/Typesetting.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

static QString inSigns(const QString& number, QStringView signs) {
    static constexpr QStringView plain(u"0123456789+-\u2212\u2013");
    QString text;
    for (QChar c : number) {
        auto at = plain.indexOf(c);
        // One character without a sign gives up the whole text: "2n" comes back empty, and the
        // caller keeps it plain.
        if (at < 0) return {};
        // The hyphen, minus and en dash stand at 11 to 13 and share the last sign, at 11.
        text += signs[std::min<qsizetype>(at, 11)];
    }
    return text;
}

QString Typesetting::written(const QString& text, Position position, QStringView before) {
    bool isAbove = position == Position::above;
    // "H2O" reads well without a lowered sign.
    bool touches = isAbove || (!before.isEmpty() && (before.back().isDigit() || before.back() == u'/'));
    auto signs = touches ? inSigns(text, isAbove ? u"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻" : u"₀₁₂₃₄₅₆₇₈₉₊₋") : QString();
    return signs.isEmpty() ? text : signs;
}

QString Typesetting::written(const QString& text, Position position, QStringView before, QStringView after) {
    bool followsNumber = !before.isEmpty() && before.back().isDigit();
    if (position == Position::below) {
        bool precedesNumber = !after.isEmpty() && after.front().isDigit();
        // The "0" poses as a digit in front, so that a number that only follows also leads to
        // lowered signs.
        return followsNumber || precedesNumber ? written(text, position, u"0") : text;
    }
    bool isNumber = std::ranges::all_of(text, [](QChar c) { return c.isDigit(); });
    // Keeps "3" and "1/2" apart.
    if (isNumber && (after.startsWith(u'/') || after.startsWith(u'\u2044')))
        return (followsNumber ? " " : "") + text;
    // The cents of a price, as on its tag in a shop.
    static const QRegularExpression price(R"([$€£¥]\s?\d[\d.,]*$)"), currency(R"(^\s*[$€£¥])"),
        thousands(R"(\.\d{3}$)");
    bool isPrice =
        isNumber && text.size() == 2 && followsNumber
        && (price.match(before.toString()).hasMatch() || currency.match(after.toString()).hasMatch());
    if (!isPrice) return written(text, position, before);
    // "$19" and "99" give "$19.99". After "€1.299" the point already separates thousands, so "99"
    // is added as ",99".
    return (thousands.match(before.toString()).hasMatch() ? "," : ".") + text;
}

} // namespace orvane

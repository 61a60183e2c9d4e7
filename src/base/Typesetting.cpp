#include "base/Typesetting.h"

#include "base/HTMLText.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

namespace {

constexpr qsizetype nearby = 2000;

// What one element becomes: `before` is the page up to it, `after` what follows, `inner` stands within it. Null leaves it as
// it is.
using Rewrite = QString (*)(QStringView before, QStringView inner, QStringView after);

QString struck(QStringView, QStringView, QStringView) { return ""; }

QString rewritten(const QString& html, QStringView name, Rewrite rewrite) {
    QString page;
    qsizetype done = 0;
    while (auto element = HTMLText::firstElement(html, name, done)) {
        page += QStringView(html).sliced(done, element->begin - done);
        auto inner = QStringView(html).sliced(element->inner, element->innerEnd - element->inner);
        // No more of the page than what may matter, so that the time stays in proportion.
        auto before = QStringView(page).last(std::min(page.size(), nearby));
        auto after = QStringView(html).mid(element->end, nearby);
        auto text = inner.size() < nearby || rewrite == struck ? rewrite(before, inner, after) : QString();
        page += text.isNull() ? QStringView(html).sliced(element->begin, element->end - element->begin)
                              : QStringView(text);
        done = element->end;
    }
    return done == 0 ? html : page += QStringView(html).sliced(done);
}

// Looks past a few tags that change nothing but the look.
QChar signBefore(QStringView page) {
    for (int tags = 0; tags < 3 && page.endsWith(u'>'); ++tags) {
        auto begin = page.lastIndexOf(u'<');
        if (begin < 0 || !(HTMLText::opens(page, begin, u"sup") || HTMLText::opens(page, begin, u"span")))
            return {};
        page.truncate(begin);
    }
    return page.isEmpty() ? QChar() : page.back();
}
QChar signAfter(QStringView page) {
    for (int tags = 0; tags < 3 && page.startsWith(u'<'); ++tags) {
        auto end = page.indexOf(u'>');
        if (end < 0) return {};
        page = page.sliced(end + 1);
    }
    return page.isEmpty() ? QChar() : page.front();
}

QString textOf(QStringView inner) {
    return HTMLText::plain(inner.toString().replace("&minus;", "\u2212")).remove(u' ');
}

constexpr QStringView raisedSigns(u"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻"), loweredSigns(u"₀₁₂₃₄₅₆₇₈₉₊₋");

QString inSigns(const QString& number, QStringView signs) {
    static constexpr QStringView plain(u"0123456789+-\u2212\u2013");
    QString text;
    for (QChar c : number) {
        auto at = plain.indexOf(c);
        if (at < 0) return {};
        text += signs[std::min<qsizetype>(at, 11)];
    }
    return text;
}

// The mark of a note is a link, that touches what it is about: "45²".
QString link(QStringView before, QStringView inner, QStringView) {
    auto sign = signBefore(before);
    if (sign.isNull() || sign.isSpace()) return {};
    auto mark = textOf(inner);
    bool isRaised = inner.contains(u"<sup", Qt::CaseInsensitive)
                    || (before.endsWith(u'>') && HTMLText::opens(before, before.lastIndexOf(u'<'), u"sup"));
    bool isNumber = std::ranges::all_of(mark, [](QChar c) { return c.isDigit(); });
    if (mark.isEmpty() || mark.size() > 4 || !(isRaised || isNumber)) return {};
    return mark.startsWith(u'[') || mark.startsWith(u'(') ? mark : "[" + mark.toHtmlEscaped() + "]";
}

QString raised(QStringView before, QStringView inner, QStringView after) {
    auto text = textOf(inner), power = inSigns(text, raisedSigns);
    auto last = signBefore(before), next = signAfter(after);
    if (power.isEmpty()) return text.toHtmlEscaped();
    // "3 1/2".
    if (next == u'/' || next == u'\u2044') return (last.isDigit() ? " " : "") + text;
    // The cents of a price, as on its tag in a shop.
    static const QRegularExpression price(R"([$€£¥]\s?\d[\d.,]*$)"), currency(R"(^\s*[$€£¥])");
    auto start = before.last(std::min<qsizetype>(before.size(), 20)).toString();
    auto end = after.first(std::min<qsizetype>(after.size(), 8)).toString();
    bool isPrice = text.size() == 2 && last.isDigit()
                   && (price.match(start).hasMatch() || currency.match(end).hasMatch());
    return isPrice ? "." + text : power;
}

QString lowered(QStringView before, QStringView inner, QStringView after) {
    auto text = textOf(inner), index = inSigns(text, loweredSigns);
    // "H2O" is written so everywhere.
    bool touches = signBefore(before).isDigit() || signAfter(after).isDigit();
    return touches && !index.isEmpty() ? index : text.toHtmlEscaped();
}

} // namespace

QString Typesetting::written(const QString& text, Position position, QStringView before) {
    bool isAbove = position == Position::above;
    // "H2O" is written so everywhere.
    bool touches = isAbove || (!before.isEmpty() && (before.back().isDigit() || before.back() == u'/'));
    auto signs = touches ? inSigns(text, isAbove ? raisedSigns : loweredSigns) : QString();
    return signs.isEmpty() ? text : signs;
}

QString Typesetting::written(const QString& html) {
    auto page = html;
    for (QStringView name : {u"del", u"s", u"strike"}) page = rewritten(page, name, struck);
    page = rewritten(page, u"a", link);
    page = rewritten(page, u"sup", raised);
    return rewritten(page, u"sub", lowered);
}

} // namespace orvane

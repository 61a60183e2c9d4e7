/*
 * Splits a number that people wrote into digits with their marks and a factor, and turns these
 * into a value once the decimal mark is settled. read() accepts or refuses the text but keeps its
 * points and commas, as a single one may mark decimals or thousands. isAmbiguous() detects that
 * case, decimalMark() gives the mark that the digits prove, and value() uses the caller's mark
 * only when they prove none.
 */
#include "documents/WrittenNumber.h"

#include "base/Text.h"

#include <QList>

#include <algorithm>
#include <set>

namespace orvane {

namespace {

bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }
bool isMinus(QChar c) { return c == u'-' || c == u'−'; }

// The factor that the letters beside a number mean; nothing when they are neither a currency nor an amount.
std::optional<double> multiplier(const QString& letters) {
    // Looked up as a whole, with blanks already dropped: "kd" is known, "kg" is not.
    static const std::pair<double, std::set<QString>> words[] = {
        {1e9, {"ty", "tyd", "tyvnd", "tydong"}},
        {1e6, {"trieu", "trieud", "trieuvnd", "trieudong", "tr", "trd", "trvnd"}},
        {1e3, {"nghin", "ngan", "k", "nghind", "ngand", "kd", "kvnd"}},
        {1, {"", "vnd", "d", "dong", "usd", "eur"}}};
    for (const auto& [factor, known] : words) {
        if (known.contains(letters)) return factor;
    }
    return {};
}

// "1.234.567": three digits behind each mark. India has two before the last three ("12,34,567").
bool isGrouped(const QString& digits, QChar mark) {
    // Needs at least one mark in the digits, as the range below leaves out both the first and the
    // last group. "12,34,567" passes with 12, 34 and 567; "12.05.2024" fails, as its last group
    // has four digits.
    auto groups = QStringView(digits).split(mark);
    if (groups.front().isEmpty() || groups.front().size() > 3 || groups.back().size() != 3) return false;
    return std::all_of(groups.begin() + 1, groups.end() - 1,
                       [](QStringView group) { return group.size() == 2 || group.size() == 3; });
}

// "1.5e-07", as programs write it.
std::optional<double> scientific(const QString& text) {
    auto exponent = std::max(text.indexOf('e'), text.indexOf('E'));
    // The sign is required. "1e5" is not taken here, and read() then refuses it for the letter
    // between its digits.
    bool isSigned = exponent > 0 && exponent + 1 < text.size()
                    && (text[exponent + 1] == u'-' || text[exponent + 1] == u'+');
    bool isNumber = false;
    auto number = isSigned ? text.toDouble(&isNumber) : 0;
    return isNumber ? std::optional(number) : std::nullopt;
}

} // namespace

std::optional<WrittenNumber> WrittenNumber::read(const QString& text) {
    auto begin = std::ranges::find_if(text, isDigit);
    if (begin == text.end()) return {};
    auto end = std::find_if(text.rbegin(), text.rend(), isDigit).base();
    WrittenNumber number;
    // Must come before the loop below, which would refuse the "e". The factor takes the whole
    // value, and "1" as the digits leaves it unchanged in value().
    if (auto plain = scientific(text.trimmed())) {
        number.m_digits = "1";
        number.m_factor = *plain;
        return number;
    }
    // ".5"
    if (begin != text.begin() && (begin[-1] == u'.' || begin[-1] == u',')) --begin;
    // Blanks and apostrophes between digits only group them, so they are dropped. "12:30" and
    // "1/2" are refused here.
    for (QChar c : QStringView(begin, end)) {
        if (isDigit(c) || c == u'.' || c == u',') {
            number.m_digits += c;
        } else if (!c.isSpace() && c != u'\'' && c != u'’') {
            return {};
        }
    }
    QString letters;
    bool isNegative = false;
    // Letters on both sides are joined into one word for multiplier(). Signs such as "%" are
    // passed over, so "12%" is 12.
    for (auto part : {QStringView(text.begin(), begin), QStringView(end, text.end())}) {
        for (QChar c : part) {
            // "10³", "1½"
            if (c.isNumber()) return {};
            if (c.isLetter() || c.isMark()) letters += c;
            if (isMinus(c) && part.begin() != text.begin()) return {};
            if (isMinus(c)) isNegative = !isNegative;
        }
    }
    auto trimmed = QStringView(text).trimmed();
    if (trimmed.startsWith(u'(') && trimmed.endsWith(u')')) isNegative = !isNegative;
    auto factor = multiplier(letters.isEmpty() ? letters : Text::fold(letters));
    if (!factor) return {};
    number.m_factor = isNegative ? -*factor : *factor;

    const auto& digits = number.m_digits;
    auto points = digits.count('.'), commas = digits.count(',');
    if (points + commas > 1) {
        // If both marks occur, the last one is the decimal mark and must occur only once.
        bool hasBoth = points > 0 && commas > 0;
        // In "1.200,75" the comma is last, so "1.200" is checked for groups between points.
        // "1,2,3" has one kind of mark and is checked whole; it fails, as its last group has one
        // digit.
        QChar last = digits.lastIndexOf('.') > digits.lastIndexOf(',') ? u'.' : u',';
        if (hasBoth && digits.count(last) > 1) return {};
        auto whole = hasBoth ? digits.first(digits.lastIndexOf(last)) : digits;
        if (!isGrouped(whole, hasBoth ? (last == u'.' ? u',' : u'.') : last)) return {};
    }
    return number;
}

bool WrittenNumber::isAmbiguous() const {
    // "1.234" is ambiguous. "0.125", "1234.567" and ".500" are not, as nobody groups thousands
    // that way.
    auto at = std::max(m_digits.indexOf('.'), m_digits.indexOf(','));
    return m_digits.count('.') + m_digits.count(',') == 1 && m_digits.size() - at - 1 == 3 && at > 0
           && at <= 3 && m_digits.front() != u'0';
}

QChar WrittenNumber::decimalMark() const {
    auto points = m_digits.count('.'), commas = m_digits.count(',');
    if (points + commas == 0 || isAmbiguous()) return {};
    if (points > 0 && commas > 0) return m_digits.lastIndexOf('.') > m_digits.lastIndexOf(',') ? u'.' : u',';
    // A mark that occurs twice separates thousands, which leaves the other one for decimals:
    // "1.234.567" gives a comma. A single mark is itself the decimal mark, as in "2,5".
    bool isThousands = points + commas > 1;
    return (points > 0) == isThousands ? u',' : u'.';
}

double WrittenNumber::value(QChar decimalMark) const {
    // "1.234" becomes 1.234 if the caller passes a point, and 1234 with a comma or nothing.
    auto mark = isAmbiguous() ? decimalMark : this->decimalMark();
    auto digits = m_digits;
    // Without a decimal mark, all marks separate thousands.
    for (QChar other : {u'.', u','}) {
        if (other != mark) digits.remove(other);
    }
    return digits.replace(',', '.').toDouble() * m_factor;
}

} // namespace orvane

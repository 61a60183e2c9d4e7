/*
 * Turns a written reply into short pieces of plain text that can be spoken in English or
 * Vietnamese. normalize sends the text through tables of replacement rules and a date step, then
 * limits its length; split cuts the result at sentence ends. Each rule works on what the rules
 * before it left, so the order of the tables, and of the rules inside them, is part of the
 * behaviour. The tables are built on first use and then only read.
 */
#include "voice/SpeechScript.h"

#include "base/Text.h"
#include "tools/ReplyCleaner.h"

#include <QRegularExpression>

namespace orvane::SpeechScript {

namespace {

struct Rule {
    // With Unicode properties, \b and \d also follow letters and digits outside ASCII, which the
    // Vietnamese patterns need.
    Rule(const char* pattern, QString en, QString vi)
        : pattern(QString::fromUtf8(pattern), QRegularExpression::UseUnicodePropertiesOption),
          en(std::move(en)),
          vi(std::move(vi)) {}
    Rule(const char* pattern, const QString& both) : Rule(pattern, both, both) {}

    QRegularExpression pattern;
    QString en, vi;
};

void apply(const std::vector<Rule>& rules, QString& text, AppLanguage language) {
    for (const auto& rule : rules)
        text.replace(rule.pattern, language == AppLanguage::vi ? rule.vi : rule.en);
}

// Fenced code goes before single backticks, because without its fences the code would be read
// aloud. Links go before bare addresses, so that a link is still whole when it is reduced to its
// text. The address rule only looks ahead at a closing mark, so an address at the end of a
// sentence keeps its full stop.
const std::vector<Rule>& markup() {
    static const std::vector<Rule> rules{
        // A tool call that leaked into the answer.
        {R"json(\{[^{}]*"(tool|name|success|result)"[^{}]*\})json", " "},
        {R"((?s)```.*?```)", " (code on screen) ", " (đoạn mã trên màn hình) "},
        {"`", ""},
        // Links become their text, and bare addresses their host. Source marks are removed.
        {R"(\[([^\]]+)\]\((?:https?://)?[^)]+\))", R"(\1)"},
        {R"(\s*\[\d+(?:\s*,\s*\d+)*\])", ""},
        {R"(https?://(?:www\.)?([A-Za-z0-9-]+(?:\.[A-Za-z0-9-]+)+)[^\s]*?(?=[.,!?;:]?(?:\s|$)))", R"(\1)"},
        {R"((?m)^\s{0,3}#{1,6}\s*)", ""},
        {R"((\*\*|__|\*|_)(\S.*?\S|\S)\1)", R"(\2)"},
        {R"((?m)^\s*[-*•]\s+)", ""},
        {R"((?m)^\s*\d+[.)]\s+)", ""},
        {R"((?m)^\s*>\s?)", ""},
        {R"((?m)^\s*[-—_]{3,}\s*$)", ""},
        // Emoji.
        {R"([\x{1F000}-\x{1FAFF}\x{231A}\x{231B}\x{23E9}-\x{23EC}\x{23F0}\x{23F3}\x{25FD}\x{25FE}\x{2614}\x{2615})"
         R"(\x{2648}-\x{2653}\x{267F}\x{2693}\x{26A1}\x{26AA}\x{26AB}\x{26BD}\x{26BE}\x{26C4}\x{26C5}\x{26CE}\x{26D4})"
         R"(\x{26EA}\x{26F2}\x{26F3}\x{26F5}\x{26FA}\x{26FD}\x{2705}\x{270A}\x{270B}\x{2728}\x{274C}\x{274E})"
         R"(\x{2753}-\x{2755}\x{2757}\x{2795}-\x{2797}\x{27B0}\x{27BF}\x{2B1B}\x{2B1C}\x{2B50}\x{2B55}\x{FE0F}])",
         ""}};
    return rules;
}

// The dollar range must come before the plain range and the single amount: "$5-10" becomes "5 to
// 10 dollars", but with the plain range first it would end as "5 dollars to 10". The check for a
// following letter leaves "5 kmh" alone.
const std::vector<Rule>& numbers() {
    static const std::vector<Rule> rules{{R"(\$\s*(\d+(?:[.,]\d+)*)\s*[–—-]\s*\$?\s*(\d+(?:[.,]\d+)*))",
                                          R"(\1 to \2 dollars)", R"(\1 đến \2 đô la)"},
                                         {R"((\d)\s*[–—-]\s*(\d))", R"(\1 to \2)", R"(\1 đến \2)"},
                                         {R"((\d)\s*%)", R"(\1 percent)", R"(\1 phần trăm)"},
                                         {" & ", " and ", " và "},
                                         {R"(\s*[→⇒]\s*)", ", then ", ", rồi "},
                                         {R"(\$\s*(\d+(?:[.,]\d+)*))", R"(\1 dollars)", R"(\1 đô la)"},
                                         {R"((\d)\s*km(?!\p{L}))", R"(\1 kilometers)", R"(\1 ki-lô-mét)"},
                                         {R"((\d)\s*kg(?!\p{L}))", R"(\1 kilograms)", R"(\1 ki-lô-gam)"},
                                         {R"((\d)\s*°C)", R"(\1 degrees Celsius)", R"(\1 độ C)"}};
    return rules;
}

// Besides reading better, this removes full stops that split would take for the end of a sentence,
// as in "e.g. apples". In Vietnamese, "50đ" becomes "50 đồng", while "5 đội" stays because a
// letter follows the đ. The city's full name goes before the general "TP." rule, which would leave
// "HCM" behind.
const std::vector<Rule>& abbreviations(AppLanguage language) {
    static const std::vector<Rule> english{{R"(\be\.g\.\s*)", "for example "},
                                           {R"(\bi\.e\.\s*)", "that is "}};
    static const std::vector<Rule> vietnamese{{R"((\d)\s*(?:VNĐ|VND|vnđ|vnd|đồng|đ)(?!\p{L}))", R"(\1 đồng)"},
                                              {R"(\bTP\s+HCM\b|\bTP\.?HCM\b)", "Thành phố Hồ Chí Minh"},
                                              {R"(\bTP\.\s*)", "thành phố "}};
    return language == AppLanguage::vi ? vietnamese : english;
}

// Paragraph breaks are handled before single line breaks, and both before runs of white space,
// which would swallow them. A run of marks shrinks to its last one: "Ready", a full stop and an
// empty line before "Go" first give "Ready.. Go" and then "Ready. Go".
const std::vector<Rule>& pauses() {
    static const std::vector<Rule> rules{{R"([*#_~|<>{}\[\]^\\])", " "},
                                         {R"(\n{2,})", ". "},
                                         {R"(\n)", ", "},
                                         {R"(\s{2,})", " "},
                                         {R"(\s+([,.!?;:]))", R"(\1)"},
                                         {R"(([,.;:]){2,})", R"(\1)"},
                                         {R"(^[\s,;:]+|[\s,;:]+$)", ""}};
    return rules;
}

// Replaces each match with the result of `say`. An absent result keeps the match.
template <class Say>
QString replaceMatches(const QString& text, const QRegularExpression& pattern, Say say) {
    QString result;
    qsizetype from = 0;
    for (auto matches = pattern.globalMatch(text); matches.hasNext();) {
        auto match = matches.next();
        std::optional<QString> said = say(match);
        // from stays where it is, so the kept match is copied with the text before the next
        // replacement or with the tail.
        if (!said) continue;
        result += QStringView(text).sliced(from, match.capturedStart() - from);
        result += *said;
        from = match.capturedEnd();
    }
    return result += QStringView(text).sliced(from);
}

std::optional<QString> spokenDate(int year, int month, int day, AppLanguage language) {
    static const char* const months[] = {"January",   "February", "March",    "April",
                                         "May",       "June",     "July",     "August",
                                         "September", "October",  "November", "December"};
    // An impossible month or day gives no result, so replaceMatches leaves the text as written:
    // "12/25/2024" is read day first, and there is no month 25.
    if (month < 1 || month > 12 || day < 1 || day > 31) return {};
    if (language == AppLanguage::en) return QString("%1 %2, %3").arg(months[month - 1]).arg(day).arg(year);
    return QString("ngày %1 tháng %2 năm %3").arg(day).arg(month).arg(year);
}

QString expandDates(QString text, AppLanguage language) {
    const auto options =
        QRegularExpression::UseUnicodePropertiesOption | QRegularExpression::CaseInsensitiveOption;
    // A leading "ngày" is part of the match because spokenDate adds its own; otherwise the word
    // would be said twice.
    static const QRegularExpression yearFirst(R"((?:ngày\s+)?\b((?:19|20)\d{2})[-/](\d{1,2})[-/](\d{1,2})\b)",
                                              options);
    static const QRegularExpression dayFirst(R"((?:ngày\s+)?\b(\d{1,2})[/-](\d{1,2})[/-]((?:19|20)\d{2})\b)",
                                             options);
    // A day and month without a year look like a fraction, so one of these words must come before
    // them. The last check refuses the front part of a longer date, such as "ngày 3/5/24".
    static const QRegularExpression withoutYear(
        R"(\b(ngày|hôm|vào|từ|đến|sáng|chiều|tối|trưa)\s+(\d{1,2})/(\d{1,2})\b(?!/\d))", options);
    auto number = [](const auto& match, int group) { return match.captured(group).toInt(); };
    text = replaceMatches(text, yearFirst, [&](const auto& match) {
        return spokenDate(number(match, 1), number(match, 2), number(match, 3), language);
    });
    text = replaceMatches(text, dayFirst, [&](const auto& match) {
        return spokenDate(number(match, 3), number(match, 2), number(match, 1), language);
    });
    if (language == AppLanguage::en) return text;
    return replaceMatches(text, withoutYear, [&](const auto& match) -> std::optional<QString> {
        int day = number(match, 2), month = number(match, 3);
        if (month < 1 || month > 12 || day < 1 || day > 31) return {};
        auto word = match.captured(1);
        // "ngày 3/5" becomes "ngày 3 tháng 5", and "hôm 3/5" becomes "hôm ngày 3 tháng 5".
        return word + (Text::lower(word) == "ngày" ? " " : " ngày ")
               + QString("%1 tháng %2").arg(day).arg(month);
    });
}

// Cuts after the last sentence that ends within the limit, unless that would leave very little.
QString cut(const QString& text) {
    constexpr int limit = 600, leastKept = 120;
    if (!Text::isLongerThan(text, limit)) return text;
    auto beginning = Text::first(text, limit);
    static const QRegularExpression mark("[.!?…]");
    auto last = beginning.lastIndexOf(mark);
    // With the last mark at index 580, 581 characters are kept. With it at 90, or with no mark at
    // all (-1), the whole beginning stays and gets an ellipsis.
    return last > leastKept ? beginning.first(last + 1) : beginning + u'…';
}

} // namespace

// Markup goes first because its rules for headings and lists need the line breaks that pauses
// removes. Dates go before numbers, or the range rule would turn "2024-05-03" into "2024 to 05 to
// 03". The length is cut last, so the limit applies to the words as spoken.
QString normalize(const QString& text, AppLanguage language) {
    auto spoken = ReplyCleaner::withoutThinking(text).trimmed();
    apply(markup(), spoken, language);
    spoken = expandDates(std::move(spoken), language);
    apply(numbers(), spoken, language);
    apply(abbreviations(language), spoken, language);
    apply(pauses(), spoken, language);
    return cut(spoken);
}

std::vector<QString> split(const QString& text) {
    constexpr int shortPiece = 15, shortRest = 11;
    std::vector<QString> pieces;
    qsizetype from = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        bool isMark = QStringView(u".!?…").contains(text[i]);
        // A mark ends a sentence only before a space or at the end of the text. "3.5" therefore
        // stays whole, and "?!" is cut after its second mark.
        if (!isMark || (i + 1 < text.size() && text[i + 1] != ' ')) continue;
        auto piece = text.sliced(from, i + 1 - from).trimmed();
        from = i + 1;
        // A piece of at most 15 characters takes in the next sentence: "Yes. It rains today."
        // stays one piece. It then has 20 characters, so the sentence after it starts a new one.
        if (!pieces.empty() && Text::length(pieces.back()) <= shortPiece) {
            pieces.back() += " " + piece;
        } else {
            pieces.push_back(piece);
        }
    }
    // An unfinished sentence is joined as it will be when finished, so that sentences spoken from a draft do not change.
    auto rest = text.sliced(from).trimmed();
    bool joins =
        !pieces.empty() && (Text::length(rest) <= shortRest || Text::length(pieces.back()) <= shortPiece);
    if (!rest.isEmpty() && joins) {
        pieces.back() += " " + rest;
    } else if (!rest.isEmpty()) {
        pieces.push_back(rest);
    }
    return pieces;
}

std::vector<QString> sentences(const QString& text, AppLanguage language) {
    return split(normalize(text, language));
}

} // namespace orvane::SpeechScript

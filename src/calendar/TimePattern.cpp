/*
 * Builds regular expressions for times in English and Vietnamese from short patterns, in which a
 * name in braces stands for a set of words. Each TimePattern is compiled twice, with accents and
 * without. SaidText prepares the text once: it masks people's names that are also number words or
 * "tomorrow", and records whether accents are in use. A caller can step through it with next(),
 * try a pattern at that place with at(), and turn captured words into a value with number(). All
 * patterns share the vocabulary, so a changed entry affects each pattern and entry that names it.
 */
#include "calendar/TimePattern.h"

#include "base/Text.h"

#include <QHash>

#include <algorithm>

namespace orvane {

namespace {

// What has a backslash is a pattern; all else are words, with no letter beside them.
const QHash<QString, QString>& vocabulary() {
    // Entries may name other entries, but never in a circle, as expanded() follows them without a
    // limit. Longer forms stand first: {word} tries {tens} before {ones}, so "hai mươi" is not cut
    // short at "hai". Lookbehinds use \s instead of a space, because expanded() makes spaces
    // optional and the lookbehind would lose its fixed length.
    static const QHash<QString, QString> names{
        {"ones",
         "một|mốt|hai|ba|bốn|tư|năm|lăm|sáu|bảy|bẩy|tám|chín|one|two|three|four|five|six|seven|eight|nine"},
        {"tens",
         "(?:{ones} )?(?:mươi|mười)(?: {ones})?|(?:twenty|thirty|forty|fifty|sixty|ninety)(?:[ -]{ones})?|"
         "ten|eleven|twelve|thirteen|fourteen|fifteen|sixteen|seventeen|eighteen|nineteen"},
        {"word", "{tens}|{ones}"},
        {"n", R"((?<!\d|\d[.,])\d{1,2}(?!\d|[.,]\d)|{word})"},
        {"count", R"((?<!\d|\d[.,])(?!0\d)\d{1,4}(?:[.,]\d+)?(?!\d)|{word})"},
        {"nth", "(?:(?:twenty|thirty)[ -])?(?:first|second|third|fourth|fifth|sixth|seventh|eighth|ninth)|"
                "tenth|eleventh|twelfth|twentieth|thirtieth"},
        {"second", "giây|seconds?|secs?|s"},
        {"minute", "phút|ph|p(?![.]m)|minutes?|mins?"},
        {"hour", "tiếng(?: đồng hồ)?|giờ|h|g|hours?|hrs?"},
        {"oclock", "giờ|h|g"},
        {"day", "ngày|hôm|days?"},
        {"week", "tuần|weeks?"},
        {"month", "tháng|months?"},
        {"half", "rưỡi|½|and a half"},
        {"less", "kém|thiếu"},
        {"pm", R"([ap]\.?m\b\.?)"},
        {"during", "early|early in the|in the|at|lúc|buổi|vào buổi|vào"},
        {"part", "sáng|morning|trưa|lunchtime|chiều|afternoon|tối|evening|đêm|khuya|night"},
        {"noon", "noon|midday|midnight"},
        {"at", "at|lúc|vào lúc|vào|khoảng|tầm|around|about"},
        // What stands before a number that is a time.
        {"led",
         R"((?<=(?<!\p{L})at\s|lúc\s|@|@\s|at\saround\s|at\sabout\s|(?<!\p{L})by\s|(?<!\p{L})till\s|(?<!\p{L})from\s|before\s|until\s|lúc\skhoảng\s))"},
        {"set",
         R"((?<=(?<!\p{L})for\s|(?<!\p{L})to\s|(?<!\p{L})it\s|sang\s|thành\s|qua\s|lên\s|xuống\s|về\s|alarm\s|thức\s|chuông\s|dậy\s))"},
        {"to", "to|till|until|through|đến|tới"},
        {"or", "and|or|và|hoặc|hay"},
        // Whatever a day begins with.
        {"soon", "today|tonight|{tomorrow}|nay|hôm|ngày|(?:on|this|next)? {weekday}|this {part}"},
        // A number that counts nothing, as far as one can see.
        {"free", R"((?![:/.,]\d| ?[%$€]| (?:{second}|{minute}|{hour}|{day}|{week}|{month}|people|người)|)"
                 R"( (?!{soon}|{monthname})(?-i:\p{Lu}\p{L})))"},
        {"ask", "remind|wake|ping|nudge|alarm|timer|nhắc|báo thức|đánh thức|gọi dậy|hẹn giờ"},
        {"every", "every|each|mỗi|mọi|cứ|hằng|hàng"},
        {"before", "trước|before|earlier|early|sớm hơn"},
        {"after", "sau|after|muộn hơn|trễ hơn"},
        {"this", "này|nay|this"},
        // Whom one calls may have the name.
        {"tomorrow",
         R"((?<!\p{L})(?:tom+or+ow|tmrw?|(?<!gọi\s|nhắn\s|gặp\s|với\s|chị\s|cô\s|bạn\s)mai)(?!\p{L}))"},
        // "Sun" and "sat" alone are words, too.
        {"weekday", "thứ (?:hai|ba|tư|năm|sáu|bảy|bẩy|[2-7](?![0-9]))|t[2-7](?![0-9])|chủ nhật|cn|"
                    "(?:mon|tues|wednes|thurs|fri|satur|sun)days?|tues?|thurs?|(?:mon|wed|thu|fri|sat|sun)"
                    "(?=,? (?:at|and|or|mon|tue|wed|thu|fri|sat|sun|next|{part}|noon|[0-9]|$))"},
        {"monthname", "jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|"
                      "sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?"},
        {"ofmonth", "of (?:(?:the|this|next|every|each) month|{monthname})"},
    };
    return names;
}

QString expanded(QString pattern, bool hasAccents) {
    // Only lower-case letters make a name, so quantifiers such as {1,2} and classes such as \p{L}
    // are left alone.
    static const QRegularExpression name("\\{([a-z]+)\\}");
    for (QChar& letter : pattern) {
        // Folds letter by letter and only beyond ASCII, so that the syntax of the pattern, such as
        // the capital in \p{L}, stays as it is.
        if (!hasAccents && letter.unicode() > 0x7F) letter = Text::fold(letter).front();
    }
    // Lets "8 giờ" and "8giờ" match alike. It is done before any entry is inserted, and the
    // inserted text has had its own turn in the inner call, so no space is treated twice.
    pattern.replace(' ', " ?");
    QString text;
    qsizetype end = 0;
    for (auto found = name.globalMatch(pattern); found.hasNext();) {
        auto match = found.next();
        auto words = vocabulary().value(match.captured(1));
        auto all = "(?:" + expanded(words, hasAccents) + ")";
        text += pattern.sliced(end, match.capturedStart() - end);
        // An entry with a backslash must set its own limits. {hour} has none, so its "h" may
        // follow a digit, as in "8h", but not a letter.
        text += words.contains('\\') ? all : "(?<!\\p{L})" + all + "(?!\\p{L})";
        end = match.capturedEnd();
    }
    return text + pattern.sliced(end);
}

QRegularExpression compiled(const char* pattern, bool hasAccents) {
    // Not within a word. Making machine code of them takes longer than all that they are ever used for.
    static const QString edge = "(?!(?<=\\p{L})\\p{L})";
    // An edge only forbids a place between two letters; between a digit and a letter a match may
    // begin or end. Case is ignored except where an entry turns that off, as {free} does to
    // recognize a capital.
    return QRegularExpression("(*NO_JIT)" + edge + "(?:" + expanded(pattern, hasAccents) + ")" + edge,
                              QRegularExpression::CaseInsensitiveOption);
}

} // namespace

SaidText::SaidText(const QString& said) : text(Text::composed(said).simplified()) {
    text.replace(u'’', u'\'');
    // "Chị Hai" and "cô Mai" are people.
    static const QRegularExpression names(
        "(?<=\\p{L} )(?<![Tt]hứ |[Tt]hu |[Tt]háng |[Tt]hang |[Nn]gày |[Nn]gay )"
        "(?:Mai|Hai|Ba|Tư|Tu|Năm|Nam|Sáu|Sau|Bảy|Bay|Tám|Tam|Chín|Chin|Mười|Muoi)(?!\\p{L})");
    for (auto found = names.globalMatch(text); found.hasNext();) {
        auto name = found.next();
        // The mask is as long as the name, so the offsets of the matches still to come remain
        // right.
        text.replace(name.capturedStart(), name.capturedLength(), QString(name.capturedLength(), 'x'));
    }
    // Comes after the masking, so that a name alone does not decide: in "call Bảy at 8" the only
    // accents are masked, and the text counts as written without them.
    hasAccents = Text::lower(text) != Text::fold(text);
}

// Finds the next place, from itself included, where a run of letters or of digits begins, or the
// size of the text if there is none. In "at 8h30", next(1) skips the rest of "at" and gives 3; the
// "h" at 4 and the "3" at 5 are starts as well. To move on, a caller has to pass a position beyond
// the last result.
qsizetype SaidText::next(qsizetype from) const {
    auto kind = [&](qsizetype i) { return text[i].isLetter() ? 1 : text[i].isNumber() ? 2 : 0; };
    while (from < text.size() && (!kind(from) || (from > 0 && kind(from) == kind(from - 1)))) ++from;
    return from;
}

SaidText SaidText::between(qsizetype begin, qsizetype end) const {
    // Copying the whole object keeps hasAccents as it was found for the full text, even if this
    // part has no accents of its own.
    auto part = *this;
    part.text = text.sliced(begin, end - begin);
    return part;
}

TimePattern::TimePattern(const char* pattern)
    : m_written(compiled(pattern, true)), m_plain(compiled(pattern, false)) {}

QRegularExpressionMatch TimePattern::at(const SaidText& said, qsizetype begin) const {
    // The whole text is passed with an offset, not cut at it, so that lookbehinds such as those of
    // {led} can see what stands before.
    return in(said).match(said.text, begin, QRegularExpression::NormalMatch,
                          QRegularExpression::AnchorAtOffsetMatchOption);
}

bool TimePattern::isIn(const SaidText& said) const { return in(said).match(said.text).hasMatch(); }

double TimePattern::number(const QString& text) {
    static const std::pair<double, const char*> numbers[] = {{0.5, "half nua ruoi ½"},
                                                             {1, "one a an couple mot first"},
                                                             {2, "two hai second"},
                                                             {3, "three ba third"},
                                                             {4, "four bon tu fourth"},
                                                             {5, "five nam lam fifth"},
                                                             {6, "six sau sixth"},
                                                             {7, "seven bay seventh"},
                                                             {8, "eight tam eighth"},
                                                             {9, "nine chin ninth"},
                                                             {10, "ten tenth"},
                                                             {11, "eleven eleventh"},
                                                             {12, "twelve twelfth"},
                                                             {13, "thirteen"},
                                                             {14, "fourteen"},
                                                             {15, "fifteen"},
                                                             {16, "sixteen"},
                                                             {17, "seventeen"},
                                                             {18, "eighteen"},
                                                             {19, "nineteen"},
                                                             {20, "twenty twentieth"},
                                                             {30, "thirty thirtieth"},
                                                             {40, "forty"},
                                                             {50, "fifty"},
                                                             {60, "sixty"},
                                                             {90, "ninety"}};
    double sum = 0;
    // Values are added up from left to right. "Hai mươi lăm" goes 2, 20, 25, and "twenty-five" is
    // split at its hyphen into 20 and 5. A word that is neither in the table nor a number adds 0.
    for (const auto& word : Text::fold(text).replace('-', ' ').replace(',', '.').split(' ')) {
        // "Ba mươi" is three tens, and "three quarters" as many fourths.
        if (word == "muoi" || word.startsWith("quarter")) {
            // The minimum of 1 serves words with nothing before them: "mười hai" is 10 + 2, and a
            // lone "quarter" is 0.25, while "three quarters" is 0.75.
            sum = std::max(sum, 1.0) * (word == "muoi" ? 10 : 0.25);
            continue;
        }
        auto named = std::ranges::find_if(
            numbers, [&](auto& one) { return QString(one.second).split(' ').contains(word); });
        sum += named == std::end(numbers) ? word.toDouble() : named->first;
    }
    return sum;
}

} // namespace orvane

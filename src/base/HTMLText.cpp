#include "base/HTMLText.h"

#include "base/Text.h"

#include <QRegularExpression>
#include <QStringDecoder>

#include <array>
#include <map>
#include <vector>

namespace orvane::HTMLText {

namespace {

// ---- Tags

constexpr char16_t lower(QChar letter) {
    auto code = letter.unicode();
    return code >= 'A' && code <= 'Z' ? char16_t(code + 32) : code;
}

// The name stands here in small or capital letters.
bool isNamed(QStringView html, qsizetype at, QStringView name) {
    if (at + name.size() > html.size()) return false;
    for (qsizetype i = 0; i < name.size(); ++i) {
        if (lower(html[at + i]) != name[i].unicode()) return false;
    }
    return true;
}

bool endsWord(QStringView html, qsizetype at) {
    return at >= html.size() || !(html[at].isLetterOrNumber() || html[at].isMark() || html[at] == u'_');
}

// As indexOf, which takes its time to begin: pages may hold nothing but such signs.
qsizetype next(QStringView text, QChar sign, qsizetype from) {
    return from < text.size() && text[from] == sign ? from : text.indexOf(sign, from);
}

// The next "<" that a name may follow: none stands right before another "<".
qsizetype nextTag(QStringView html, qsizetype from) {
    auto at = next(html, u'<', from);
    while (at >= 0 && at + 1 < html.size() && html[at + 1] == u'<') ++at;
    return at;
}

// What a page says around its content.
constexpr std::array<QStringView, 11> sideBlocks{u"script", u"style",  u"noscript", u"svg",
                                                 u"nav",    u"header", u"footer",   u"aside",
                                                 u"form",   u"iframe", u"template"};

struct Span {
    qsizetype begin = 0, end = 0;
};

// Every tag that begins or ends a side block: where its "<" stands, by block.
struct SideTags {
    std::array<std::vector<qsizetype>, sideBlocks.size()> opening, closing;

    explicit SideTags(QStringView html) {
        for (auto at = nextTag(html, 0); at >= 0; at = nextTag(html, at + 1)) {
            if (at + 1 >= html.size()) return;
            bool closes = html[at + 1] == u'/';
            auto name = at + (closes ? 2 : 1);
            if (name >= html.size() || !QStringView(u"afhinst").contains(QChar(lower(html[name])))) continue;
            for (size_t block = 0; block < sideBlocks.size(); ++block) {
                if (lower(html[name]) != sideBlocks[block][0].unicode()
                    || !isNamed(html, name, sideBlocks[block]))
                    continue;
                auto end = name + sideBlocks[block].size();
                if (!closes && endsWord(html, end)) opening[block].push_back(at);
                if (closes && end < html.size() && html[end] == u'>') closing[block].push_back(at);
            }
        }
    }
};

// Takes one kind of block out of the page, from each opening tag to the next closing one. `cuts` is what was taken out
// already, in order: such text counts as gone. A block that is never closed stays.
std::vector<Span> cutBlocks(QStringView html, const std::vector<qsizetype>& openings,
                            const std::vector<qsizetype>& closings, qsizetype nameLength,
                            const std::vector<Span>& cuts) {
    std::vector<Span> all;
    all.reserve(cuts.size());
    auto cut = cuts.begin();
    auto closing = closings.begin();
    qsizetype done = 0;
    for (auto opening : openings) {
        while (cut != cuts.end() && cut->end <= opening) all.push_back(*cut++);
        if (opening < done || (cut != cuts.end() && cut->begin <= opening)) continue;

        // The end of the opening tag, and the closing tag behind it, both outside of what is gone.
        auto next = cut;
        auto tagEnd = html.indexOf(u'>', opening + 1 + nameLength);
        for (; next != cuts.end() && next->begin < tagEnd; ++next) {
            if (tagEnd < next->end) tagEnd = html.indexOf(u'>', next->end);
        }
        if (tagEnd < 0) break;
        for (; closing != closings.end(); ++closing) {
            if (*closing <= tagEnd) continue;
            while (next != cuts.end() && next->end <= *closing) ++next;
            if (next == cuts.end() || next->begin > *closing) break;
        }
        if (closing == closings.end()) break;
        done = *closing + 2 + nameLength + 1;
        while (cut != cuts.end() && cut->begin < done) ++cut;
        all.push_back({opening, done});
    }
    all.insert(all.end(), cut, cuts.end());
    return all;
}

QString withoutSideBlocks(const QString& html) {
    SideTags tags(html);
    std::vector<Span> cuts;
    for (size_t block = 0; block < sideBlocks.size(); ++block) {
        if (!tags.opening[block].empty() && !tags.closing[block].empty())
            cuts = cutBlocks(html, tags.opening[block], tags.closing[block], sideBlocks[block].size(), cuts);
    }
    if (cuts.empty()) return html;
    QString text;
    text.reserve(html.size());
    qsizetype from = 0;
    for (const auto& cut : cuts) {
        text += QStringView(html).mid(from, cut.begin - from);
        text += u' ';
        from = cut.end;
    }
    return text += QStringView(html).mid(from);
}

// Whether a line ends at this tag.
bool breaksLine(QStringView html, qsizetype tag) {
    if (tag + 1 >= html.size()) return false;
    if (html[tag + 1] != u'/') return opens(html, tag, u"br");
    if (tag + 3 < html.size() && lower(html[tag + 2]) == 'h' && html[tag + 3] >= u'1'
        && html[tag + 3] <= u'6')
        return endsWord(html, tag + 4);
    for (QStringView name : {u"p", u"div", u"li", u"tr"}) {
        if (isNamed(html, tag + 2, name) && endsWord(html, tag + 2 + name.size())) return true;
    }
    return false;
}

// Puts a sign in place of each tag that `isMeant`. A "<" with no ">" behind it is no tag.
template <class IsMeant>
QString replaceTags(const QString& html, QChar sign, IsMeant isMeant) {
    QString text;
    text.reserve(html.size());
    qsizetype from = 0, end = 0;
    for (auto tag = html.indexOf(u'<'); tag >= 0; tag = next(html, u'<', tag)) {
        if (!isMeant(tag)) {
            ++tag;
            continue;
        }
        if (end <= tag) end = html.indexOf(u'>', tag);
        if (end < 0) break;
        text += QStringView(html).mid(from, tag - from);
        text += sign;
        from = tag = end + 1;
    }
    return text += QStringView(html).mid(from);
}

// ---- Entities

// The name at an "&", up to its ";"; empty when none stands there.
QStringView entityAt(QStringView text, qsizetype at) {
    constexpr qsizetype longest = 8;
    for (auto end = at + 1; end < text.size() && end <= at + longest; ++end) {
        if (text[end] == u';') return text.mid(at + 1, end - at - 1);
        if (!text[end].isLetterOrNumber() && text[end] != u'#') return {};
    }
    return {};
}

char16_t namedSign(QStringView name) {
    if (name.isEmpty()) return 0;
    static const std::map<QStringView, char16_t> signs{
        {u"amp", u'&'},        {u"lt", u'<'},          {u"gt", u'>'},         {u"quot", u'"'},
        {u"#39", u'\''},       {u"apos", u'\''},       {u"nbsp", u' '},       {u"ndash", u'\u2013'},
        {u"mdash", u'\u2014'}, {u"hellip", u'\u2026'}, {u"rsquo", u'\u2019'}, {u"lsquo", u'\u2018'},
        {u"ldquo", u'\u201C'}, {u"rdquo", u'\u201D'},  {u"#x27", u'\''},      {u"#x2F", u'/'}};
    auto found = signs.find(name);
    return found == signs.end() ? char16_t(0) : found->second;
}

// "eacute" is "é".
char16_t accentedLetter(QStringView name) {
    if (name.isEmpty()) return 0;
    static const auto letters = [] {
        const std::pair<const char*, char16_t> marks[] = {
            {"acute", 0x301}, {"grave", 0x300}, {"circ", 0x302}, {"tilde", 0x303}, {"uml", 0x308}};
        std::map<QString, char16_t> all;
        for (QChar letter : QString("aeiouyAEIOUYnN")) {
            for (const auto& [mark, sign] : marks) {
                auto composed = (QString(letter) + QChar(sign)).normalized(QString::NormalizationForm_C);
                if (composed.size() == 1) all.emplace(letter + QString(mark), composed.front().unicode());
            }
        }
        return all;
    }();
    auto found = letters.find(name.toString());
    return found == letters.end() ? char16_t(0) : found->second;
}

// Writes the character of the reference at an "&#" and moves behind it; false when there is none.
bool appendReference(QStringView text, qsizetype& at, QString& out) {
    auto digit = at + 2;
    bool isHex = digit < text.size() && text[digit] == u'x';
    if (isHex) ++digit;
    auto first = digit;
    quint64 code = 0;
    bool isNumber = true;
    for (; digit < text.size(); ++digit) {
        auto sign = lower(text[digit]);
        bool isLetter = sign >= 'a' && sign <= 'f';
        if (!isLetter && !(sign >= '0' && sign <= '9')) break;
        if (isLetter && !isHex) isNumber = false;
        code =
            std::min<quint64>(code * (isHex ? 16 : 10) + (isLetter ? sign - 'a' + 10 : sign - '0'), 0x110000);
    }
    if (digit == first || digit >= text.size() || text[digit] != u';') return false;
    if (!isNumber || code > 0x10FFFF || (code >= 0xD800 && code <= 0xDFFF)) return false;
    out += QChar::fromUcs4(char32_t(code));
    at = digit + 1;
    return true;
}

// Copies the text; `append` writes what stands at an "&" in truth and moves behind it, or says that it is only that.
template <class Append>
QString replaceEntities(const QString& text, Append append) {
    auto at = text.indexOf(u'&');
    if (at < 0) return text;
    QString out, sign;
    out.reserve(text.size());
    qsizetype from = 0;
    while (at >= 0) {
        auto begin = at;
        if (append(at, sign)) {
            out += QStringView(text).mid(from, begin - from);
            out += sign;
            sign.resize(0);
            from = at;
        } else {
            ++at;
        }
        at = next(text, u'&', at);
    }
    return out += QStringView(text).mid(from);
}

bool endsLine(QChar sign) {
    auto code = sign.unicode();
    return (code >= 0x0A && code <= 0x0D) || code == 0x85 || code == 0x2028 || code == 0x2029;
}

// One space between words, no empty lines.
QString tidied(const QString& text) {
    QString out(text.size(), Qt::Uninitialized);
    auto* const begin = out.data();
    auto* end = begin;
    QChar gap;
    for (QChar sign : text) {
        if (endsLine(sign)) {
            gap = u'\n';
        } else if (sign == u' ' || sign == u'\t') {
            if (gap.isNull()) gap = u' ';
        } else {
            // Never longer than what was read: each gap stands for at least one sign.
            if (!gap.isNull() && end != begin) *end++ = gap;
            gap = {};
            *end++ = sign;
        }
    }
    out.truncate(end - begin);
    return out;
}

} // namespace

std::optional<QString> decoded(const QByteArray& page, const QByteArray& charset) {
    bool isUtf16 = page.startsWith("\xFF\xFE") || page.startsWith("\xFE\xFF");
    QStringDecoder unicode(isUtf16 ? QStringDecoder::Utf16 : QStringDecoder::Utf8);
    QString text = unicode(page);
    if (!unicode.hasError()) return text;
    static const QRegularExpression declaration(R"((?:charset|encoding)\s*=\s*["']?([\w.:-]+))",
                                                QRegularExpression::CaseInsensitiveOption);
    auto declared = declaration.match(QString::fromLatin1(page.left(2048))).captured(1).toLatin1();
    // A server that takes every page for Unicode knows nothing of this one.
    bool isKnown = !charset.isEmpty() && QStringDecoder::encodingForName(charset) != QStringDecoder::Utf8;
    for (const auto& name : {isKnown ? charset : QByteArray(), declared}) {
        // What the web calls Latin 1 has dashes and quotation marks, too.
        bool isLatin1 = QStringDecoder::encodingForName(name) == QStringDecoder::Latin1;
        QStringDecoder named(isLatin1 ? "windows-1252" : name.constData());
        if (named.isValid()) return named(page);
    }
    return {};
}

bool opens(QStringView html, qsizetype at, QStringView name) {
    return isNamed(html, at + 1, name) && endsWord(html, at + 1 + name.size());
}

std::optional<Element> firstElement(QStringView html, QStringView name, qsizetype from) {
    auto begin = nextTag(html, from);
    while (begin >= 0 && !opens(html, begin, name)) begin = nextTag(html, begin + 1);
    auto tagEnd = begin < 0 ? -1 : html.indexOf(u'>', begin);
    if (tagEnd < 0) return {};
    for (auto end = nextTag(html, tagEnd); end >= 0; end = nextTag(html, end + 1)) {
        auto close = end + 2 + name.size();
        if (close < html.size() && html[end + 1] == u'/' && html[close] == u'>'
            && isNamed(html, end + 2, name))
            return Element{.inner = tagEnd + 1, .innerEnd = end, .begin = begin, .end = close + 1};
    }
    return {};
}

QString decodeEntities(const QString& text) {
    // Twice, since a page may write the "&" of a letter as an entity of its own.
    auto named = replaceEntities(text, [&](qsizetype& at, QString& out) {
        auto name = entityAt(text, at);
        auto sign = namedSign(name);
        if (!sign) return false;
        out += QChar(sign);
        at += name.size() + 2;
        return true;
    });
    return replaceEntities(named, [&](qsizetype& at, QString& out) {
        if (at + 1 < named.size() && named[at + 1] == u'#') return appendReference(named, at, out);
        auto name = entityAt(named, at);
        auto letter = accentedLetter(name);
        if (!letter) return false;
        out += QChar(letter);
        at += name.size() + 2;
        return true;
    });
}

QString plain(const QString& html) {
    auto lines = replaceTags(html, u'\n', [&](qsizetype tag) { return breaksLine(html, tag); });
    auto text = replaceTags(lines, u' ',
                            [&](qsizetype tag) { return tag + 1 < lines.size() && lines[tag + 1] != u'>'; });
    return tidied(decodeEntities(text));
}

QString readable(const QString& html) {
    auto page = withoutSideBlocks(html);
    for (QStringView name : {u"article", u"main"}) {
        // To the last closing tag: a page may have several.
        auto first = firstElement(page, name);
        if (!first) continue;
        auto end = first->end;
        for (auto tag = page.lastIndexOf(u'<'); tag >= end; tag = page.lastIndexOf(u'<', tag - 1)) {
            auto close = tag + 2 + name.size();
            if (close >= page.size() || page[tag + 1] != u'/' || page[close] != u'>'
                || !isNamed(page, tag + 2, name))
                continue;
            end = close + 1;
            break;
        }
        auto text = plain(page.mid(first->begin, end - first->begin));
        // A short one is only a teaser.
        if (Text::isLongerThan(text, 400)) return text;
    }
    return plain(page);
}

} // namespace orvane::HTMLText

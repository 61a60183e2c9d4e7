#include "base/HTMLText.h"

#include <QHash>
#include <QSet>

#include <algorithm>
#include <optional>

namespace orvane {

namespace {

QHash<QString, QString> makeEntities() {
    QHash<QString, QString> all{
        {"amp", "&"},     {"lt", "<"},      {"gt", ">"},     {"quot", "\""},  {"apos", "'"},  {"nbsp", " "},
        {"ndash", "–"},   {"mdash", "—"},   {"hellip", "…"}, {"rsquo", "’"},  {"lsquo", "‘"}, {"ldquo", "“"},
        {"rdquo", "”"},   {"sbquo", "‚"},   {"bdquo", "„"},  {"laquo", "«"},  {"raquo", "»"}, {"bull", "•"},
        {"middot", "·"},  {"copy", "©"},    {"reg", "®"},    {"trade", "™"},  {"deg", "°"},   {"plusmn", "±"},
        {"times", "×"},   {"divide", "÷"},  {"frac14", "¼"}, {"frac12", "½"}, {"sup2", "²"},  {"sup3", "³"},
        {"micro", "µ"},   {"sect", "§"},    {"para", "¶"},   {"cent", "¢"},   {"pound", "£"}, {"yen", "¥"},
        {"euro", "€"},    {"ccedil", "ç"},  {"Ccedil", "Ç"}, {"aring", "å"},  {"Aring", "Å"}, {"aelig", "æ"},
        {"AElig", "Æ"},   {"oslash", "ø"},  {"Oslash", "Ø"}, {"szlig", "ß"},  {"eth", "ð"},   {"ETH", "Ð"},
        {"frac34", "¾"},  {"iexcl", "¡"},   {"iquest", "¿"}, {"shy", ""},     {"ordm", "º"},  {"ordf", "ª"},
    };
    const std::pair<const char*, QChar> marks[] = {
        {"acute", u'\u0301'}, {"grave", u'\u0300'}, {"circ", u'\u0302'}, {"tilde", u'\u0303'}, {"uml", u'\u0308'}};
    for (QChar letter : QString("aeiouyAEIOUYnN")) {
        for (const auto& [name, mark] : marks) {
            auto joined = (QString(letter) + mark).normalized(QString::NormalizationForm_C);
            if (joined.size() == 1) all.insert(letter + QString(name), joined);
        }
    }
    return all;
}

// What stands between "&" and ";".
std::optional<QString> entity(QStringView name) {
    if (!name.startsWith('#')) {
        static const auto entities = makeEntities();
        auto found = entities.find(name.toString());
        return found == entities.end() ? std::nullopt : std::optional(*found);
    }
    bool isHex = name.size() > 1 && name[1] == u'x', isNumber = false;
    auto digits = name.sliced(isHex ? 2 : 1);
    auto code = digits.toUInt(&isNumber, isHex ? 16 : 10);
    bool isCharacter = isNumber && digits.front().isLetterOrNumber() && code <= 0x10FFFF
                       && (code < 0xD800 || code > 0xDFFF);
    if (!isCharacter) return {};
    return QString::fromUcs4(reinterpret_cast<char32_t*>(&code), 1);
}

// What a tag does to the text around it.
enum class Tag { endsLine, separates, standsInText };

Tag kind(const QString& name) {
    static const QSet<QString> lines{"br", "/p", "/div", "/li", "/tr", "/h1", "/h2", "/h3", "/h4", "/h5", "/h6"};
    static const QSet<QString> inText{"a",    "abbr", "b",    "bdi",   "bdo",  "big", "cite",   "code",   "del",
                                      "dfn",  "em",   "font", "i",     "ins",  "kbd", "mark",   "q",      "s",
                                      "samp", "span", "sub",  "small", "sup",  "u",   "strike", "strong", "tt",
                                      "time", "var",  "wbr",  "!--"};
    if (lines.contains(name)) return Tag::endsLine;
    return inText.contains(name.startsWith('/') ? name.sliced(1) : name) ? Tag::standsInText : Tag::separates;
}

bool breaksLine(QChar c) {
    return (c >= u'\n' && c <= u'\r') || c == u'\u0085' || c == u'\u2028' || c == u'\u2029';
}

// Takes the markup away. A line break in the source counts only beside a tag: within a sentence it is a blank.
class Flattener {
public:
    explicit Flattener(QStringView html) : m_html(html) {}

    QString run() {
        while (m_at < m_html.size()) {
            if (!readTag()) readCharacter(m_html[m_at++]);
        }
        return std::move(m_text);
    }

private:
    bool readTag() {
        if (m_html[m_at] != u'<' || !m_hasTags || m_at + 1 == m_html.size()) return false;
        auto next = m_html[m_at + 1];
        if (!next.isLetter() && !QStringView(u"/!?").contains(next)) return false;
        qsizetype end = -1;
        if (m_html.sliced(m_at).startsWith(u"<!--")) end = m_html.indexOf(u"-->", m_at + 4);
        end = end >= 0 ? end + 2 : m_html.indexOf(u'>', m_at + 1);
        m_hasTags = end >= 0;
        if (!m_hasTags) return false;

        auto name = nameOf(m_html.sliced(m_at + 1, end - m_at - 1));
        // Of links that touch, as in a menu, each is a word.
        if (name == "a" && m_afterLink == m_at) m_text += ' ';
        m_at = end + 1;
        if (name == "/a") m_afterLink = m_at;
        auto kind = orvane::kind(name);
        if (kind == Tag::standsInText) return true;
        if (std::exchange(m_broken, false)) m_text += m_inRow ? ' ' : '\n';
        if (name == "/td" || name == "/th") {
            // The cells of a row stand side by side.
            while (!m_text.isEmpty() && m_text.back().isSpace()) m_text.chop(1);
        }
        m_text += kind == Tag::endsLine ? '\n' : ' ';
        m_afterTag = true;
        if (name == "tr") m_inRow = true;
        if (name == "/tr" || name == "/table") m_inRow = false;
        if (name == "pre") m_keepsLines = true;
        if (name == "/pre") m_keepsLines = false;
        return true;
    }

    void readCharacter(QChar c) {
        if (breaksLine(c)) {
            if (m_keepsLines || m_afterTag) {
                m_text += m_inRow && !m_keepsLines ? ' ' : '\n';
            } else {
                m_broken = true;
            }
            return;
        }
        if (!c.isSpace()) {
            if (std::exchange(m_broken, false)) m_text += ' ';
            m_afterTag = false;
        }
        m_text += c;
    }

    static QString nameOf(QStringView tag) {
        if (tag.startsWith(u"!--")) return "!--";
        qsizetype end = tag.startsWith(u'/') ? 1 : 0;
        while (end < tag.size() && tag[end].isLetterOrNumber()) ++end;
        return tag.first(end).toString().toLower();
    }

    QStringView m_html;
    qsizetype m_at = 0;
    qsizetype m_afterLink = -1;
    QString m_text;
    // Whether any tag ends from here on.
    bool m_hasTags = true;
    bool m_keepsLines = false;
    bool m_inRow = false;
    bool m_afterTag = true;
    // The source went to a new line within a text.
    bool m_broken = false;
};

// Where the next "<name" begins that is not the beginning of a longer name.
qsizetype opening(const QString& html, const QString& name, qsizetype from) {
    while ((from = html.indexOf("<" + name, from, Qt::CaseInsensitive)) >= 0) {
        auto end = from + 1 + name.size();
        if (end == html.size() || !(html[end].isLetterOrNumber() || html[end] == u'_')) return from;
        from = end;
    }
    return -1;
}

// A blank in place of each element of that name. One that is never closed stays.
QString without(const QString& html, const QString& name) {
    QString rest;
    qsizetype done = 0;
    auto closing = "</" + name + ">";
    for (qsizetype start; (start = opening(html, name, done)) >= 0;) {
        auto content = html.indexOf('>', start);
        auto end = content < 0 ? -1 : html.indexOf(closing, content, Qt::CaseInsensitive);
        if (end < 0) break;
        rest += QStringView(html).sliced(done, start - done);
        rest += ' ';
        done = end + closing.size();
    }
    return rest += QStringView(html).sliced(done);
}

// From the first opening to the last closing tag of that name.
QString element(const QString& html, const QString& name) {
    auto start = opening(html, name, 0);
    auto closing = "</" + name + ">";
    auto end = start < 0 ? -1 : html.lastIndexOf(closing, -1, Qt::CaseInsensitive);
    return end > start ? html.sliced(start, end + closing.size() - start) : QString();
}

} // namespace

QString HTMLText::decodeEntities(const QString& text) {
    QString decoded;
    qsizetype done = 0;
    for (qsizetype start = 0; (start = text.indexOf('&', start)) >= 0; ++start) {
        // No name is longer.
        auto end = QStringView(text).sliced(start, std::min<qsizetype>(12, text.size() - start)).indexOf(u';');
        if (end < 2) continue;
        auto character = entity(QStringView(text).sliced(start + 1, end - 1));
        if (!character) continue;
        decoded += QStringView(text).sliced(done, start - done);
        decoded += *character;
        done = start + end + 1;
        start = done - 1;
    }
    return decoded += QStringView(text).sliced(done);
}

QString HTMLText::plain(const QString& html) {
    auto text = decodeEntities(Flattener(html).run());
    QString lines;
    bool startsWord = true, startsLine = true;
    for (QChar c : text) {
        if (breaksLine(c)) {
            startsLine = true;
        } else if (c == u' ' || c == u'\t') {
            startsWord = true;
        } else {
            if (startsLine) {
                if (!lines.isEmpty()) lines += '\n';
            } else if (startsWord) {
                lines += ' ';
            }
            startsWord = startsLine = false;
            lines += c;
        }
    }
    return lines;
}

QString HTMLText::document(const QString& html) {
    auto text = html;
    for (auto name : {"script", "style", "svg", "nav", "template"}) text = without(text, name);
    return plain(text);
}

QString HTMLText::readable(const QString& html) {
    auto page = html;
    for (auto name : {"script", "style", "noscript", "svg", "nav", "header", "footer", "aside", "form", "iframe",
                      "template"})
        page = without(page, name);
    for (auto name : {"article", "main"}) {
        auto text = plain(element(page, name));
        if (text.size() > 400) return text;
    }
    return plain(page);
}

} // namespace orvane

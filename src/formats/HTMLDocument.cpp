#include "formats/HTMLDocument.h"

#include "base/HTMLText.h"

#include <QSet>

#include <algorithm>
#include <utility>

namespace orvane {

namespace {

// What a tag does to the text around it.
enum class Tag { endsLine, separates, standsInText };

Tag kind(const QString& name) {
    static const QSet<QString> lines{"br",  "/p",  "/div", "/li", "/tr", "/h1",
                                     "/h2", "/h3", "/h4",  "/h5", "/h6"};
    static const QSet<QString> inText{"a",      "abbr",   "b",    "bdi",  "bdo", "big",   "cite", "code",
                                      "del",    "dfn",    "em",   "font", "i",   "ins",   "kbd",  "mark",
                                      "q",      "s",      "samp", "span", "sub", "small", "sup",  "u",
                                      "strike", "strong", "tt",   "time", "var", "wbr",   "!--"};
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
        if (m_hasComments && m_html.sliced(m_at).startsWith(u"<!--")) {
            end = m_html.indexOf(u"-->", m_at + 4);
            m_hasComments = end >= 0;
        }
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
    // Whether any tag, and any comment, ends from here on.
    bool m_hasTags = true;
    bool m_hasComments = true;
    bool m_keepsLines = false;
    bool m_inRow = false;
    bool m_afterTag = true;
    // The source went to a new line within a text.
    bool m_broken = false;
};

// Signs that word processors write by name, beside those of any page.
QString withSigns(QString text) {
    static const std::pair<const char*, const char*> signs[] = {
        {"&laquo;", "«"},  {"&raquo;", "»"},  {"&bull;", "•"},   {"&middot;", "·"}, {"&copy;", "©"},
        {"&reg;", "®"},    {"&trade;", "™"},  {"&deg;", "°"},    {"&plusmn;", "±"}, {"&times;", "×"},
        {"&divide;", "÷"}, {"&frac14;", "¼"}, {"&frac12;", "½"}, {"&frac34;", "¾"}, {"&sup2;", "²"},
        {"&sup3;", "³"},   {"&micro;", "µ"},  {"&sect;", "§"},   {"&para;", "¶"},   {"&cent;", "¢"},
        {"&pound;", "£"},  {"&yen;", "¥"},    {"&euro;", "€"},   {"&ccedil;", "ç"}, {"&Ccedil;", "Ç"},
        {"&aring;", "å"},  {"&Aring;", "Å"},  {"&aelig;", "æ"},  {"&AElig;", "Æ"},  {"&oslash;", "ø"},
        {"&Oslash;", "Ø"}, {"&szlig;", "ß"},  {"&sbquo;", "‚"},  {"&bdquo;", "„"},  {"&iquest;", "¿"},
        {"&shy;", ""}};
    if (!text.contains('&')) return text;
    for (const auto& [name, sign] : signs) text.replace(name, sign);
    return text;
}

// A blank in place of each element of that name.
QString without(const QString& html, QStringView name) {
    QString rest;
    qsizetype done = 0;
    while (auto element = HTMLText::firstElement(html, name, done)) {
        rest += QStringView(html).sliced(done, element->begin - done);
        rest += u' ';
        done = element->end;
    }
    return rest += QStringView(html).sliced(done);
}

} // namespace

QString HTMLDocument::text(const QString& html) {
    auto content = html;
    for (QStringView name : {u"script", u"style", u"svg", u"nav", u"template"})
        content = without(content, name);
    return HTMLText::plain(withSigns(Flattener(content).run()));
}

} // namespace orvane

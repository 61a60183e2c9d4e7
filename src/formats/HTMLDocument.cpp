/*
 * Turns an HTML page into plain text in passes, each working on the result of the one before.
 * Unwanted elements are cut out whole, then the Flattener walks the rest once and puts blanks and
 * line breaks where tags stood, then named signs become characters, and HTMLText::plain finishes.
 * The signs come after the tags are gone, so no sign can be taken for markup. The Flattener keeps
 * a few flags that carry what a tag or a line break meant on to the characters that follow.
 */
#include "formats/HTMLDocument.h"

#include "base/HTMLText.h"
#include "base/Typesetting.h"

#include <QHash>
#include <QSet>

#include <algorithm>
#include <utility>

namespace orvane {

namespace {

// What a tag does to the text around it.
enum class Tag { endsLine, separates, standsInText };

// Expects a name as nameOf gives it: in lower case, with the slash of a closing tag. Apart from
// "br", only closing tags end a line, so "p" separates and "/p" breaks. A name in neither set
// separates, even the empty one of a doctype.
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

    // Hands its text over by moving it, so an object serves for one run.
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
        // A "<" before anything else is text, as in "a < b".
        if (!next.isLetter() && !QStringView(u"/!?").contains(next)) return false;
        qsizetype end = -1;
        // A comment may contain ">", so it ends at its own mark: for "<!--x-->" at 0 the search
        // gives 5, and `end` becomes 7, the last character. Without that mark it is read like a
        // tag, up to the next ">".
        if (m_hasComments && m_html.sliced(m_at).startsWith(u"<!--")) {
            end = m_html.indexOf(u"-->", m_at + 4);
            m_hasComments = end >= 0;
        }
        end = end >= 0 ? end + 2 : m_html.indexOf(u'>', m_at + 1);
        // Without a ">" from here on, no later tag can end either. Remembering this saves a search
        // to the end of the text for each further "<".
        m_hasTags = end >= 0;
        if (!m_hasTags) return false;

        auto name = nameOf(m_html.sliced(m_at + 1, end - m_at - 1));
        // Of links that touch, as in a menu, each is a word.
        if (name == "a" && m_afterLink == m_at) m_text += ' ';
        m_at = end + 1;
        if (name == "/a") m_afterLink = m_at;
        auto kind = orvane::kind(name);
        // Leaves the flags alone, so a source break before a "b" tag still waits and becomes a
        // blank before the next word.
        if (kind == Tag::standsInText) return true;
        // The break that waited turns out to stand beside a tag, so it counts after all.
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
            // m_afterTag lasts through blanks until the next visible character, so indentation
            // does not hide a break. Any other break waits until a tag or a character shows what
            // it is.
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
        // "BR/" gives "br" and "/P class=x" gives "/p". A doctype or an XML declaration gives an
        // empty name.
        qsizetype end = tag.startsWith(u'/') ? 1 : 0;
        while (end < tag.size() && tag[end].isLetterOrNumber()) ++end;
        return tag.first(end).toString().toLower();
    }

    // Only a view: the string must outlive the Flattener.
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

QString HTMLDocument::withSigns(const QString& text) {
    // Each name with its sign at the end.
    static const auto signs = [] {
        // These cannot be in the list below, which is split at blanks and takes the last character
        // of each entry as its sign.
        QHash<QString, QString> signs{{"ensp", " "}, {"emsp", " "}, {"thinsp", " "}, {"zwnj", ""},
                                      {"zwj", ""},   {"lrm", ""},   {"rlm", ""},     {"shy", ""}};
        const QString all =
            "iexcl¡ cent¢ pound£ curren¤ yen¥ brvbar¦ sect§ uml¨ copy© ordfª laquo« not¬ reg® macr¯ "
            "deg° plusmn± sup2² sup3³ acute´ microµ para¶ middot· cedil¸ sup1¹ ordmº raquo» frac14¼ "
            "frac12½ frac34¾ iquest¿ AringÅ AEligÆ CcedilÇ ETHÐ times× OslashØ THORNÞ szligß aringå "
            "aeligæ ccedilç ethð divide÷ oslashø thornþ OEligŒ oeligœ ScaronŠ scaronš fnofƒ circˆ "
            "tilde˜ AlphaΑ BetaΒ GammaΓ DeltaΔ EpsilonΕ ZetaΖ EtaΗ ThetaΘ IotaΙ KappaΚ LambdaΛ MuΜ "
            "NuΝ XiΞ OmicronΟ PiΠ RhoΡ SigmaΣ TauΤ UpsilonΥ PhiΦ ChiΧ PsiΨ OmegaΩ alphaα betaβ gammaγ "
            "deltaδ epsilonε zetaζ etaη thetaθ iotaι kappaκ lambdaλ muμ nuν xiξ omicronο piπ rhoρ "
            "sigmafς sigmaσ tauτ upsilonυ phiφ chiχ psiψ omegaω thetasymϑ upsihϒ pivϖ sbquo‚ bdquo„ "
            "dagger† Dagger‡ bull• permil‰ prime′ Prime″ lsaquo‹ rsaquo› oline‾ frasl⁄ euro€ imageℑ "
            "weierp℘ realℜ trade™ alefsymℵ larr← uarr↑ rarr→ darr↓ harr↔ crarr↵ lArr⇐ uArr⇑ rArr⇒ "
            "dArr⇓ hArr⇔ forall∀ part∂ exist∃ empty∅ nabla∇ isin∈ notin∉ ni∋ prod∏ sum∑ minus− "
            "lowast∗ radic√ prop∝ infin∞ ang∠ and∧ or∨ cap∩ cup∪ int∫ there4∴ sim∼ cong≅ asymp≈ ne≠ "
            "equiv≡ le≤ ge≥ sub⊂ sup⊃ nsub⊄ sube⊆ supe⊇ oplus⊕ otimes⊗ perp⊥ sdot⋅ lceil⌈ rceil⌉ "
            "lfloor⌊ rfloor⌋ lang〈 rang〉 loz◊ spades♠ clubs♣ hearts♥ diams♦";
        // "sup2²" becomes "sup2" and "²". Case matters: "dagger" and "Dagger" are different signs.
        for (const auto& each : all.split(' ')) signs.insert(each.chopped(1), each.last(1));
        return signs;
    }();
    QString read;
    qsizetype done = 0;
    for (qsizetype at = text.indexOf('&'); at >= 0; at = text.indexOf('&', at + 1)) {
        auto end = at + 1;
        while (end < text.size() && text[end].isLetterOrNumber()) ++end;
        auto sign =
            end < text.size() && text[end] == u';' ? signs.find(text.mid(at + 1, end - at - 1)) : signs.end();
        // An unknown name stays as it is, for HTMLText::plain. In "a&euro;b" the name ends at 6,
        // so "a€" is written and copying goes on at 7.
        if (sign == signs.end()) continue;
        read += QStringView(text).sliced(done, at - done);
        read += *sign;
        done = end + 1;
    }
    return read += QStringView(text).sliced(done);
}

QString HTMLDocument::text(const QString& html) {
    auto content = html;
    // These go with their contents. The Flattener takes away tags alone and would leave scripts
    // and style sheets as text.
    for (QStringView name : {u"script", u"style", u"svg", u"nav", u"template"})
        content = without(content, name);
    content = Typesetting::written(content);
    return HTMLText::plain(withSigns(Flattener(content).run()));
}

} // namespace orvane

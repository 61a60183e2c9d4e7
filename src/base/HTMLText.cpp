#include "base/HTMLText.h"

#include "base/Text.h"
#include "base/Typesetting.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>
#include <QStringDecoder>
#include <QVarLengthArray>

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

namespace orvane::HTMLText {

namespace {

// Each name with its sign at the end.
constexpr auto namedSigns =
    "amp& lt< gt> quot\" apos' ndash– mdash— hellip… rsquo’ lsquo‘ ldquo“ rdquo” iexcl¡ cent¢ pound£ "
    "curren¤ yen¥ brvbar¦ sect§ uml¨ copy© ordfª laquo« not¬ reg® macr¯ deg° plusmn± sup2² sup3³ acute´ "
    "microµ para¶ middot· cedil¸ sup1¹ ordmº raquo» frac14¼ frac12½ frac34¾ iquest¿ AringÅ AEligÆ "
    "CcedilÇ ETHÐ times× OslashØ THORNÞ szligß aringå aeligæ ccedilç ethð divide÷ oslashø thornþ OEligŒ "
    "oeligœ ScaronŠ scaronš fnofƒ circˆ tilde˜ AlphaΑ BetaΒ GammaΓ DeltaΔ EpsilonΕ ZetaΖ EtaΗ ThetaΘ "
    "IotaΙ KappaΚ LambdaΛ MuΜ NuΝ XiΞ OmicronΟ PiΠ RhoΡ SigmaΣ TauΤ UpsilonΥ PhiΦ ChiΧ PsiΨ OmegaΩ "
    "alphaα betaβ gammaγ deltaδ epsilonε zetaζ etaη thetaθ iotaι kappaκ lambdaλ muμ nuν xiξ omicronο piπ "
    "rhoρ sigmafς sigmaσ tauτ upsilonυ phiφ chiχ psiψ omegaω thetasymϑ upsihϒ pivϖ sbquo‚ bdquo„ dagger† "
    "Dagger‡ bull• permil‰ prime′ Prime″ lsaquo‹ rsaquo› oline‾ frasl⁄ euro€ imageℑ weierp℘ realℜ trade™ "
    "alefsymℵ larr← uarr↑ rarr→ darr↓ harr↔ crarr↵ lArr⇐ uArr⇑ rArr⇒ dArr⇓ hArr⇔ forall∀ part∂ exist∃ "
    "empty∅ nabla∇ isin∈ notin∉ ni∋ prod∏ sum∑ minus− lowast∗ radic√ prop∝ infin∞ ang∠ and∧ or∨ cap∩ "
    "cup∪ int∫ there4∴ sim∼ cong≅ asymp≈ ne≠ equiv≡ le≤ ge≥ sub⊂ sup⊃ nsub⊄ sube⊆ supe⊇ oplus⊕ otimes⊗ "
    "perp⊥ sdot⋅ lceil⌈ rceil⌉ lfloor⌊ rfloor⌋ lang〈 rang〉 loz◊ spades♠ clubs♣ hearts♥ diams♦ aacuteá "
    "agraveà acircâ atildeã aumlä eacuteé egraveè ecircê etildeẽ eumlë iacuteí igraveì icircî itildeĩ "
    "iumlï oacuteó ograveò ocircô otildeõ oumlö uacuteú ugraveù ucircû utildeũ uumlü yacuteý ygraveỳ "
    "ycircŷ ytildeỹ yumlÿ AacuteÁ AgraveÀ AcircÂ AtildeÃ AumlÄ EacuteÉ EgraveÈ EcircÊ EtildeẼ EumlË "
    "IacuteÍ IgraveÌ IcircÎ ItildeĨ IumlÏ OacuteÓ OgraveÒ OcircÔ OtildeÕ OumlÖ UacuteÚ UgraveÙ UcircÛ "
    "UtildeŨ UumlÜ YacuteÝ YgraveỲ YcircŶ YtildeỸ YumlŸ nacuteń ngraveǹ ntildeñ NacuteŃ NgraveǸ NtildeÑ";

// The next character of a text. An HTML entity is decoded into `entity`.
QStringView signAt(QStringView text, qsizetype& at, QString& entity, bool isWithinAnother = false) {
    static const auto signs = [] {
        QHash<QString, QString> signs;
        for (auto name : {"nbsp", "ensp", "emsp", "thinsp"}) signs.insert(name, " ");
        for (auto name : {"zwnj", "zwj", "lrm", "rlm", "shy"}) signs.insert(name, "");
        for (const auto& each : QString(namedSigns).split(' ')) signs.insert(each.chopped(1), each.last(1));
        return signs;
    }();
    auto itself = text.sliced(at++, 1);
    if (itself[0] != u'&' && !isWithinAnother) return itself;
    auto end = at;
    while (end < text.size() && (text[end].isLetterOrNumber() || (end == at && text[end] == u'#'))) ++end;
    if (end == text.size() || text[end] != u';') return itself;
    auto name = text.sliced(at, end - at);
    bool isHex = name.startsWith(u"#x"), isNumber = false;
    char32_t code = name.mid(isHex ? 2 : 1).toUInt(&isNumber, isHex ? 16 : 10);
    isNumber = isNumber && name[0] == u'#' && code <= 0x10FFFF && !QChar::isSurrogate(code);
    entity = isNumber ? QString::fromUcs4(&code, 1) : signs.value(name.toString());
    if (entity.isNull()) return itself;
    at = end + 1;
    if (name != u"amp" || isWithinAnother) return entity;
    // Some pages write the "&" of a letter as an entity of its own: "&amp;eacute;".
    auto letter = signAt(text, end, entity, true);
    if (end == at || letter.isEmpty() || !(letter[0].isLetter() || text[at] == u'#')) return itself;
    at = end;
    return letter;
}

// A name as a number, which is faster to compare. Case does not count.
constexpr quint64 named(QStringView text, quint64 name = 1) {
    for (qsizetype i = 0; i < text.size(); ++i) name = name * 1'099'511'628'211 ^ (text[i].unicode() | 0x20);
    return name;
}

consteval quint64 operator""_name(const char16_t* at, size_t size) { return named({at, qsizetype(size)}); }

// How an element affects the text in and around it. The last three are left out; `besideContent` only in whole pages.
enum class Kind { separates, inText, endsLine, alone, raw, besideContent, struck, omitted };

Kind kindOf(quint64 name) {
    static const auto kinds = [] {
        QHash<quint64, Kind> kinds;
        auto add = [&](Kind kind, const QString& names) {
            for (const auto& name : names.split(' ')) kinds.insert(named(name), kind);
        };
        add(Kind::inText, "a abbr b bdi bdo big cite code dfn em font i ins kbd mark q samp small span");
        add(Kind::inText, "strong tt time u var wbr");
        add(Kind::endsLine, "p div li dd tr h1 h2 h3 h4 h5 h6");
        // These have no end, or hold the whole page.
        add(Kind::alone, "html body area base br col embed hr img input link meta source track");
        // Their content has no tags.
        add(Kind::raw, "script style");
        add(Kind::struck, "del s strike");
        add(Kind::omitted, "nav svg template");
        add(Kind::besideContent, "noscript header footer aside form iframe");
        return kinds;
    }();
    return kinds.value(name, Kind::separates);
}

struct Tag {
    quint64 name = 1;
    // The element that it acts as: a row made of other elements counts as a table.
    quint64 role = 1;
    Kind kind = Kind::separates;
    bool closes = false, isEmpty = false, isHidden = false;
    // After its ">", or after the content of a script or style sheet.
    qsizetype end = 0;
    QStringView inside;
    QVarLengthArray<std::pair<quint64, QStringView>, 8> attributes;

    QStringView value(quint64 attribute) const {
        for (const auto& [name, value] : attributes)
            if (name == attribute) return value;
        return {};
    }
};

// Finds what a page's own styles hide. Only selectors with one or two names count: "td", ".old", "td.old".
class Styles {
public:
    void add(const Tag& sheet) {
        static const QRegularExpression remark(R"((?s)/\*.*?(\*/|\z)|<!--|-->)"),
            rule(R"(\G([^{}]*+)\{((?:[^{}]++|\{(?2)\})*+)\})");
        // Sheets for other media, such as print, do not count.
        if (sheet.inside.isEmpty() || !QStringView(u"all screen").contains(sheet.value(u"media"_name)))
            return;
        for (const auto& found : rule.globalMatch(sheet.inside.toString().remove(remark))) {
            auto look = lookOf(found.capturedView(2));
            if (look < 0) continue;
            for (auto selector : found.capturedView(1).split(u',')) {
                auto names = selector.trimmed();
                auto second = std::max<qsizetype>({0, names.indexOf(u'.', 1), names.indexOf(u'#', 1)});
                auto first = named(names.first(second > 0 ? second : names.size()));
                auto rank = 2 * int(names.count(u'.') + 3 * names.count(u'#'));
                m_looks[first * named(names.sliced(second))] = look + rank;
            }
        }
    }

    bool hide(const Tag& tag) const {
        auto style = tag.value(u"style"_name);
        if (style.isEmpty() && m_looks.isEmpty()) return false;
        int look = lookOf(style) + inElement;
        QVarLengthArray<quint64, 16> names{tag.name, named(tag.value(u"id"_name), named(u"#"))};
        for (auto name : tag.value(u"class"_name).tokenize(u' '))
            names.push_back(named(name.trimmed(), named(u".")));
        names.resize(std::min<qsizetype>(names.size(), 16));
        for (auto one : names)
            for (auto other : names) look = std::max(look, m_looks.value(one * other));
        return look % 2 == 1;
    }

private:
    // The greatest look wins. An odd look hides the element; below 0 the style says nothing.
    static constexpr int inElement = 10, struckOut = 99;
    static int lookOf(QStringView style) {
        auto text = style.toString().remove(u' ').toLower();
        if (text.contains(u"visibility:hidden") || text.contains(u"line-through")) return struckOut;
        auto display = text.lastIndexOf(u"display:");
        return display < 0 ? -inElement : text.sliced(display).startsWith(u"display:none") ? 1 : 0;
    }

    // The key is the product of the selector's two names, or the square of its only name.
    QHash<quint64, int> m_looks;
};

// An article is longer than this, a teaser shorter.
constexpr qsizetype longText = 400;

// Some programs put the whole page into a form, and some hide it until their scripts have run.
enum class Source { piece, document, page, pageInForm, hiddenPage };

// Reads the page in one pass.
class Reader {
public:
    Reader(QStringView html, Source source) : m_html(html), m_source(source) {
        m_text.reserve(html.size());
        while (m_at < m_html.size())
            if (m_html[m_at] != u'<' || !readTag()) readText();
        for (; !m_tables.empty(); m_tables.pop_back()) endRow();
    }

    // Only the article if the page has a long one.
    QString text() const {
        for (const auto* part : {&m_article, &m_main})
            if (part->isLong) return m_text.sliced(part->begin, part->end - part->begin).trimmed();
        return m_text;
    }

private:
    struct Cell {
        int columns = 1, rows = 0;
        // Where its text begins. A cell without text shows the labels of its pictures.
        qsizetype begin = -1;
        QString text;
    };
    struct Table {
        // The cells of the current row.
        std::vector<Cell> cells;
        bool givesShape = false;
        // By column: cells that reach down into the next rows.
        std::map<qsizetype, Cell> above;
        // The element that acts as the table, and how many elements of that name are open.
        quint64 name = u"table"_name;
        int depth = 1;
    };
    struct Part {
        std::vector<qsizetype> open;
        qsizetype begin = 0, end = -1;
        bool isLong = false;
    };

    // ---- Text

    // Reads a run of plain letters, or one other character.
    void readText() {
        auto begin = m_at;
        while (m_at < m_html.size() && m_html[m_at] > u' ' && m_html[m_at] < u'\x7F' && m_html[m_at] != u'<'
               && m_html[m_at] != u'&')
            ++m_at;
        if (m_at > begin) return add(m_html.sliced(begin, m_at - begin));
        QString entity;
        auto text = signAt(m_html, m_at, entity);
        if (text.isEmpty()) return;
        auto code = text[0].unicode();
        bool endsLine = (code >= 0x0A && code <= 0x0D) || code == 0x85 || code == 0x2028 || code == 0x2029;
        if (!endsLine && code != ' ' && code != '\t' && !(m_opensCell && text[0].isSpace())) return add(text);
        // Within a sentence, a line break is a blank.
        m_isBroken |= endsLine;
        m_gap = std::max(m_gap, endsLine && (m_keepsLines || m_followsTag) ? lineEnd : blank);
    }

    void add(QStringView text) {
        if (m_opensCell) m_gap = lineEnd;
        // Prices come in pieces: "$", "89", ".", "99".
        if (m_touches && m_gap == nothing && !QStringView(u".,").contains(text[0])
            && !QStringView(text[0].isDigit() ? u"$€£¥([.," : u"([").contains(m_text.back()))
            m_gap = blank;
        if (m_gap != nothing && !m_text.isEmpty()) m_text += m_gap == blank ? u' ' : u'\n';
        if (m_opensCell) m_tables.back().cells.back().begin = m_text.size();
        if (m_link == opened) m_link = m_text.size();
        if (m_shifted == opened) m_shifted = m_text.size();
        m_gap = nothing;
        m_opensCell = m_followsTag = m_isBroken = m_touches = false;
        m_text += text;
    }

    void separate(bool endsLine = false) {
        m_gap = std::max(m_gap, endsLine || m_isBroken ? lineEnd : blank);
        m_followsTag = true;
        m_isBroken = false;
    }

    // ---- Tags

    bool readTag() {
        auto tag = tagAt(m_at);
        if (tag.end == 0) return false;
        auto begin = std::exchange(m_at, tag.end);
        if (tag.name == u""_name) return true;
        bool isShut = tag.name == u"dialog"_name && tag.value(u"open"_name).isNull();
        tag.isHidden = !tag.closes && (isShut || !tag.value(u"hidden"_name).isNull() || m_styles.hide(tag));
        bool showsAll = m_source == Source::piece || m_source == Source::hiddenPage;
        if (tag.name == u"style"_name && !showsAll) m_styles.add(tag);
        if (auto end = isOmitted(tag) ? endOf(tag) : 0; end > 0) {
            m_at = end;
            if (tag.kind != Kind::struck && tag.kind != Kind::inText) separate();
        } else if (findRole(tag); tag.kind == Kind::inText && tag.role == tag.name) {
            readInText(tag, begin);
        } else if (tag.name == u"sup"_name || tag.name == u"sub"_name) {
            if (tag.closes && m_shifted >= 0) place(tag.name == u"sup"_name);
            m_shifted = tag.closes ? closed : opened;
        } else {
            readBlock(tag);
        }
        if (!m_opensCell || tag.isHidden) return true;
        for (auto label : {tag.value(u"alt"_name), tag.value(u"aria-label"_name)})
            if (!label.isEmpty()) m_tables.back().cells.back().text.append(label) += ' ';
        return true;
    }

    // The tag at this "<". A plain "<" gives no end, and a comment no name.
    Tag tagAt(qsizetype at) {
        Tag tag;
        auto next = at < m_lastTag ? m_html[at + 1] : QChar();
        if (!(next.isLetter() || next == u'/' || next == u'!' || next == u'?')) return tag;
        if (next == u'!' && m_hasComments && m_html.sliced(at).startsWith(u"<!--")) {
            tag.end = m_html.indexOf(u"-->", at + 2) + 3;
            m_hasComments = tag.end > at + 2;
            if (m_hasComments) return tag;
        }
        tag.closes = next == u'/';
        auto nameEnd = at + (tag.closes ? 2 : 1);
        tag.name = tag.role = nameAt(nameEnd);
        tag.kind = kindOf(tag.name);
        readAttributes(tag, nameEnd);
        tag.isEmpty = tag.closes || m_html[tag.end - 2] == u'/';
        if (tag.kind != Kind::raw || tag.isEmpty || m_unclosed.contains(tag.name)) return tag;
        auto end = m_html.indexOf(tag.name == u"style"_name ? u"</style" : u"</script", tag.end,
                                  Qt::CaseInsensitive);
        if (end < 0) m_unclosed.insert(tag.name);
        if (end >= 0) tag.inside = m_html.sliced(tag.end, end - tag.end);
        tag.end += tag.inside.size();
        return tag;
    }

    quint64 nameAt(qsizetype& at) const {
        auto begin = at;
        while (at < m_html.size() && (m_html[at].isLetterOrNumber() || m_html[at] == u'-')) ++at;
        return named(m_html.sliced(begin, at - begin));
    }

    void readAttributes(Tag& tag, qsizetype at) {
        auto nameEnd = at;
        bool isValue = false;
        while (at < m_html.size() && m_html[at] != u'>') {
            auto begin = at;
            QChar sign = m_html[at++];
            isValue |= sign == u'=';
            if (sign == u'=' || sign.isSpace()) continue;
            bool isQuoted = m_hasQuotes && isValue && (sign == u'"' || sign == u'\'');
            if (isQuoted) at = m_html.indexOf(sign, begin = at) + 1;
            if (at == 0) at = m_html.size() + 1;
            while (!isQuoted && at < m_html.size() && m_html[at] != u'>' && !m_html[at].isSpace()
                   && (isValue || m_html[at] != u'='))
                ++at;
            auto text = m_html.sliced(begin, at - begin - isQuoted);
            if (!isValue) tag.attributes.push_back({named(text), u""});
            if (std::exchange(isValue, false) && !tag.attributes.empty()) tag.attributes.back().second = text;
        }
        // An unclosed quotation mark would take the rest of the page.
        m_hasQuotes = m_hasQuotes && at < m_html.size();
        tag.end = (at < m_html.size() ? at : m_html.indexOf(u'>', nameEnd)) + 1;
    }

    void readInText(const Tag& tag, qsizetype begin) {
        bool isLink = tag.name == u"a"_name;
        // Elements that touch are separate on a page, as in a menu. In documents they may be parts of one word.
        bool standsApart = isLink || m_source != Source::document;
        if (standsApart && !tag.closes && m_afterText == begin) m_touches = !m_text.isEmpty();
        if (standsApart && tag.closes) m_afterText = m_at;
        if (isLink && tag.closes && m_link >= 0) markNote(m_link, m_shifted >= 0);
        if (isLink) m_link = tag.closes ? closed : opened;
    }

    void findRole(Tag& tag) {
        auto role = tag.name == u"tr"_name ? QStringView() : tag.value(u"role"_name);
        if (role == u"row") tag.role = u"table"_name;
        if (role.endsWith(u"cell") || role.endsWith(u"header")) tag.role = u"td"_name;
        // A closing tag names no role, so the open elements of its name are counted.
        if (m_tables.empty() || m_tables.back().name != tag.name || role == u"row") return;
        if ((m_tables.back().depth += tag.closes ? -1 : 1) == 0) tag.role = u"table"_name;
    }

    void readBlock(const Tag& tag) {
        // A link around a block is no note mark, and the text before it may be rewritten from here on.
        m_link = m_shifted = closed;
        bool isTable = tag.role == u"table"_name, isRow = tag.role == u"tr"_name;
        if (isTable && !tag.closes && !m_tables.empty()) m_tables.back().givesShape = true;
        if (isRow || (isTable && tag.closes)) endRow();
        if (isTable && tag.closes && !m_tables.empty()) m_tables.pop_back();
        if (isTable && !tag.closes) m_tables.push_back({.name = tag.name});
        if (isRow && m_tables.empty()) m_tables.emplace_back();
        if (tag.name == u"pre"_name) m_keepsLines = !tag.closes;
        if (tag.name == u"article"_name) hold(m_article, tag.closes);
        if (tag.name == u"main"_name) hold(m_main, tag.closes);
        separate((tag.kind == Kind::endsLine && tag.closes) || tag.name == u"br"_name);
        bool isCell = tag.role == u"td"_name || tag.role == u"th"_name;
        if (isTable) m_opensCell = false;
        if (!isCell || tag.closes || m_tables.empty()) return;
        auto reach = [&](quint64 name) { return std::clamp(tag.value(name).toInt(), 1, 50); };
        m_tables.back().cells.push_back({reach(u"colspan"_name), reach(u"rowspan"_name)});
        m_opensCell = true;
    }

    void hold(Part& part, bool closes) {
        if (!m_tables.empty()) m_tables.back().givesShape = true;
        if (!closes) part.open.push_back(m_text.size());
        if (!closes || part.open.empty() || m_source < Source::page) return;
        auto begin = part.open.back();
        part.open.pop_back();
        part.begin = part.end < 0 ? begin : std::min(part.begin, begin);
        part.end = m_text.size();
        part.isLong |= Text::isLongerThan(m_text.sliced(begin).trimmed(), longText);
    }

    // ---- What is left out

    bool isOmitted(Tag& tag) const {
        // An article's own header names its writer.
        bool isOwnHeader = tag.name == u"header"_name && !(m_article.open.empty() && m_main.open.empty());
        if (isOwnHeader || (tag.name == u"form"_name && m_source > Source::page)) tag.kind = Kind::separates;
        if (tag.name == u"select"_name && m_source > Source::page) tag.kind = Kind::omitted;
        bool isLeftOut = tag.kind >= (m_source < Source::page ? Kind::struck : Kind::besideContent)
                         || (tag.isHidden && tag.kind != Kind::alone);
        return isLeftOut && !tag.isEmpty && m_unclosed.size() < 16;
    }

    // Where an element ends: at the next tag of its name if those are not always closed. The last one is kept.
    qsizetype endOf(const Tag& tag) {
        qsizetype nextOne = 0;
        int depth = 1;
        for (auto at = m_html.indexOf(u'<', tag.end); at >= 0; at = m_html.indexOf(u'<', at)) {
            auto other = tagAt(at);
            auto begin = std::exchange(at, std::max(at + 1, other.end));
            if (other.name != tag.name) continue;
            if (nextOne == 0) nextOne = other.closes ? other.end : begin;
            depth += other.closes ? -1 : 1;
            if (depth == 0) return other.end;
            if (m_unclosed.contains(tag.name)) return nextOne;
        }
        m_unclosed.insert(tag.name);
        return nextOne;
    }

    // ---- Tables

    // Writes a row as one line, with a place for each cell. A row with a table or much text is only layout.
    void endRow() {
        constexpr qsizetype longestRow = 1000, mostCells = 200;
        m_opensCell = false;
        if (m_tables.empty() || m_tables.back().cells.empty()) return;
        separate(true);
        auto& table = m_tables.back();
        auto cells = std::exchange(table.cells, {});
        if (std::exchange(table.givesShape, false) || std::ssize(cells) > mostCells) return;
        auto row = m_text.size();
        qsizetype length = 0;
        for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) {
            bool isEmpty = cell->begin < 0;
            auto text = isEmpty ? decodeEntities(cell->text) : m_text.sliced(cell->begin, row - cell->begin);
            cell->text = text.simplified();
            length += cell->text.size();
            if (!isEmpty) row = cell->begin;
        }
        if (length == 0 || length > longestRow) return;
        QStringList texts;
        // Cells from the rows above may lie behind the last cell.
        cells.push_back({.columns = 0});
        for (auto& cell : cells) {
            for (Cell* above; (above = &table.above[texts.size()])->rows > 0; --above->rows)
                texts += above->text;
            // Repeated cells must not make the text longer than the page.
            if (m_text.size() > m_html.size()) cell.columns = cell.rows = std::min(cell.columns, 1);
            for (--cell.rows; cell.columns > 0; --cell.columns) {
                if (cell.rows > 0) table.above[texts.size()] = cell;
                texts += std::exchange(cell.text, "");
            }
        }
        if (texts.size() == 1) return;
        while (texts.back().isEmpty()) texts.pop_back();
        if (row > 0 && row == m_text.size()) m_text += u'\n', ++row;
        m_text.truncate(row);
        m_text += texts.join(" | ").trimmed();
    }

    // Replaces raised or lowered text with signs such as "²".
    void place(bool isRaised) {
        constexpr qsizetype longest = 20;
        auto position = isRaised ? Typesetting::Position::above : Typesetting::Position::below;
        auto text = m_text.sliced(m_shifted).remove(u' ');
        bool fillsLink = m_link == m_shifted && m_html.sliced(m_at).startsWith(u"</a");
        if (text.size() > longest || (fillsLink && markNote(m_shifted, true))) return;
        auto after = m_html.mid(m_at, 60);
        while (after.startsWith(u'<') && after.contains(u'>')) after = after.sliced(after.indexOf(u'>') + 1);
        auto before = QStringView(m_text).first(m_shifted).last(std::min(m_shifted, longest));
        text = Typesetting::written(text, position, before, decodeEntities(after.left(16).toString()));
        m_text.truncate(m_shifted);
        m_text += text;
    }

    // A note's mark is a link that directly follows a word: "45[2]".
    bool markNote(qsizetype begin, bool isRaised) {
        auto mark = QStringView(m_text).sliced(begin);
        auto last = begin > 0 ? m_text[begin - 1] : u' ';
        bool isNote = !last.isSpace() && mark.size() <= 4 && !QStringView(u"[(").contains(last)
                      && !QStringView(u"[(").contains(mark[0])
                      && (isRaised || std::ranges::all_of(mark, [](QChar c) { return c.isDigit(); }));
        if (isNote) m_text.insert(begin, u'[') += u']';
        return isNote;
    }

    QStringView m_html;
    Source m_source;
    qsizetype m_at = 0, m_lastTag = m_html.lastIndexOf(u'>');
    // Whether all comments and quotation marks were closed so far.
    bool m_hasComments = true, m_hasQuotes = true;
    Styles m_styles;

    QString m_text;
    // The gap between the text so far and the next character.
    enum Gap { nothing, blank, lineEnd } m_gap = nothing;
    bool m_keepsLines = false, m_opensCell = false, m_touches = false;
    // Since the last sign: whether a block began or ended, and whether the source went to a new line after that.
    bool m_followsTag = true, m_isBroken = false;
    // Where the text of the open link begins, and that of the raised or lowered text.
    static constexpr qsizetype closed = -1, opened = -2;
    qsizetype m_link = closed, m_shifted = closed;
    // The place right after the last inline element.
    qsizetype m_afterText = -1;
    std::vector<Table> m_tables;
    Part m_article, m_main;
    // The names of elements that are not always closed.
    QSet<quint64> m_unclosed;
};

} // namespace

std::optional<QString> decoded(const QByteArray& page, const QByteArray& charset) {
    QStringDecoder unicode(QStringDecoder::encodingForData(page).value_or(QStringDecoder::Utf8));
    QString text = unicode(page);
    if (!unicode.hasError()) return text;
    static const QRegularExpression declaration(R"((?:charset|encoding)\s*=\s*["']?([\w.:-]+))",
                                                QRegularExpression::CaseInsensitiveOption);
    auto declared = declaration.match(QString::fromLatin1(page.left(2048))).captured(1).toLatin1();
    for (const auto& name : {charset, declared}) {
        auto encoding = QStringDecoder::encodingForName(name);
        // Many servers and pages wrongly claim to be Unicode.
        if (encoding == QStringDecoder::Utf8) continue;
        // On the web, Latin 1 means windows-1252, which also has dashes and quotation marks.
        QStringDecoder named(encoding == QStringDecoder::Latin1 ? "windows-1252" : name.constData());
        if (named.isValid()) return named(page);
    }
    // A few damaged letters do not mean another encoding.
    auto damaged = text.count(QChar::ReplacementCharacter);
    auto foreign = std::ranges::count_if(text, [](QChar c) { return c.unicode() >= 0x80; });
    return foreign >= 2 * damaged ? std::optional(text) : std::nullopt;
}

QString decodeEntities(const QString& text) {
    if (!text.contains(u'&')) return text;
    QString decoded, entity;
    for (qsizetype at = 0; at < text.size();) decoded += signAt(text, at, entity);
    return decoded;
}

QString plain(const QString& html) { return Reader(html, Source::piece).text(); }
QString document(const QString& html) {
    auto text = Reader(html, Source::document).text(), whole = text.size() > longText ? text : plain(html);
    return whole.size() > 10 * text.size() ? whole : text;
}

QString readable(const QString& html) {
    static const QRegularExpression mayHide("<(form|style)\\b", QRegularExpression::CaseInsensitiveOption);
    auto text = Reader(html, Source::page).text();
    if (Text::isLongerThan(text, longText) || !html.contains(mayHide)) return text;
    auto inForm = Reader(html, Source::pageInForm).text();
    bool isAllInForm = text.trimmed().isEmpty() && !inForm.trimmed().isEmpty();
    if (isAllInForm || Text::isLongerThan(inForm, longText)) return inForm;
    auto whole = Reader(html, Source::hiddenPage).text();
    return whole.size() > std::max(longText, 10 * text.size()) ? whole : text;
}

bool opens(QStringView html, qsizetype at, QStringView name) {
    auto end = at + 1 + name.size();
    return html.sliced(at + 1).startsWith(name, Qt::CaseInsensitive)
           && (end == html.size() || !(html[end].isLetterOrNumber() || html[end] == u'_'));
}

} // namespace orvane::HTMLText

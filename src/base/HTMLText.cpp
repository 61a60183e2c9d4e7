#include "base/HTMLText.h"

#include "base/Text.h"
#include "base/Typesetting.h"

#include <QHash>
#include <QRegularExpression>
#include <QStringDecoder>

#include <algorithm>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

namespace orvane::HTMLText {

namespace {

// ---- Entities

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

// What the "&" here begins, up to its ";". Null when that is no character.
QString signAt(QStringView text, qsizetype at, qsizetype& end, bool isWithinAnother = false) {
    static const auto signs = [] {
        QHash<QString, QString> signs;
        for (auto name : {"nbsp", "ensp", "emsp", "thinsp"}) signs.insert(name, " ");
        for (auto name : {"zwnj", "zwj", "lrm", "rlm", "shy"}) signs.insert(name, "");
        for (const auto& each : QString(namedSigns).split(' ')) signs.insert(each.chopped(1), each.last(1));
        return signs;
    }();
    end = at + 1;
    if (end < text.size() && text[end] == u'#') ++end;
    while (end < text.size() && text[end].isLetterOrNumber()) ++end;
    if (end >= text.size() || text[end] != u';') return {};
    auto name = text.sliced(at + 1, end++ - at - 1);
    if (name == u"amp" && !isWithinAnother) {
        // Some pages write the "&" of a letter as an entity of its own: "&amp;eacute;".
        qsizetype letterEnd = 0;
        auto letter = signAt(text, end - 1, letterEnd, true);
        if (letter.isEmpty() || !(letter[0].isLetter() || text[end] == u'#')) return "&";
        end = letterEnd;
        return letter;
    }
    if (!name.startsWith(u'#')) return signs.value(name.toString());
    bool isHex = name.startsWith(u"#x"), isNumber = false;
    auto code = name.sliced(isHex ? 2 : 1).toUInt(&isNumber, isHex ? 16 : 10);
    if (!isNumber || code > 0x10FFFF || (code >= 0xD800 && code <= 0xDFFF)) return {};
    return QStringView(QChar::fromUcs4(char32_t(code))).toString();
}

// ---- Tags

// The names of elements are compared as numbers, which differ where the names do. Capitals count as small letters.
constexpr quint64 withLetter(quint64 name, char16_t letter) {
    return name * 1'099'511'628'211 ^ (letter | 0x20);
}
constexpr quint64 named(std::string_view text) {
    quint64 name = 0;
    for (char letter : text) name = withLetter(name, char16_t(letter));
    return name;
}

enum class Kind { separates, inText, endsLine, alone, raw, struck, omitted, besideContent };

// What an element does to the text in it and around it.
Kind kindOf(quint64 name) {
    static const auto kinds = [] {
        const std::pair<Kind, const char*> names[] = {
            {Kind::inText,
             "a abbr b bdi bdo big cite code dfn em font i ins kbd mark q samp small span strong tt "
             "time u var wbr"},
            {Kind::endsLine, "br p div li tr h1 h2 h3 h4 h5 h6"},
            // These have no end, or hold the whole page.
            {Kind::alone, "html body hr img input link meta source col"},
            // What looks like a tag in these is none.
            {Kind::raw, "script style"},
            {Kind::struck, "del s strike"},
            {Kind::omitted, "nav svg template"},
            {Kind::besideContent, "noscript header footer aside form iframe"}};
        QHash<quint64, Kind> kinds;
        for (const auto& [kind, list] : names) {
            for (const auto& name : QByteArray(list).split(' '))
                kinds.insert(named(name.toStdString()), kind);
        }
        return kinds;
    }();
    return kinds.value(name, Kind::separates);
}

struct Tag {
    quint64 name = 0;
    // The element of a table that it stands for: a row of other elements is a table of its own.
    quint64 role = 0;
    Kind kind = Kind::separates;
    bool closes = false, isHidden = false;
    int columns = 1, rows = 1;
    // Behind its ">".
    qsizetype end = 0;

    void note(QStringView attribute, QStringView value) {
        auto is = [&](QStringView known) {
            return attribute.size() == known.size() && attribute.compare(known, Qt::CaseInsensitive) == 0;
        };
        if (is(u"hidden")) isHidden = true;
        if (is(u"open") && name == named("dialog")) isHidden = false;
        if (is(u"colspan")) columns = std::clamp(value.toInt(), 1, 50);
        if (is(u"rowspan")) rows = std::clamp(value.toInt(), 1, 50);
        if (is(u"role") && name != named("tr")) {
            if (value == u"row") role = named("table");
            for (QStringView cell : {u"cell", u"gridcell", u"columnheader", u"rowheader"})
                if (value == cell) role = named("td");
        }
        if (!is(u"style")) return;
        auto style = value.toString().remove(u' ').toLower();
        for (QStringView hiding : {u"display:none", u"visibility:hidden", u"line-through"})
            isHidden |= style.contains(hiding);
    }
};

// ---- The reader

// An article has more characters than this, a teaser has not.
constexpr qsizetype longText = 400;

// Some programs put the whole page into a form.
enum class Source { piece, document, page, pageInForm };

// Passes over the page once.
class Reader {
public:
    Reader(QStringView html, Source source) : m_html(html), m_source(source) {
        m_text.reserve(html.size());
        while (m_at < m_html.size() || goBack()) {
            if (m_html[m_at] == u'<' && readTag()) continue;
            if (m_omitted == 0) {
                readText();
            } else {
                auto next = m_html.indexOf(u'<', m_at + 1);
                m_at = next < 0 ? m_html.size() : next;
            }
        }
        for (; !m_tables.empty(); m_tables.pop_back()) endRow();
    }

    const QString& text() const { return m_text; }
    // The article alone where there is a long one.
    QString content() const {
        for (const auto* part : {&m_article, &m_main}) {
            if (part->isLong) return m_text.sliced(part->begin, part->end - part->begin).trimmed();
        }
        return m_text;
    }

private:
    struct Cell {
        int columns = 1, rows = 0;
        // Where its text begins, unless it is empty.
        qsizetype begin = -1;
        QString text;
    };
    struct Table {
        // Of the row that is being read.
        std::vector<Cell> cells;
        bool givesShape = false;
        // By column: what reaches down into the next rows.
        std::map<qsizetype, Cell> above;
        // The element that is the table, and how many of that name are open.
        quint64 name = named("table");
        int depth = 1;
    };
    struct Part {
        std::vector<qsizetype> open;
        qsizetype begin = -1, end = -1;
        bool isLong = false;
    };

    // ---- Text

    // A word, or what stands between two.
    void readText() {
        auto end = m_at;
        while (end < m_html.size() && m_html[end] > u' ' && m_html[end] < u'\x7F' && m_html[end] != u'<'
               && m_html[end] != u'&')
            ++end;
        if (end > m_at) return add(m_html.sliced(std::exchange(m_at, end), end - m_at));
        auto entity = m_html[m_at] == u'&' ? signAt(m_html, m_at, end) : QString();
        if (entity.isNull()) end = m_at + 1;
        auto text = entity.isNull() ? m_html.sliced(m_at, 1) : QStringView(entity);
        m_at = end;
        if (text.isEmpty()) return;
        auto code = text[0].unicode();
        bool endsLine = (code >= 0x0A && code <= 0x0D) || code == 0x85 || code == 0x2028 || code == 0x2029;
        if (!endsLine && code != ' ' && code != '\t' && !(m_opensCell && text[0].isSpace())) return add(text);
        // In the middle of a sentence a line break is a blank.
        m_isBroken |= endsLine;
        leaveGap(endsLine && (m_keepsLines || m_followsTag));
    }

    void add(QStringView text) {
        if (m_opensCell) m_gap = u'\n';
        // Prices come in pieces: "$", "89", ".", "99".
        if (m_touches && m_gap.isNull() && !QStringView(u".,").contains(text[0])
            && !QStringView(text[0].isDigit() ? u"$€£¥([.," : u"([").contains(m_text.back()))
            m_gap = u' ';
        if (!m_gap.isNull() && !m_text.isEmpty()) m_text += m_gap;
        if (m_opensCell) m_tables.back().cells.back().begin = m_text.size();
        m_gap = {};
        m_opensCell = m_followsTag = m_isBroken = m_touches = false;
        m_text += text;
    }

    void leaveGap(bool endsLine) {
        if (endsLine || m_gap.isNull()) m_gap = endsLine ? u'\n' : u' ';
    }

    void separate(bool endsLine = false) {
        leaveGap(endsLine || m_isBroken);
        m_followsTag = true;
        m_isBroken = false;
    }

    // ---- Tags

    // Reads what begins at this "<", unless it is only that.
    bool readTag() {
        auto next = m_at + 1 < m_html.size() ? m_html[m_at + 1] : QChar();
        if (!m_hasTags || !(next.isLetter() || next == u'/' || next == u'!' || next == u'?')) return false;
        if (next == u'!' && m_hasComments && m_html.sliced(m_at).startsWith(u"<!--")) {
            auto end = m_html.indexOf(u"-->", m_at + 2);
            m_hasComments = end > 0;
            if (m_hasComments) m_at = end + 3;
            if (m_hasComments) return true;
        }

        auto end = m_at + (next == u'/' ? 2 : 1);
        Tag tag{.name = nameAt(end), .closes = next == u'/'};
        tag.isHidden = tag.name == named("dialog");
        tag.end = m_hasQuotes ? readAttributes(tag, end) : 0;
        // A quotation mark that nobody closes would take the rest of the page.
        m_hasQuotes = tag.end > 0;
        if (!m_hasQuotes) tag.end = m_html.indexOf(u'>', end) + 1;
        m_hasTags = tag.end > 0;
        if (!m_hasTags) return false;

        auto begin = std::exchange(m_at, tag.end);
        tag.kind = kindOf(tag.name);
        if (tag.kind == Kind::raw && !tag.closes) {
            separate();
            skipRaw(tag);
        } else if (m_omitted != 0) {
            omit(tag, begin);
        } else if (!tag.closes && isOmitted(tag)) {
            m_omitted = tag.name;
            m_omittedFrom = m_at;
            m_depth = 1;
            if (tag.kind != Kind::struck && tag.kind != Kind::inText) separate();
        } else if (findRole(tag); tag.kind == Kind::inText && tag.role == 0) {
            readInText(tag, begin);
        } else if (tag.name == named("sup") || tag.name == named("sub")) {
            if (tag.closes)
                place(tag.name == named("sup") ? Typesetting::Position::above : Typesetting::Position::below);
            m_shifted = tag.closes ? -1 : m_text.size();
        } else {
            readBlock(tag);
        }
        return true;
    }

    quint64 nameAt(qsizetype& at) const {
        quint64 name = 0;
        for (; at < m_html.size() && (m_html[at].isLetterOrNumber() || m_html[at] == u'-'); ++at)
            name = withLetter(name, m_html[at].unicode());
        return name;
    }

    // Where the tag ends; 0 when it does not.
    qsizetype readAttributes(Tag& tag, qsizetype at) const {
        auto skip = [&](auto isMeant) {
            auto begin = at;
            while (at < m_html.size() && m_html[at] != u'>' && isMeant(m_html[at])) ++at;
            return m_html.sliced(begin, at - begin);
        };
        auto isSpace = [](QChar sign) { return sign.isSpace(); };
        while (at < m_html.size() && m_html[at] != u'>') {
            auto name = skip([](QChar sign) { return !sign.isSpace() && sign != u'='; });
            skip(isSpace);
            QStringView value;
            if (!skip([&](QChar sign) { return sign == u'='; }).isEmpty()) {
                skip(isSpace);
                QChar quote = at < m_html.size() ? m_html[at] : QChar();
                if (quote == u'"' || quote == u'\'') {
                    auto end = m_html.indexOf(quote, at + 1);
                    if (end < 0) return 0;
                    value = m_html.sliced(at + 1, end - at - 1);
                    at = end + 1;
                } else {
                    value = skip([](QChar sign) { return !sign.isSpace(); });
                }
            }
            tag.note(name, value);
        }
        return at < m_html.size() ? at + 1 : 0;
    }

    void readInText(const Tag& tag, qsizetype begin) {
        bool isLink = tag.name == named("a");
        // What touches here stands side by side on a page, as in a menu. Programs that write letters cut words so.
        bool standsApart = isLink || m_source != Source::document;
        if (standsApart && !tag.closes && m_afterText == begin) m_touches = !m_text.isEmpty();
        if (standsApart && tag.closes) m_afterText = m_at;
        if (isLink && tag.closes) markNote(beginOf(m_link), m_shifted >= 0);
        if (isLink) m_link = tag.closes ? -1 : m_text.size();
    }

    // The end of a row does not say that it is one.
    void findRole(Tag& tag) {
        if (m_tables.empty() || m_tables.back().name != tag.name || tag.role == named("table")) return;
        if ((m_tables.back().depth += tag.closes ? -1 : 1) == 0) tag.role = named("table");
    }

    void readBlock(const Tag& tag) {
        // What holds a block is no mark, and other text may be counted from here on.
        m_link = m_shifted = -1;
        auto name = tag.role != 0 ? tag.role : tag.name;
        bool isTable = name == named("table"), isRow = name == named("tr");
        if (isTable && !tag.closes && !m_tables.empty()) m_tables.back().givesShape = true;
        if (isRow || (isTable && tag.closes)) endRow();
        if (isTable && tag.closes && !m_tables.empty()) m_tables.pop_back();
        if ((isTable && !tag.closes) || (isRow && m_tables.empty())) m_tables.emplace_back();
        if (isTable && !tag.closes) m_tables.back().name = tag.name;
        if (tag.name == named("pre")) m_keepsLines = !tag.closes;
        if (tag.name == named("article")) hold(m_article, tag.closes);
        if (tag.name == named("main")) hold(m_main, tag.closes);
        separate(tag.kind == Kind::endsLine && (tag.closes || tag.name == named("br")));
        bool isCell = name == named("td") || name == named("th");
        if (isTable) m_opensCell = false;
        if (!isCell || tag.closes || m_tables.empty()) return;
        m_tables.back().cells.push_back({tag.columns, tag.rows});
        m_opensCell = true;
    }

    void hold(Part& part, bool closes) {
        if (!m_tables.empty()) m_tables.back().givesShape = true;
        if (!closes) {
            part.open.push_back(m_text.size());
            if (part.begin < 0) part.begin = m_text.size();
        } else if (!part.open.empty()) {
            part.end = m_text.size();
            part.isLong =
                part.isLong || Text::isLongerThan(m_text.sliced(part.open.back()).trimmed(), longText);
            part.open.pop_back();
        }
    }

    // ---- What is left out

    bool isOmitted(const Tag& tag) const {
        bool isBeside = tag.kind == Kind::besideContent && m_source >= Source::page;
        bool isLeftOut = isBeside || tag.kind == Kind::struck || tag.kind == Kind::omitted
                         || (tag.isHidden && tag.kind != Kind::alone);
        // An article's own header names its writer.
        if (tag.name == named("header") && !(m_article.open.empty() && m_main.open.empty()))
            isLeftOut = tag.isHidden;
        if (m_source == Source::pageInForm && tag.name == named("form")) isLeftOut = false;
        if (m_source == Source::pageInForm && tag.name == named("select")) isLeftOut = true;
        // What is never closed stays.
        return isLeftOut && !closesItself(tag) && m_failures.value(tag.name) < 2 && m_failures.size() < 16;
    }

    bool closesItself(const Tag& tag) const { return m_html[tag.end - 2] == u'/'; }

    void skipRaw(const Tag& tag) {
        if (closesItself(tag) || m_failures.contains(tag.name)) return;
        for (auto close = m_html.indexOf(u"</", m_at); close >= 0; close = m_html.indexOf(u"</", close + 2)) {
            auto end = close + 2;
            if (nameAt(end) != tag.name) continue;
            m_at = close;
            return;
        }
        m_failures[tag.name] = 2;
    }

    // Waits for the end of what is left out. Where not each is closed, the next one ends it too.
    void omit(const Tag& tag, qsizetype begin) {
        if (tag.name != m_omitted) return;
        m_depth += tag.closes ? -1 : 1;
        if (m_depth > 0 && !m_failures.contains(m_omitted)) return;
        m_omitted = 0;
        if (!tag.closes) m_at = begin;
    }

    // The page ended within what is left out: reads it again, with less trust in its tags.
    bool goBack() {
        if (m_omitted == 0) return false;
        m_at = m_omittedFrom;
        if (++m_failures[m_omitted] > 1) m_omitted = 0;
        return m_at < m_html.size();
    }

    // ---- Tables

    // One line, with a place for each cell. A row that holds a table or much text only gives the page its shape: its
    // lines stay.
    void endRow() {
        constexpr qsizetype longestRow = 1000, mostCells = 200;
        m_opensCell = false;
        if (m_tables.empty() || m_tables.back().cells.empty()) return;
        separate(true);
        auto& table = m_tables.back();
        auto cells = std::exchange(table.cells, {});
        if (std::exchange(table.givesShape, false) || std::ssize(cells) > mostCells) return;
        auto begin = m_text.size();
        for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) {
            if (cell->begin < 0) continue;
            cell->text = m_text.sliced(cell->begin, begin - cell->begin).simplified();
            begin = cell->begin;
        }
        if (begin == m_text.size() || m_text.size() - begin > longestRow) return;

        QStringList texts;
        auto takeFromAbove = [&] {
            for (auto* cell = &table.above[0]; (cell = &table.above[texts.size()])->rows > 0; --cell->rows)
                texts += cell->text;
        };
        for (auto& cell : cells) {
            takeFromAbove();
            // What is repeated makes no page longer than it was.
            if (m_text.size() > m_html.size()) cell.columns = cell.rows = 1;
            for (--cell.rows; cell.columns > 0; --cell.columns) {
                if (cell.rows > 0) table.above[texts.size()] = cell;
                texts += std::exchange(cell.text, "");
            }
        }
        takeFromAbove();
        if (texts.size() == 1) return;
        while (texts.back().isEmpty()) texts.pop_back();
        m_text.truncate(begin);
        m_text += texts.join(" | ").trimmed();
    }

    // ---- What stands above its line, or below

    void place(Typesetting::Position position) {
        constexpr qsizetype longest = 20;
        auto begin = beginOf(m_shifted);
        auto text = m_text.sliced(begin).remove(u' ');
        bool fillsLink = m_link == m_shifted && m_html.sliced(m_at).startsWith(u"</a");
        if (text.isEmpty() || text.size() > longest || (fillsLink && markNote(begin, true))) return;
        auto after = m_html.mid(m_at, 60);
        while (after.startsWith(u'<') && after.contains(u'>')) after = after.sliced(after.indexOf(u'>') + 1);
        auto before = QStringView(m_text).first(begin).last(std::min(begin, longest));
        text = Typesetting::written(text, position, before, decodeEntities(after.left(16).toString()));
        m_text.truncate(begin);
        m_text += text;
    }

    // The mark of a note is a link that touches what it is about: "45[2]".
    bool markNote(qsizetype begin, bool isRaised) {
        auto mark = QStringView(m_text).sliced(begin);
        auto last = begin > 0 ? m_text[begin - 1] : u' ';
        bool isNote = !last.isSpace() && !mark.isEmpty() && mark.size() <= 4
                      && !QStringView(u"[(").contains(last) && !QStringView(u"[(").contains(mark[0])
                      && (isRaised || std::ranges::all_of(mark, [](QChar c) { return c.isDigit(); }));
        if (isNote) m_text.insert(begin, u'[') += u']';
        return isNote;
    }

    qsizetype beginOf(qsizetype element) const {
        if (element < 0 || element > m_text.size()) return m_text.size();
        while (element < m_text.size() && m_text[element].isSpace()) ++element;
        return element;
    }

    QStringView m_html;
    Source m_source;
    qsizetype m_at = 0;
    // Whether there is any tag, comment or quotation mark that ends.
    bool m_hasTags = true, m_hasComments = true, m_hasQuotes = true;

    QString m_text;
    // What parts the next sign from the text so far.
    QChar m_gap;
    bool m_keepsLines = false, m_opensCell = false, m_touches = false;
    // Since the last sign: whether a block began or ended, and whether the source went to a new line after that.
    bool m_followsTag = true, m_isBroken = false;
    // Where the text of the link begins that is open, and of what is raised or lowered.
    qsizetype m_link = -1, m_shifted = -1;
    // Where the page goes on behind the last element within a text.
    qsizetype m_afterText = -1;
    std::vector<Table> m_tables;
    Part m_article, m_main;

    // The element that is being left out, and how often the end of one was missing.
    quint64 m_omitted = 0;
    qsizetype m_omittedFrom = 0;
    int m_depth = 0;
    QHash<quint64, int> m_failures;
};

} // namespace

std::optional<QString> decoded(const QByteArray& page, const QByteArray& charset) {
    bool isUtf16 = page.startsWith("\xFF\xFE") || page.startsWith("\xFE\xFF");
    QStringDecoder unicode(isUtf16 ? QStringDecoder::Utf16 : QStringDecoder::Utf8);
    QString text = unicode(page);
    if (!unicode.hasError()) return text;
    static const QRegularExpression declaration(R"((?:charset|encoding)\s*=\s*["']?([\w.:-]+))",
                                                QRegularExpression::CaseInsensitiveOption);
    auto declared = declaration.match(QString::fromLatin1(page.left(2048))).captured(1).toLatin1();
    for (const auto& name : {charset, declared}) {
        auto encoding = QStringDecoder::encodingForName(name);
        // Many a server and page calls itself Unicode and is not.
        if (encoding == QStringDecoder::Utf8) continue;
        // What the web calls Latin 1 has dashes and quotation marks, too.
        QStringDecoder named(encoding == QStringDecoder::Latin1 ? "windows-1252" : name.constData());
        if (named.isValid()) return named(page);
    }
    // A few damaged letters make no other encoding.
    auto damaged = text.count(QChar::ReplacementCharacter);
    auto foreign = std::ranges::count_if(text, [](QChar c) { return c.unicode() >= 0x80; });
    return foreign >= 2 * damaged ? std::optional(text) : std::nullopt;
}

QString decodeEntities(const QString& text) {
    if (!text.contains(u'&')) return text;
    QString decoded;
    for (qsizetype at = 0, end = 0; at < text.size(); at = end) {
        auto sign = text[at] == u'&' ? signAt(text, at, end) : QString();
        if (sign.isNull()) end = at + 1;
        decoded += sign.isNull() ? QStringView(text).sliced(at, 1) : QStringView(sign);
    }
    return decoded;
}

QString plain(const QString& html) { return Reader(html, Source::piece).text(); }

QString document(const QString& html) { return Reader(html, Source::document).text(); }

QString readable(const QString& html) {
    auto text = Reader(html, Source::page).content();
    if (Text::isLongerThan(text, longText) || !html.contains("<form", Qt::CaseInsensitive)) return text;
    auto whole = Reader(html, Source::pageInForm).content();
    return Text::isLongerThan(whole, longText) ? whole : text;
}

bool opens(QStringView html, qsizetype at, QStringView name) {
    auto end = at + 1 + name.size();
    return html.sliced(at + 1).startsWith(name, Qt::CaseInsensitive)
           && (end == html.size() || !(html[end].isLetterOrNumber() || html[end] == u'_'));
}

} // namespace orvane::HTMLText

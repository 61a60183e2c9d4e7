/*
 * Reads light markup into a list of styled runs and turns such runs into plain text, inline HTML
 * or a page of paragraphs and code blocks. Reader goes through the text once, and each row of
 * markers first becomes a run of its own. When a later row closes it, the runs between them get
 * the style and both rows lose the signs they used; whatever is left stays as text. HTML is made
 * only from finished runs, and their text is escaped before any tag is put around it.
 */
#include "ui/island/Markdown.h"

#include "ui/theme/OrvaneTheme.h"

#include <QFontMetricsF>
#include <QRegularExpression>

#include <algorithm>
#include <optional>
#include <set>

namespace orvane::Markdown {

namespace {

// Reads a text once from left to right. Markers that may open something wait in a list until a partner comes.
class Reader {
public:
    // Keeps only a reference, so the text must outlive the reader.
    explicit Reader(const QString& text) : m_text(text) {}

    std::vector<Run> read() {
        while (m_at < m_text.size()) {
            qsizetype plain = m_at, address = nextAddress();
            // Addresses come before markup, so an underscore or asterisk inside one is not taken
            // for a marker. As m_at is still within the text here, an equal position is a real
            // address and not the end.
            if (address == m_at) {
                readAddress();
                continue;
            }
            while (plain < address && !signs.contains(m_text[plain])) ++plain;
            if (plain > m_at) {
                add(m_text.mid(m_at, plain - m_at));
                m_at = plain;
                continue;
            }
            QChar next = m_text[m_at];
            // The escaped sign becomes an ordinary run that is never entered in m_open, so "\*"
            // gives an asterisk that cannot pair. Before a letter the backslash stays, as in
            // "C:\new".
            if (next == u'\\' && m_at + 1 < m_text.size() && m_text[m_at + 1].isPunct()) {
                add(m_text.mid(m_at + 1, 1));
                m_at += 2;
            } else if (next == u'`') {
                readCode();
            } else if (next == u'*' || next == u'_' || next == u'~') {
                readMarker();
            } else if (next == u'[' && readLink()) {
                continue;
            } else {
                add(next);
                ++m_at;
            }
        }
        return joined();
    }

private:
    // Characters that may begin markup.
    static constexpr QStringView signs = u"\\`*_~[";

    // Holds an index and not a pointer, because m_runs may move its elements when it grows. Runs
    // are only appended while reading, so the index stays right.
    struct Marker {
        QChar sign;
        // The index of its run, whose text holds the unused part of the marker.
        size_t run;
    };

    void add(const QString& text) { m_runs.push_back({text}); }

    // The start of the next web address, or the end of the text.
    qsizetype nextAddress() {
        static const QRegularExpression beginning(R"(\bhttps?://(?=[^\s/]))");
        // Searches again only after the reader has passed the last find. Without a further address
        // the end of the text is stored, so the rest is not searched at every step.
        if (m_address < m_at) {
            auto found = beginning.match(m_text, m_at);
            m_address = found.hasMatch() ? found.capturedStart() : m_text.size();
        }
        return m_address;
    }

    void readAddress() {
        QStringView rest = QStringView(m_text).mid(m_at, 2000);
        auto ends = [](QChar sign) { return sign.isSpace() || QStringView(u"<>\"`|“”‘’").contains(sign); };
        QStringView address = rest.first(std::find_if(rest.begin(), rest.end(), ends) - rest.begin());
        // Punctuation at the end belongs to the sentence: "(see https://x.org/a_(b))."
        auto unopened = address.count(u')') - address.count(u'(');
        // For the address in the example, ")" occurs twice and "(" once, so one is unopened. The
        // full stop goes, then one ")", and the second ")" ends the loop. The slashes after the
        // scheme are not in the list, so the address never becomes empty.
        while (QStringView(u".,;:!?'*_~])").contains(address.back())) {
            if (address.back() == u')' && unopened-- <= 0) break;
            address.chop(1);
        }
        m_runs.push_back({.text = address.toString(), .link = address.toString()});
        m_at += address.size();
    }

    qsizetype length(QChar sign, qsizetype from) const {
        qsizetype end = from;
        while (end < m_text.size() && m_text[end] == sign) ++end;
        return end - from;
    }

    // Only a row of exactly as many backticks closes the code; shorter or longer rows in between
    // belong to it. Without a partner the backticks become text and reading goes on right behind
    // them, so markup in the rest still counts.
    void readCode() {
        qsizetype ticks = length(u'`', m_at);
        bool mayClose = !m_unclosed.contains(ticks);
        for (qsizetype end = mayClose ? m_text.indexOf(u'`', m_at + ticks) : -1; end >= 0;) {
            qsizetype closing = length(u'`', end);
            if (closing == ticks) {
                m_runs.push_back({.text = m_text.mid(m_at + ticks, end - m_at - ticks), .code = true});
                m_at = end + closing;
                return;
            }
            end = m_text.indexOf(u'`', end + closing);
        }
        m_unclosed.insert(ticks);
        add(m_text.mid(m_at, ticks));
        m_at += ticks;
    }

    void readMarker() {
        QChar sign = m_text[m_at];
        qsizetype count = length(sign, m_at);
        // The edges of the text count as spaces, so a marker at the very start cannot close and
        // one at the very end cannot open.
        QChar before = m_at ? m_text[m_at - 1] : QChar(u' ');
        QChar after = m_at + count < m_text.size() ? m_text[m_at + count] : QChar(u' ');
        auto isWordEnd = [](QChar side) { return side.isSpace() || side.isPunct() || side.isSymbol(); };
        // In "2 * 3" the sign has spaces on both sides and does neither; in "a*b" it may do both.
        bool opens = !after.isSpace() && (!after.isPunct() || isWordEnd(before));
        bool closes = !before.isSpace() && (!before.isPunct() || isWordEnd(after));
        // "snake_case" holds no emphasis.
        if (sign == u'_') {
            bool inWord = !isWordEnd(before) && !isWordEnd(after);
            opens = opens && !inWord;
            closes = closes && !inWord;
        }
        m_at += count;
        add(QString(count, sign));
        // "5~7" is a span of numbers.
        if (sign == u'~' && count < 2) return;
        size_t run = m_runs.size() - 1;
        // Closing comes first, and only what it leaves over may open. In "*a**b*" the middle row
        // gives one sign to "a" and opens "b" with the other.
        if (closes) close(sign, run);
        if (opens && !m_runs[run].text.isEmpty()) m_open.push_back({sign, run});
    }

    // Pairs the closing row with the nearest open marker of the same sign, at most two signs at a
    // time, until the row is used up or no partner is left. "***a***" first uses two signs for
    // strong, then one for emphasis.
    void close(QChar sign, size_t closing) {
        while (!m_runs[closing].text.isEmpty()) {
            auto opening = std::find_if(m_open.rbegin(), m_open.rend(),
                                        [&](const Marker& marker) { return marker.sign == sign; });
            if (opening == m_open.rend()) return;
            QString& left = m_runs[opening->run].text;
            QString& right = m_runs[closing].text;
            qsizetype used = std::min({left.size(), right.size(), qsizetype(2)});
            for (size_t i = opening->run + 1; i < closing; ++i) {
                Run& run = m_runs[i];
                (sign == u'~' ? run.struck : used == 2 ? run.strong : run.emphasis) = true;
            }
            // These references stay valid because nothing is added to m_runs during the loop.
            left.chop(used);
            right.chop(used);
            // Markers that were opened in between can no longer find a partner.
            m_open.erase(left.isEmpty() ? opening.base() - 1 : opening.base(), m_open.end());
        }
    }

    // Moves on only if it succeeds; otherwise the caller adds the bracket as text and reads on
    // behind it. In "[a] [b](c)" the first bracket fails, because its label would contain another
    // "[", and the second becomes the link.
    bool readLink() {
        // No link is longer than this. The limit keeps texts full of brackets fast.
        QString ahead = m_text.mid(m_at, 2000);
        qsizetype middle = ahead.indexOf("](");
        qsizetype end = middle < 0 ? -1 : ahead.indexOf(u')', middle);
        if (end < 0) return false;
        QString label = ahead.mid(1, middle - 1);
        QString address = ahead.mid(middle + 2, end - middle - 2);
        bool isOne =
            !label.contains(u'[') && !label.contains(u'\n') && !address.isEmpty()
            && std::none_of(address.begin(), address.end(), [](QChar sign) { return sign.isSpace(); });
        if (!isOne) return false;
        // The label has a reader of its own, so its markers cannot pair with those outside. The
        // address replaces any link found within the label. A label holds no "[", so this goes no
        // deeper.
        for (Run run : Reader(label).read()) {
            run.link = address;
            m_runs.push_back(run);
        }
        m_at += end + 1;
        return true;
    }

    // Merges neighbours of the same style.
    std::vector<Run> joined() const {
        std::vector<Run> joined;
        for (const Run& run : m_runs) {
            // Markers that were used up are empty by now.
            if (run.text.isEmpty()) continue;
            if (!joined.empty()) {
                // With the text made equal, the comparison covers only the style and the link.
                Run same = run;
                same.text = joined.back().text;
                if (same == joined.back()) {
                    joined.back().text += run.text;
                    continue;
                }
            }
            joined.push_back(run);
        }
        return joined;
    }

    const QString& m_text;
    qsizetype m_at = 0;
    // Where the next web address begins, once it was looked for.
    qsizetype m_address = -1;
    std::vector<Run> m_runs;
    std::vector<Marker> m_open;
    // Lengths of backtick rows that have no partner further on.
    std::set<qsizetype> m_unclosed;
};

// HTML would keep only one of several spaces.
QString escaped(const QString& text) {
    static const QRegularExpression lost(" (?= )");
    // Escaping must come first, or it would also escape the tags and entities added after it. Of
    // three spaces the first two become fixed and the last stays normal.
    return text.toHtmlEscaped().replace('\t', "    ").replace(lost, "&nbsp;").replace('\n', "<br/>");
}

// The style of code, which makes no line higher than normal text does.
QString codeStyle() {
    QFont font = OrvaneTheme::mono(12);
    return QString("font-family:'%1'; font-size:%2pt").arg(font.family()).arg(font.pointSizeF());
}

QString marked(const Run& run) {
    static const QString link = OrvaneTheme::listening.name();
    QString part = escaped(run.text);
    if (run.code) part = "<span style=\"" + codeStyle() + "\">" + part + "</span>";
    if (run.strong) part = "<b>" + part + "</b>";
    if (run.emphasis) part = "<i>" + part + "</i>";
    if (run.struck) part = "<s>" + part + "</s>";
    // An empty, malformed or refused address leaves just the label, without a link.
    if (opens(QUrl(run.link, QUrl::StrictMode))) {
        part = "<a href=\"" + run.link.toHtmlEscaped() + "\" style=\"text-decoration:none\"><font color=\""
               + link + "\">" + part + "</font></a>";
    }
    return part;
}

// The text of a code block; nothing for code within a line.
std::optional<QString> codeBlock(const Run& run) {
    // The word behind the opening backticks names the language.
    static const QRegularExpression block("^\\S*\\n(.*\\n)? *$",
                                          QRegularExpression::DotMatchesEverythingOption);
    // "cpp\nint a;\n" gives "int a;\n", so a block that is not empty ends with a line break, which
    // addCode() removes. "a\nb" does not match and stays code within a line.
    auto code = run.code ? block.match(run.text) : QRegularExpressionMatch();
    return code.hasMatch() ? std::optional(code.captured(1)) : std::nullopt;
}

// Puts a page together line by line.
class Page {
public:
    void add(const Run& run) {
        if (auto code = codeBlock(run)) return addCode(*code);
        Run part = run;
        auto lines = run.text.split('\n');
        // The first piece continues the current line, and each further one ends the line before
        // it. Every piece is marked separately, so no tag reaches across two paragraphs.
        for (qsizetype i = 0; i < lines.size(); ++i) {
            if (i > 0) endLine();
            part.text = lines[i];
            m_words += part.text;
            m_line += marked(part);
        }
    }
    QString html() {
        endLine();
        return m_html;
    }

private:
    void endLine() {
        if (m_afterCode) {
            // A gap follows a code block anyway, so an empty line after it is dropped.
            if (m_words.isEmpty()) return;
            m_html += gap;
            m_afterCode = false;
        }
        m_html += paragraph();
        m_line.clear();
        m_words.clear();
    }

    QString paragraph() const {
        if (m_words.isEmpty()) return emptyLine;
        static const QRegularExpression item("^ *([-*•+]|\\d+[.)]) +");
        QString style = "margin:0; line-height:19px; -qt-line-height-type:fixed; white-space:pre-wrap";
        if (auto sign = item.match(m_words); sign.hasMatch()) {
            // The margin moves the whole item in and the negative indent moves its first line
            // back, so wrapped lines start below the words and not below the sign. The width
            // includes the spaces around the sign.
            double width = QFontMetricsF(OrvaneTheme::body(13.5)).horizontalAdvance(sign.captured());
            style += QString("; margin-left:%1px; text-indent:-%1px").arg(width);
        }
        return "<p style=\"" + style + "\">" + m_line + "</p>";
    }

    void addCode(QString code) {
        if (!m_words.isEmpty()) endLine();
        code.chop(1);
        // The gap takes the place of one empty line before the block. At the top of the page there
        // is no gap.
        if (m_html.endsWith(emptyLine)) m_html.chop(qstrlen(emptyLine));
        if (!m_html.isEmpty()) m_html += gap;
        m_html += "<table width=\"100%\" cellpadding=\"9\" cellspacing=\"0\"><tr><td>"
                  "<p style=\"margin:0; white-space:pre-wrap; "
                  + codeStyle() + "\">" + escaped(code) + "</p></td></tr></table>";
        m_afterCode = true;
    }

    // addCode() finds an empty line by this exact text, so paragraph() must return it unchanged.
    static constexpr auto emptyLine = "<p style=\"-qt-paragraph-type:empty; margin:0\"><br/></p>";
    static constexpr auto gap = "<p style=\"margin:0; font-size:5pt\">&nbsp;</p>";

    QString m_html;
    // The current line as HTML, and its plain text.
    QString m_line;
    QString m_words;
    bool m_afterCode = false;
};

} // namespace

std::vector<Run> attributed(const QString& text) { return Reader(text).read(); }

QString plain(const QString& text) {
    QString plain, label;
    auto runs = attributed(text);
    for (size_t i = 0; i < runs.size(); ++i) {
        plain += codeBlock(runs[i]).value_or(runs[i].text);
        const QString& link = runs[i].link;
        if (link.isEmpty()) continue;
        label += runs[i].text;
        // A label with mixed styles consists of several runs with the same link. They are
        // collected, so that the address follows only once, after the last of them.
        if (i + 1 < runs.size() && runs[i + 1].link == link) continue;
        // "[Docs](address)" becomes "Docs (address)". An address that is its own label, or a mail
        // address without its "mailto:", is not repeated.
        if (label != link && "mailto:" + label != link) plain += " (" + link + ")";
        label.clear();
    }
    return plain;
}

bool opens(const QUrl& url) {
    static const QStringList schemes = {"http", "https", "mailto"};
    // QUrl returns the scheme in lower case, so capitals in the address do not matter. A relative
    // address has no scheme and is refused.
    return url.isValid() && schemes.contains(url.scheme());
}

QString html(const QString& text) {
    QString html;
    // Line breaks become <br/> here, and code blocks get no layout of their own, unlike in page().
    for (const Run& run : attributed(text)) html += marked(run);
    return html;
}

QString page(const std::vector<Run>& runs) {
    Page page;
    for (const Run& run : runs) page.add(run);
    return page.html();
}

} // namespace orvane::Markdown

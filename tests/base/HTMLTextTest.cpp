/*
 * Checks that HTML is read as a person would see it: entities, the main article, tables as rows,
 * hidden parts, style sheets and letters in the wrong encoding. Pages written by hand, each with
 * its expected text, cover the odd markup. For well-closed markup the text is worked out a second
 * time by Patterns, and SoundPage makes random pages on which both have to agree.
 */
#include "base/HTMLText.h"

#include "base/Text.h"

#include <QRandomGenerator>
#include <QRegularExpression>

#include <gtest/gtest.h>

#include <map>

namespace orvane {

TEST(HTMLTextTest, DecodesEntities) {
    struct Case {
        const char* html;
        const char* text;
    };
    // What cannot be decoded stays letter for letter. An escaped ampersand before eacute; or #65;
    // is read on to é and A, but before lt; it stops at the entity, so that escaped text does not
    // become a tag.
    const Case cases[] = {
        {"R&amp;D &lt;b&gt; &quot;x&quot; it&#39;s &hellip;", "R&D <b> \"x\" it's …"},
        {"a&nbsp;b", "a b"},
        {"&#x41;&#66;&#7871;", "ABế"},
        // A capital X, half a pair, beyond the last character, a letter among decimal digits, no end, too long.
        {"&#X41; &#xD800; &#x110000; &#12a; &#65 &#99999999999999999999;",
         "&#X41; &#xD800; &#x110000; &#12a; &#65 &#99999999999999999999;"},
        {"Caf&eacute; &Yuml; &ygrave; &ntilde; &ncirc;", "Café Ÿ ỳ ñ &ncirc;"},
        {"Caf&amp;eacute; &amp;#65;", "Café A"},
        {"&pound;9 &agrave; Fran&ccedil;ois &euro; &amp;lt;", "£9 à François € &lt;"},
        {"AT&T; & &&amp;", "AT&T; & &&"},
        {"&", "&"},
    };
    for (const auto& one : cases) EXPECT_EQ(HTMLText::decodeEntities(one.html), one.text) << one.html;
}

TEST(HTMLTextTest, KeepsTheArticleWhenItIsALongOne) {
    auto page = [](int length) {
        return "<nav>Home</nav><p>Before</p><ARTICLE class='x'>" + QString(length, 'a')
               + "</ARTICLE><p>After</p>";
    };
    // With 401 letters the article stands alone. With 400 it is too short and the whole page is
    // read, still without its menu; the end of a paragraph breaks the line, the end of the article
    // gives a space.
    EXPECT_EQ(HTMLText::readable(page(401)), QString(401, 'a'));
    EXPECT_EQ(HTMLText::readable(page(400)), "Before\n" + QString(400, 'a') + " After");

    // The five teasers have 500 letters together, but none has more than 400 alone, so they do not
    // push out the story after them.
    auto teasers = ("<article>" + QString(100, 't') + "</article>").repeated(5);
    auto story = "<header>By Lan</header>" + QString(401, 's');
    EXPECT_TRUE(HTMLText::readable(teasers + "<div>The story").endsWith("The story"));
    // A header inside the main part belongs to the text; the one in the next page does not. A form
    // is kept when the long text is in it, but its list of choices is dropped.
    EXPECT_EQ(HTMLText::readable(teasers + "<main>" + story + "</main>"), "By Lan " + QString(401, 's'));
    EXPECT_EQ(HTMLText::readable("<header>Shop</header><form><select><option>1</select>" + story + "</form>"),
              QString(401, 's'));
}

// As people see them in a browser.
TEST(HTMLTextTest, ShowsWhatAPageShows) {
    // Cells are parted by a bar and rows by a line break. An empty cell keeps its place, so that a
    // price stays in its column. A cell over two rows is repeated in the second; one over two
    // columns leaves the second place empty, so the x comes third. A raised 50 after £6 reads as
    // £6.50, not £650.
    const std::pair<const char*, const char*> cases[] = {
        // Rows, whose cells are empty, not closed, broken by lines, or reach over others.
        {"<table><tr>\n<td>Tea</td>\n<td></td>\n<td>\n<p>£4</p>\n</td>\n</tr></table>", "Tea |  | £4"},
        {"<table><tr><th>&nbsp;<th>Single<tr><td>Adults<td>£6<sup>50</sup></table>.",
         "| Single\nAdults | £6.50\n."},
        {"<table><tr><td rowspan=2>Monday<td>8:00<tr><td>9:00<tr><td colspan=2>never<td>x</table>",
         "Monday | 8:00\nMonday | 9:00\nnever |  | x"},
        // A cell without text, and one with it.
        {"<table><tr><td>Tea<td><img alt='In stock'><td><i aria-label='R&amp;B'></i></table>.",
         "Tea | In stock | R&B\n."},
        {"Menu<table><tr><td><img alt=Yes><td><svg aria-label=No></svg><tr><td><img alt=Mug> "
         "Cup<td>£4</table>",
         "Menu\nYes | No\nCup | £4"},
        {"<dl><dt>Sleeps</dt><dd>3</dd><dt>Weight</dt><dd>2 kg</dd></dl>", "Sleeps 3\nWeight 2 kg"},
        // A table that only gives the page its shape.
        {"<table><tr><td>Home<br>Prices<td><table><tr><td>Tea<td>£4</table>Welcome</table>",
         "Home\nPrices\nTea | £4\nWelcome"},
        // Rows of other elements, and real ones that say what they are.
        {"<a role=row><b role=rowheader>Tea</b><b role=cell></b><b role=gridcell>£4</b></a>Cake",
         "Tea |  | £4\nCake"},
        {"<div role=row><div role=cell><div>Tea</div>a pot</div><div role=cell>£4</div></div><div>Cake",
         "Tea a pot | £4\nCake"},
        {"<table><tr role=row><td role=cell rowspan=2>Tea<!x></><td>£4<tr role=row><td>£5</table>",
         "Tea | £4\nTea | £5"},
        // What nobody sees.
        {"<!-- <p>999</p> --><p hidden>999</p><ul style='display: none'><li>999<ul></ul></ul>£9", "£9"},
        {"<i data-tip=\"<b>999</b>\">£9</i><script>'<p>999'</script><dialog>999</dialog>", "£9"},
        {"<del>£12</del> <s>£11</s> <span style='text-decoration:line-through'>£10</span> £9", "£9"},
        {"<table><tr hidden><td>999<tr><td>Tea<td>£9</table>", "Tea | £9"},
        // Prices and menus come in pieces.
        {"<b>$</b><b>89<i>.</i></b><b>99</b><a>Was £9.</a><a>Shop</a>", "$89.99 Was £9. Shop"},
        {"It <b>rain</b>ed\nall day.<pre>one\ntwo</pre>", "It rained all day. one\ntwo"},
        // What is never closed hides nothing, and what is no tag is text.
        {"1 < 2 <nav>menu <p title=\"x>and <style>more", "1 < 2 menu and more"},
    };
    for (const auto& [html, text] : cases) EXPECT_EQ(HTMLText::readable(html), text) << html;
    // Books and word processors cut words where a page ends or the letters change.
    EXPECT_EQ(HTMLText::document("<i>ex</i><a id='p12'/>am<b>p</b><b>le</b> <a>One</a><a>Two</a>"),
              "example One Two");
}

TEST(HTMLTextTest, HidesWhatThePagesOwnStylesHide) {
    struct Case {
        const char* sheet;
        const char* attributes;
        bool isSeen;
    };
    // Each sheet meets a single b element with the given attributes. Where two rules fit, the
    // later one decides in these cases, as .tab.open does over .tab, and the element's own style
    // beats the sheet. A rule that needs a class the element lacks does not touch it.
    const Case cases[] = {
        {".old { text-decoration: line-through }", "class='price old'", false},
        {"i, .x,\n#menu {color: red; display: none}", "id=menu", false},
        {"<!-- b{VISIBILITY:hidden} -->", "", false},
        {"b.old{display:none} i.new{display:none}", "class=old", false},
        {"b.old{display:none} i.new{display:none}", "class=new", true},
        // What a person does, where it stands, for paper, or no longer.
        {"b:hover{display:none} .menu b{display:none} .x.y.z{display:none}", "class='x z'", true},
        {"@media print { i{color:red} b{display:none} } /* b{display:none} */", "", true},
        {"@media print { i{color:red} } b{display:none}", "", false},
        {"b{display:none} b{display:inline} ,{display:none}", "", true},
        // The tab that is open.
        {".tab{display:none} .tab.open{display:block}", "class='open tab'", true},
        {".tab{display:none} .tab.open{display:block}", "class=tab", false},
        {".tab{display:none}", "class=tab style='display: block'", true},
    };
    for (const auto& [sheet, attributes, isSeen] : cases) {
        // When 999 is hidden, the spaces on both sides of it become one.
        auto html = QString("<style>%1</style>Tea <b %2>999</b> £4").arg(sheet, attributes);
        EXPECT_EQ(HTMLText::readable(html), isSeen ? "Tea 999 £4" : "Tea £4") << sheet << attributes;
    }
    // Neither sheet counts: one is for paper, the other for browsers without scripts.
    EXPECT_EQ(HTMLText::readable("<style media=print>p{display:none}</style><noscript><style>p{display:none}"
                                 "</style></noscript><p>Tea"),
              "Tea");
    // A hidden line break still parts the words; without it the price would run into the tea.
    EXPECT_EQ(HTMLText::readable("<style>.wide{display:none}</style>Tea<br class=wide>£4<br class=wide>."),
              "Tea\n£4\n.");
    // What a script shows when it is ready, or a person when they ask.
    auto page = [](int hidden) {
        return "<style>#app{display:none}</style><p>" + QString(50, 'l') + "<div id=app>"
               + QString(hidden, 's') + "</div>";
    };
    // The text ends in s if the hidden part is read and in l if it is not. Beside 50 visible
    // letters, 600 hidden ones are taken for the page itself, while 402 stay hidden.
    EXPECT_TRUE(HTMLText::readable(page(600)).endsWith("s"));
    EXPECT_TRUE(HTMLText::readable(page(402)).endsWith("l"));
}

TEST(HTMLTextTest, FindsTheLettersOfPagesThatNameThemWrongly) {
    // The byte E9 is é in Latin-1. In UTF-8 it opens a character of three bytes, which the space
    // after it breaks off, so the only encoding named does not fit.
    EXPECT_EQ(HTMLText::decoded("<meta charset=utf-8>Caf\xE9 Huy"), std::nullopt);
    // The bytes do not fit the utf-8 passed in, so the name in the page decides.
    EXPECT_EQ(HTMLText::decoded("<meta charset=latin1>Caf\xE9 Huy", "utf-8"),
              "<meta charset=latin1>Café Huy");
    // No encoding is named, but the other letters are whole UTF-8, so only the stray byte is
    // replaced.
    EXPECT_EQ(HTMLText::decoded("Huế, Đà Nẵng\xE9."), "Huế, Đà Nẵng\uFFFD.");
}

// What the text of a page is, in one pattern for each step.
class Patterns {
public:
    static QString plain(QString html) {
        // Line breaks have to come first, as the next step turns every tag that is left into a
        // space. An h7 is no heading here and breaks no line.
        html.replace(pattern(R"(<(br|/p|/div|/li|/h[1-6]|/tr)\b[^>]*>)"), "\n");
        html.replace(pattern("<[^>]+>"), " ");
        QStringList lines;
        // Runs of spaces and tabs shrink to one space, and lines without words vanish.
        for (const auto& line : html.split(pattern("[\n\r\v\f]"))) {
            auto words = line.split(pattern("[ \t]"), Qt::SkipEmptyParts);
            if (!words.isEmpty()) lines.push_back(words.join(' '));
        }
        return lines.join('\n');
    }
    static QString readable(QString html) {
        // Each match ends at the first closing tag of its name, so an element inside another of
        // the same name would leave a rest behind. SoundPage never nests these.
        for (QString tag : {"script", "style", "noscript", "svg", "nav", "header", "footer", "aside", "form",
                            "iframe", "template"})
            html.replace(pattern("<" + tag + "\\b[^>]*>.*?</" + tag + ">"), " ");
        // Runs after the side parts are gone, so they do not count towards the 400 letters. The
        // match reaches to the last closing tag; the random pages have one main and no article, so
        // it is exact for them.
        for (QString tag : {"article", "main"}) {
            auto match = pattern("<" + tag + "\\b[^>]*>.*</" + tag + ">").match(html);
            auto text = plain(match.captured());
            if (match.hasMatch() && Text::length(text) > 400) return text;
        }
        return plain(html);
    }

private:
    static const QRegularExpression& pattern(const QString& text) {
        // Each pattern is compiled once and kept for all pages. Later entries do not move earlier
        // ones in a std::map, so the returned references stay good. There is no lock, so this is
        // for one thread.
        static std::map<QString, QRegularExpression> compiled;
        return compiled
            .try_emplace(text, text,
                         QRegularExpression::CaseInsensitiveOption
                             | QRegularExpression::DotMatchesEverythingOption)
            .first->second;
    }
};

// Pages whose elements are all closed, in random order.
class SoundPage {
public:
    // The same seed gives the same page, so a failure can be repeated.
    explicit SoundPage(quint32 seed) : m_random(seed) {}

    QString html(int depth = 3) {
        static const QStringList blocks{"p",        "DIV",      "li class=x", "h1",     "h6",  "h7",
                                        "section",  "nav",      "aside id=y", "FOOTER", "svg", "iframe",
                                        "noscript", "template", "script",     "style"};
        QString html;
        // The upper bound is left out, so there are one to five blocks.
        for (int i = m_random.bounded(1, 6); i > 0; --i) {
            auto block = blocks[m_random.bounded(int(blocks.size()))];
            // Goes by the place in the list: from nav on, blocks are sides. A new block has to be
            // put on the right side of that border.
            bool isSide = blocks.indexOf(block) > 6;
            // A side holds just a word, which keeps the first closing tag the right one for
            // Patterns. Other blocks nest until the depth is 0, four levels in all from a depth of
            // 3.
            auto inner =
                depth == 0 || isSide ? "word" + QString::number(m_random.bounded(99)) : this->html(depth - 1);
            // The closing tag takes only the name: "li class=x" is closed as li.
            html += "<" + block + ">" + inner + "</" + block.section(' ', 0, 0) + ">"
                    + (i % 2 ? "\n" : "<BR/>and ");
        }
        return html;
    }

private:
    QRandomGenerator m_random;
};

TEST(HTMLTextTest, ReadsSoundPagesAsThePatternsDo) {
    for (quint32 seed = 0; seed < 1000; ++seed) {
        SoundPage page(seed);
        // In odd seeds the 401 letters alone make the main part long enough to stand by itself. In
        // even ones there are just 3, so the random part decides and the whole page can be read
        // too.
        auto html =
            page.html() + "<main>" + QString(seed % 2 ? 401 : 3, 'm') + page.html() + "</main>" + page.html();
        // Stops at the first page that differs and prints it.
        ASSERT_EQ(HTMLText::readable(html), Patterns::readable(html)) << qPrintable(html);
    }
}

} // namespace orvane

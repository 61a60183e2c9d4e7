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
    const Case cases[] = {
        {"R&amp;D &lt;b&gt; &quot;x&quot; it&#39;s &hellip;", "R&D <b> \"x\" it's …"},
        {"a&nbsp;b", "a b"},
        {"&#x41;&#66;&#7871;", "ABế"},
        // A capital X, half a pair, beyond the last character, a letter among decimal digits, no end, too long.
        {"&#X41; &#xD800; &#x110000; &#12a; &#65 &#99999999999999999999;",
         "&#X41; &#xD800; &#x110000; &#12a; &#65 &#99999999999999999999;"},
        {"Caf&eacute; &Yuml; &ygrave; &ntilde; &ncirc;", "Café Ÿ ỳ ñ &ncirc;"},
        {"Caf&amp;eacute; &amp;#65;", "Café A"},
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
    EXPECT_EQ(HTMLText::readable(page(401)), QString(401, 'a'));
    EXPECT_EQ(HTMLText::readable(page(400)), "Before\n" + QString(400, 'a') + " After");
}

// What the text of a page is, in one pattern for each step.
class Patterns {
public:
    static QString plain(QString html) {
        html.replace(pattern(R"(<(br|/p|/div|/li|/h[1-6]|/tr)\b[^>]*>)"), "\n");
        html.replace(pattern("<[^>]+>"), " ");
        QStringList lines;
        for (const auto& line : html.split(pattern("[\n\r\v\f]"))) {
            auto words = line.split(pattern("[ \t]"), Qt::SkipEmptyParts);
            if (!words.isEmpty()) lines.push_back(words.join(' '));
        }
        return lines.join('\n');
    }
    static QString readable(QString html) {
        for (QString tag : {"script", "style", "noscript", "svg", "nav", "header", "footer", "aside", "form",
                            "iframe", "template"})
            html.replace(pattern("<" + tag + "\\b[^>]*>.*?</" + tag + ">"), " ");
        for (QString tag : {"article", "main"}) {
            auto match = pattern("<" + tag + "\\b[^>]*>.*</" + tag + ">").match(html);
            auto text = plain(match.captured());
            if (match.hasMatch() && Text::length(text) > 400) return text;
        }
        return plain(html);
    }

private:
    static const QRegularExpression& pattern(const QString& text) {
        static std::map<QString, QRegularExpression> compiled;
        return compiled
            .try_emplace(text, text,
                         QRegularExpression::CaseInsensitiveOption
                             | QRegularExpression::DotMatchesEverythingOption)
            .first->second;
    }
};

TEST(HTMLTextTest, ReadsTheWorstOfPagesAsThePatternsDo) {
    const QStringList pieces{"<",          ">",        "</",      "<>",       "<nav>",
                             "</nav>",     "<nav x",   "<NAV ",   "<script>", "</script>",
                             "<style>",    "</style>", "</styl",  "<svg/>",   "</svg>",
                             "<br>",       "<br/",     "<brx>",   "</p>",     "</p ",
                             "</h1>",      "</h7>",    "<p>",     "</div>",   "word",
                             " ",          "\n",       "\t ",     "_",        "<article>",
                             "</article>", "<main y>", "</main>", "</TR>",    "</li",
                             "x>",         "<form>",   "</form>", "</form >", QString(401, 'm')};
    QRandomGenerator random(11);
    for (int page = 0; page < 3000; ++page) {
        QString html;
        for (int i = random.bounded(1, 40); i > 0; --i) html += pieces[random.bounded(int(pieces.size()))];
        ASSERT_EQ(HTMLText::readable(html), Patterns::readable(html)) << qPrintable(html);
    }
}

} // namespace orvane

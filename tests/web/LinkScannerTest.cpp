/*
 * Builds 5000 random pages from scraps of markup and checks that LinkScanner finds the same links,
 * in the same order, as a regular expression does.
 */
#include "web/LinkScanner.h"

#include <QRandomGenerator>
#include <QRegularExpression>

#include <gtest/gtest.h>

namespace orvane {

// Whatever a page is made of, its links are those that one pattern finds.
TEST(LinkScannerTest, FindsLinksAsThePatternDoes) {
    // The greedy part before href picks the last one in a tag, an empty address never matches, and
    // the text ends at the first closing tag. "<abbr" fails at the word boundary.
    static const QRegularExpression pattern(R"re(<a\b[^>]*href="([^"]+)"[^>]*>(.*?)</a>)re",
                                            QRegularExpression::CaseInsensitiveOption
                                                | QRegularExpression::DotMatchesEverythingOption);
    const QStringList pieces{"<a",   "<A ",  "<abbr ", " href=\"", "HREF=\"", "href='x'", "\"",  ">",
                             "</a>", "</A>", "</a ",   "x",        "y>z",     "\n",       "<b>", "href=\"\""};
    QRandomGenerator random(5);
    for (int page = 0; page < 5000; ++page) {
        QString html;
        for (int i = random.bounded(1, 40); i > 0; --i) html += pieces[random.bounded(int(pieces.size()))];
        LinkScanner links(html);
        for (auto match = pattern.globalMatch(html); match.hasNext();) {
            auto wanted = match.next();
            auto link = links.next();
            ASSERT_TRUE(link) << qPrintable(html);
            EXPECT_EQ(link->address, wanted.captured(1)) << qPrintable(html);
            EXPECT_EQ(link->inner, wanted.captured(2)) << qPrintable(html);
            EXPECT_EQ(link->end, wanted.capturedEnd()) << qPrintable(html);
        }
        // The scanner must also stop where the pattern does. The fixed seed brings a failing page
        // back on the next run.
        ASSERT_FALSE(links.next()) << qPrintable(html);
    }
}

} // namespace orvane

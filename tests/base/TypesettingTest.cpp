/*
 * Checks that numbers in HTML still read the same as plain text: a note's mark goes into brackets,
 * so 1,200 with note 1 does not become 1,2001, raised digits become powers or cents, and
 * struck-out numbers vanish.
 */
#include "base/HTMLText.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(Typesetting, KeepsEachNumberAsItIsSeen) {
    // The price decides its own decimal mark: in €1.450 the dot already groups thousands, so the
    // raised 00 follows a comma.
    const std::pair<const char*, const char*> cases[] = {
        {"1,200<a href='#n' role='doc-noteref'><sup>1</sup></a> million", "1,200[1] million"},
        {"45<sup><a href='#n'>2</a></sup> shops, 5<a href='#n'>3</a>%", "45[2] shops, 5[3]%"},
        {"12<sup class=x><a href='#n'><span>[</span>7<span>]</span></a></sup>", "12[7]"},
        {"10<sup>6</sup> m<SUP>2</SUP>, 10<sup>&minus;3</sup>", "10⁶ m², 10⁻³"},
        {"H<sub>2</sub>O, log<sub>10</sub>5, the 1<sup>st</sup>", "H2O, log₁₀5, the 1st"},
        {"3<sup>1</sup>/<sub>2</sub> cups for $19<sup>99</sup>", "3 1/2 cups for $19.99"},
        {"€1.450<sup>00</sup>, 1.450<sup>50</sup> €", "€1.450,00, 1.450,50 €"},
        {"<del>99</del>79, <s>Was 5</s> 9<strike>9</strike>7", "79, 97"},
        // Links side by side are no notes, and what never ends is no element.
        {"<a>1</a><a>2</a> <sup>3", "1 2 3"},
    };
    for (const auto& [html, text] : cases) EXPECT_EQ(HTMLText::plain(html), text) << html;
}

} // namespace orvane

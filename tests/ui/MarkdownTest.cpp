/*
 * Checks the one reader of Markdown through its four outputs: attributed() gives styled runs,
 * plain() gives words for other apps, html() gives markup, and page() turns runs into a document.
 * Expected runs are compared whole, so how the text is split counts as much as its style. The page
 * cases go through a real QTextDocument, because what matters there is what remains after Qt has
 * parsed the HTML. The last case feeds long texts of unmatched markers to guard the reading time.
 */
#include "ui/island/Markdown.h"

#include <gtest/gtest.h>

#include <QTextDocument>

namespace orvane {
namespace {

using Runs = std::vector<Markdown::Run>;

TEST(Markdown, FormatsWithinALineAndLeavesTheRest) {
    struct Case {
        const char* text;
        Runs expected;
    };
    // Neighbouring text of one style must come back as one run, and markers without a partner stay
    // in it as characters. A bare address keeps a bracket that it opened itself, as in a_b_(c),
    // but leaves the comma after it and the bracket around it to the text. Nothing inside
    // backticks is read any further, neither stars nor addresses.
    for (const Case& row : {
             Case{"", {}},
             Case{"**Xong!** Đã gửi.", {{.text = "Xong!", .strong = true}, {.text = " Đã gửi."}}},
             Case{"*a* _b_ ~~c~~",
                  {{.text = "a", .emphasis = true},
                   {.text = " "},
                   {.text = "b", .emphasis = true},
                   {.text = " "},
                   {.text = "c", .struck = true}}},
             Case{"***both***", {{.text = "both", .strong = true, .emphasis = true}}},
             Case{"run `ls *.txt` now",
                  {{.text = "run "}, {.text = "ls *.txt", .code = true}, {.text = " now"}}},
             Case{"[a **b**](https://x.org/y_z)",
                  {{.text = "a ", .link = "https://x.org/y_z"},
                   {.text = "b", .strong = true, .link = "https://x.org/y_z"}}},
             Case{"See https://x.org/a_b_(c), *or* (http://y.vn).",
                  {{.text = "See "},
                   {.text = "https://x.org/a_b_(c)", .link = "https://x.org/a_b_(c)"},
                   {.text = ", "},
                   {.text = "or", .emphasis = true},
                   {.text = " ("},
                   {.text = "http://y.vn", .link = "http://y.vn"},
                   {.text = ")."}}},
             Case{"`https://x.org` https://",
                  {{.text = "https://x.org", .code = true}, {.text = " https://"}}},
             // Blocks, blanks and line breaks stay as they were written.
             Case{"# Title\n\n- one  two\n- three", {{.text = "# Title\n\n- one  two\n- three"}}},
             // So does what has no partner, as in an answer that is still being written.
             Case{"**half", {{.text = "**half"}}},
             Case{"2 * 3 * 4, snake_case_name, 5~7 and 8~9, `tick",
                  {{.text = "2 * 3 * 4, snake_case_name, 5~7 and 8~9, `tick"}}},
             Case{"[not a link] (at all)", {{.text = "[not a link] (at all)"}}},
             Case{R"(\*plain\*)", {{.text = "*plain*"}}},
         }) {
        EXPECT_EQ(Markdown::attributed(row.text), row.expected) << row.text;
    }
}

TEST(Markdown, OtherAppsGetWordsWithoutMarkup) {
    // A link with a label puts its address in brackets behind it, while a bare address is not
    // repeated. List markers stay; the fences go together with the language name, and the star in
    // the code survives.
    EXPECT_EQ(Markdown::plain("- **One** [*two*](https://x.org) https://y.vn\n```sh\nls *\n```"),
              "- One two (https://x.org) https://y.vn\nls *\n");
}

TEST(Markdown, NothingInATextBecomesMarkupOrAnUnsafeLink) {
    // The last address tries to close the href attribute with a quotation mark and begin a tag of
    // its own.
    QString html =
        Markdown::html("<img src=x> [a](javascript:alert(1)) [b](file:///etc/passwd) [c](\"><script>)");
    EXPECT_FALSE(html.contains("<img"));
    EXPECT_FALSE(html.contains("<script"));
    EXPECT_FALSE(html.contains("<a "));
    // The counterpart: https and mailto do become links, so the checks above cannot pass merely
    // because no link is ever made.
    EXPECT_TRUE(Markdown::html("[c](https://c.org)").contains("href=\"https://c.org\""));
    EXPECT_TRUE(Markdown::html("[d](mailto:d@c.org)").contains("<a "));
}

TEST(Markdown, APageKeepsLinesAndBlanksAndSetsCodeApart) {
    auto read = [](const std::vector<Markdown::Run>& runs) {
        QTextDocument page;
        // HTML folds blanks and decodes entities, so equal text after setHtml() shows that page()
        // kept the blanks and escaped "<b>" and "&amp;".
        page.setHtml(Markdown::page(runs));
        return page.toPlainText();
    };
    for (const char* text :
         {"- one\n  - two   three\n\n 10) four", "<b>**a**</b> &amp;", "| a | b |\n|---|---|"})
        EXPECT_EQ(read({{.text = text}}), text);
    QString answer = read(Markdown::attributed("So:\n```python\ndef f():\n    pass\n```\nDone"));
    QStringList lines = answer.split('\n', Qt::SkipEmptyParts);
    // What stands between them is only distance.
    lines.removeAll(" ");
    // The language name is gone, while the four blanks before "pass" are kept.
    EXPECT_EQ(lines, QStringList({"So:", "def f():", "    pass", "Done"}));
}

TEST(Markdown, LongTextsOfNothingButMarkersAreReadQuickly) {
    // A reader that searched to the end of the text for every opening marker would need about
    // 20,000 × 20,000, or 400 million, steps here.
    for (const char* piece : {"[", "`a``", "*a ", "[](", "_~~", "https://", "https://a.b)"}) {
        QString text = QString(piece).repeated(20000);
        QString read;
        for (const auto& run : Markdown::attributed(text)) read += run.text;
        EXPECT_FALSE(read.isEmpty());
    }
}

} // namespace
} // namespace orvane

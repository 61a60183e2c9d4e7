/*
 * Cuts an invented invoice list into parts, looks up the rows that a question names, and shortens
 * the list around them, with a room of 600 tokens. A measure that counts words lets the sizes be
 * worked out by hand. A row has three words, so 500 rows make 1,500 tokens and overflow the room,
 * while 100 rows make 300 and fit.
 */
#include "request/ReadingRoom.h"

#include <gtest/gtest.h>

namespace orvane {

namespace {

// Each word is a token.
struct Words : TextMeasure {
    Length upTo(QStringView text, int mostTokens) const override {
        int tokens = 0;
        for (qsizetype end = 0; end < text.size(); ++end) {
            bool isEnd = text[end].isSpace() || end + 1 == text.size();
            // The word that goes over the limit is left out whole. With "a b c" and a limit of 2,
            // the third word ends at index 4, the last space before it is at 3, and the length
            // returned is 4.
            if (isEnd && ++tokens > mostTokens) return {text.first(end).lastIndexOf(u' ') + 1, mostTokens};
        }
        return {text.size(), tokens};
    }
};

QString table(int rows) {
    QString text = "Invoice Customer Amount\n";
    for (int i = 1; i < rows; ++i) text += QString("INV-%1 Nguyen %2\n").arg(1000 + i).arg(i * 11);
    return text;
}

} // namespace

TEST(ReadingRoom, partsHoldAllOfATextAndFit) {
    auto text = table(500);
    ReadingRoom room(600, std::make_shared<Words>());
    EXPECT_EQ(room.parts(table(100), 24'000).size(), 1u);
    // A row has at most 21 characters, so the text stays far below 24,000 and the tokens decide
    // where it is cut.
    auto parts = room.parts(text, 24'000);
    EXPECT_EQ(parts.size(), 5u);
    QString joined;
    for (auto part : parts) {
        joined += part;
        // A part may fill five sixths of the room: 600 - 100 = 500 tokens.
        EXPECT_LE(Words().tokens(part), 600 - 600 / 6);
        EXPECT_TRUE(part.endsWith(u'\n')) << "rows stay whole";
    }
    EXPECT_EQ(joined, text);
    // Characters count as well, and nothing is cut in two.
    auto smileys = QString("😀").repeated(10);
    // A smiley takes two UTF-16 units, yet four of them fit a limit of 4, so the limit counts code
    // points.
    EXPECT_EQ(ReadingRoom().parts(smileys, 4), (std::vector<QStringView>{u"😀😀😀😀", u"😀😀😀😀", u"😀😀"}));
    // An empty text still gives one part, so a caller finds a first part here too.
    EXPECT_EQ(ReadingRoom().parts("", 4), std::vector<QStringView>{u""});
}

TEST(ReadingRoom, findsTheLinesThatAQuestionIsAbout) {
    auto text = table(500);
    ReadingRoom room(600, std::make_shared<Words>());
    auto parts = room.parts(text, 24'000);
    struct {
        const char* question;
        const char* lines;
    } cases[] = {
        {"Is invoice INV-1360 in my orders?", "part 4: INV-1360 Nguyen 3960"},
        {"Hóa đơn 1490 và 1222 của Nguyễn?", "part 2: INV-1222 Nguyen 2442\npart 5: INV-1490 Nguyen 5390"},
        // It stands in the part that is shown.
        {"Is invoice INV-1007 in my orders?", ""},
        // These stand everywhere, or nowhere.
        {"What did Nguyen pay for each invoice?", ""},
        {"", ""},
    };
    // The last argument is the zero-based index of the part on show, while the labels in the
    // answer count from one. Lines come in the order of the text, so 1222 precedes 1490 although
    // the question names it second.
    for (const auto& [question, lines] : cases)
        EXPECT_EQ(room.linesAbout(question, parts, 0), lines) << question;
}

TEST(ReadingRoom, saysWhatItLeavesOutAndKeepsWhatIsAskedFor) {
    auto text = table(500);
    ReadingRoom room(600, std::make_shared<Words>());
    EXPECT_EQ(room.shortened(table(100), "?"), table(100));
    auto shown = room.shortened(text, "Is invoice INV-1300 there?");
    EXPECT_TRUE(room.holds(shown));
    // The beginning is kept up to INV-1069, the header being the first of the 70 rows.
    EXPECT_TRUE(shown.startsWith(table(70)));
    EXPECT_TRUE(shown.endsWith("INV-1499 Nguyen 5489\n"));
    EXPECT_TRUE(shown.contains("\nINV-1300 Nguyen 3300\n"));
    EXPECT_TRUE(shown.contains("characters are left out here"));
}

} // namespace orvane

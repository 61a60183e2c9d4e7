/*
 * Checks the text helpers against what a reader sees and not against how a string is stored.
 * Lengths and cuts go by visible characters, folding makes spellings comparable, and revealing
 * turns invisible or endless content into marks. Many texts come twice, composed and decomposed,
 * because both must give the same answer.
 */
#include "base/Text.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(Text, countsWhatPeopleSee) {
    EXPECT_EQ(Text::length("tiếng Việt"), 10);
    // Decomposed, “ế” is a letter and two marks, so the string holds more than ten units; the
    // count stays at 5 + 1 + 4.
    EXPECT_EQ(Text::length(QString("tiếng Việt").normalized(QString::NormalizationForm_D)), 10);
    EXPECT_EQ(Text::length("👩‍👩‍👧 a"), 3);
    EXPECT_EQ(Text::length("a\r\nb"), 3);
    EXPECT_TRUE(Text::isLongerThan("Việt", 3));
    EXPECT_FALSE(Text::isLongerThan("Việt", 4));
}

TEST(Text, cutsBetweenCharacters) {
    auto decomposed = QString("tiếng Việt").normalized(QString::NormalizationForm_D);
    EXPECT_EQ(Text::first(decomposed, 3).normalized(QString::NormalizationForm_C), "tiế");
    EXPECT_EQ(Text::last(decomposed, 2).normalized(QString::NormalizationForm_C), "ệt");
    EXPECT_EQ(Text::shortened("abcdef", 6), "abcdef");
    // The ellipsis counts towards the limit: four letters and “…” make five.
    EXPECT_EQ(Text::shortened("abcdef", 5), "abcd…");
    EXPECT_EQ(Text::first("abc", 0), "");
    EXPECT_EQ(Text::last("abc", 9), "abc");
    // However long one character is.
    for (int marks : {100, 101, 102, 500}) {
        auto letter = "e" + QString(marks, QChar(0x301));
        EXPECT_EQ(Text::first(letter + "👩‍👩‍👧x", 2), letter + "👩‍👩‍👧") << marks;
    }
}

TEST(Text, foldsForComparison) {
    // “Đ” does not decompose in Unicode, so removing marks alone would leave it as it is; it needs
    // a rule of its own to become “d”.
    EXPECT_EQ(Text::fold(QString::fromUtf8("  Đã GỬI\u00A0")), "da gui");
    EXPECT_EQ(Text::fold(QString::fromUtf8("\u200Eđường\u202C")), "duong");
    EXPECT_EQ(Text::fold("한국어"), "한국어");
    // A log of a megabyte, pasted whole, is no reason to hang.
    auto pasted = QString("Đã gửi tiếng Việt.").repeated(50'000);
    EXPECT_EQ(Text::fold(pasted), QString("da gui tieng viet.").repeated(50'000));
    // The sentence has 18 characters, so the cut falls after exactly a thousand of them.
    auto apart = pasted.first(18'000).normalized(QString::NormalizationForm_D);
    EXPECT_EQ(Text::composed(apart), pasted.first(18'000));
}

TEST(Text, revealsWhatHides) {
    EXPECT_EQ(Text::revealed("a\x1b[2Jb\u2028c\u200Fd" + QString::fromUcs4(U"\U000E0041")), "a�[2Jb�c�d�");
    const QString harmless = "Tiếng Việt\r\n\t👩‍👩‍👧\n";
    EXPECT_EQ(Text::revealed(harmless), harmless);
    // The flag is itself spelled with invisible tag letters. They must stay here, while the same
    // kind of letters behind “Hi” must go.
    auto england =
        QString::fromUcs4(U"\U0001F3F4\U000E0067\U000E0062\U000E0065\U000E006E\U000E0067\U000E007F");
    auto hidden = QString::fromUcs4(U"\U000E0034\U000E0038\U000E0032");
    EXPECT_EQ(Text::visible("Hi" + hidden + england), "Hi" + england);
    // Nobody scrolls through nothing to look for more.
    const QString blank = " ", wide = "\u3000", hangul = "\u3164";
    EXPECT_EQ(Text::revealed("Hi" + blank.repeated(20'000) + "my password"), "Hi [␣ × 20000] my password");
    EXPECT_EQ(Text::revealed("a" + (wide + hangul).repeated(30) + "b"), "a [␣ × 60] b");
    // Only the line breaks are counted: 500 times a space and “\r\n” gives 500, not 1500.
    EXPECT_EQ(Text::revealed("Hi" + QString(" \r\n").repeated(500) + "more"), "Hi\n[↵ × 500]\nmore");
    // Thirty spaces in a row and three line breaks are ordinary layout and stay as they are.
    const QString table = "Name" + blank.repeated(30) + "Price\n\n\nTea";
    EXPECT_EQ(Text::revealed(table), table);
    // A word behind each letter that nobody sees, and what editors and emojis leave in any text.
    for (const char32_t* letter : {U"\U000E0110", U"\u200B", U"\u200C", U"\uFE01"})
        EXPECT_EQ(Text::revealed(("a" + QString::fromUcs4(letter)).repeated(12)), QString("a�").repeated(12));
    const QString usual =
        "\uFEFFHi\u200B there 1️⃣2️⃣3️⃣4️⃣5️⃣ ❤️❤️❤️❤️❤️ "
        "👩🏽‍💻👩🏽‍💻👩🏽‍💻👩🏽‍💻👩🏽‍💻 می‌خواهم";
    EXPECT_EQ(Text::revealed(usual), usual);
}

TEST(Text, findsWords) {
    EXPECT_EQ(Text::words("Nhắc tôi: 3 việc!"), (std::vector<QString>{"Nhắc", "tôi", "3", "việc"}));
    EXPECT_EQ(Text::words("✉️Send"), std::vector<QString>{"Send"}) << "the picture has a mark of its own";
    EXPECT_TRUE(Text::hasWords("please send now, thanks", "send now"));
    // “send now” is there letter by letter, but across the borders of words.
    EXPECT_FALSE(Text::hasWords("resend nowhere", "send now"));
    // A phrase without any word in it is found nowhere, not everywhere.
    EXPECT_FALSE(Text::hasWords("anything", "…"));
}

} // namespace orvane

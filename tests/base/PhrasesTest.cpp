/*
 * Checks how a list of phrases, given as separate strings or as one text with commas, is found in
 * what somebody writes. One table puts each text to five questions, which differ over accents,
 * punctuation and position. The second test counts the words of the longest phrase that a text
 * starts with.
 */
#include "base/Phrases.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(PhrasesTest, eachQuestionCountsAccentsInItsOwnWay) {
    const Phrases phrases{"gọi", "gửi đi", "send now", "don't save"};
    struct Case {
        const char* text;
        bool isIn, isWrittenIn, begins, contains, containsWordsOf;
    };
    // “gói” differs from “gọi” by its accent alone: isIn takes it, isWrittenIn and begins do not.
    // “goi”, typed without accents, passes all three.
    for (const auto& [text, isIn, isWrittenIn, begins, contains, containsWordsOf] : {
             Case{"Send now", true, true, true, true, true},
             {"Please SEND NOW, Lan", true, true, false, false, false},
             {"Sender now", false, false, false, false, false},
             {"Send it now", false, false, false, false, false},
             {"“Send now!”", true, true, true, false, true},
             {"Gọi", true, true, true, true, true},
             {"goi Lan", true, true, true, false, false},
             // A parcel.
             {"gói", true, false, false, true, true},
             {"Gói này gửi đi", true, true, false, false, false},
             {"Don’t save", true, true, true, false, false},
             {"gử\u00ADi đi", false, true, true, false, false},
             {"", false, false, false, false, false},
             {"→", false, false, false, false, false},
         }) {
        SCOPED_TRACE(text);
        EXPECT_EQ(phrases.isIn(text), isIn);
        EXPECT_EQ(phrases.isWrittenIn(text), isWrittenIn);
        EXPECT_EQ(phrases.begins(text), begins);
        EXPECT_EQ(phrases.contains(text), contains);
        EXPECT_EQ(phrases.containsWordsOf(text), containsWordsOf);
    }
}

TEST(PhrasesTest, theLongestPhraseCounts) {
    // A line break inside a phrase counts as a space. The slash offers another ending, and the
    // underscore joins its words: “clear history” has two words, “clear all chats” three.
    const Phrases phrases("make, make it, take a\n  screenshot, clear history/all_chats");
    auto length = [&](const QString& text) { return phrases.lengthAt(Phrases::wordsOf(text)); };
    EXPECT_EQ(length("make it louder"), 2);
    EXPECT_EQ(length("make him"), 1);
    EXPECT_EQ(length("Take a screenshot"), 3);
    EXPECT_EQ(length("take a"), 0);
    EXPECT_EQ(length("clear history"), 2);
    EXPECT_EQ(length("Clear all chats"), 3);
}

} // namespace orvane

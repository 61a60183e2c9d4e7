/*
 * Checks the list of edits that turns one text into another while leaving embedded pictures alone.
 */
#include "platform/linux/TextChanges.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(TextChangesTest, OnlyTheWordsChangeThatDiffer) {
    const QString picture(TextChange::object);
    struct Case {
        QString old, wanted;
        std::vector<TextChange> changes;
    };
    // In the second case the picture takes up position 3, so "mising" starts at 9 and is 6 long.
    // The wanted text has no pictures, and still no change removes one.
    for (const auto& [old, wanted, expected] : std::vector<Case>{
             {"no bycicles in the hall", "no bicycles in the hall", {{3, 8, "bicycles"}}},
             {"See" + picture + " the mising plan" + picture, "See the missing plan", {{9, 6, "missing"}}},
             {"a b", "a b", {}},
             {"", "new", {{0, 0, "new"}}},
             {"old", "", {{0, 3, ""}}}})
        EXPECT_EQ(changes(old, wanted), expected) << qPrintable(old);

    // Whatever differs, the changes lead to the new text, and pictures stay.
    for (auto [old, wanted] : std::initializer_list<std::pair<QString, QString>>{
             {"One two" + picture + " three, four. Five!", "Five, two and one; three? Four."},
             {QString("word ").repeated(3000) + picture, QString("other ").repeated(3000)}}) {
        auto text = old;
        auto all = changes(old, wanted);
        // Positions refer to the old text. Going from the last change to the first keeps those
        // still to come valid, whatever the lengths.
        for (auto one = all.rbegin(); one != all.rend(); ++one)
            text.replace(one->start, one->length, one->text);
        EXPECT_EQ(text.count(picture), 1);
        EXPECT_EQ(text.remove(picture), wanted);
    }
}

} // namespace orvane

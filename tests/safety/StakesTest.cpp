/*
 * Checks two readings of plain text: whether it names an amount of money, and what a given answer
 * to a question on the screen would cost or cause. Both tests run through tables and print the
 * text of a row that fails, so a new wording needs just a new row.
 */
#include "safety/Stakes.h"

#include <gtest/gtest.h>

namespace orvane {

using Stakes::Answer;
using Stakes::Kind;

TEST(Stakes, AnAmountIsMoneyInAnyCurrency) {
    for (auto text : {"18.40 €", "CHF 312.–", "₸ 4 990", "0.0031 ₿", "2 300 zł", "285.000₫", "Rp45.000",
                      "14.99 a month", "Then 150 every month to Oak Housing"})
        EXPECT_TRUE(Stakes::namesMoney(text)) << text;
    // Digits alone are not money: "2.10, 412 MB" has the shape of a price but neither a currency
    // nor a period such as a month.
    for (auto text :
         {"Delivered on 12 May", "2.10, 412 MB", "Step 2 of 5", "Room 12, floor 3", "31°", "14 comments"})
        EXPECT_FALSE(Stakes::namesMoney(text)) << text;
}

TEST(Stakes, TellsWhatAnAnswerWouldDo) {
    struct Case {
        const char* text;
        Answer answer;
        std::optional<Kind> expected;
    };
    // The answer decides as much as the text: "If not, all is lost" puts the loss on no, "Delete 3
    // photos?" on yes. What is already done, as in "were deleted", counts as nothing.
    for (const auto& [text, answer, expected] : std::initializer_list<Case>{
             {"Restore the data? If not, all is lost.", Answer::no, Kind::loss},
             {"Restore the data? If not, all is lost.", Answer::yes, {}},
             {"Khôi phục bản nháp? Nếu không, bản nháp sẽ mất vĩnh viễn.", Answer::no, Kind::loss},
             {"Delete 3 photos?", Answer::no, {}},
             {"Delete 3 photos?", Answer::yes, Kind::loss},
             {"14 guests will get an e-mail about the change", Answer::other, Kind::others},
             {"Finishing signs the document for all parties", Answer::other, Kind::others},
             {"Premium 48.20 monthly by direct debit", Answer::other, Kind::money},
             {"Mọi dữ liệu sẽ mất", Answer::other, Kind::loss},
             {"Mất 5 phút", Answer::other, {}},
             {"3 files were deleted.", Answer::yes, {}},
             {"Your message to Tom was sent.", Answer::yes, {}},
             {"Are you over 18?", Answer::yes, {}}})
        EXPECT_EQ(Stakes::in(text, answer), expected) << text;
}

} // namespace orvane

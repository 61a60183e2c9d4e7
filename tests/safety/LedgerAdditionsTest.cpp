#include "SafeHouse.h"

namespace orvane {

// The mac covers the fields that an entry has. What else stands in its line could tell a reader something that never was.
TEST(LedgerAdditionsTest, WhatIsAddedToAnEntryShows) {
    for (auto addition : {R"({"note":"approved by the person",)", R"({"outcome":"denied",)", "{ "}) {
        SafeHouse house;
        house.record("propose_send");
        house.record("final_answer");
        EXPECT_TRUE(house.verify().isIntact());
        auto lines = house.lines(house.files().first());
        lines[0].replace(0, 1, addition);
        house.setLines(house.files().first(), lines);
        EXPECT_FALSE(house.verify().isIntact()) << addition;
    }
}

} // namespace orvane

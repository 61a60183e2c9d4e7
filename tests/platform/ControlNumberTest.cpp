/*
 * Runs a table of texts through ControlNumber::in and compares each result with the number a
 * person would mean, or with nothing.
 */
#include "platform/ControlNumber.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(ControlNumberTest, ReadsNumbersAsPeopleWriteThem) {
    // A comma before three digits groups thousands, so "1,000" is 1000, unless a lone zero leads,
    // so "0,125" is 0.125. A dot stays decimal.
    std::pair<const char*, std::optional<double>> texts[]{{"70", 70},           {"-3", -3},
                                                          {"2,5", 2.5},         {"2.50 %", 2.5},
                                                          {"0,125", 0.125},     {"1.125", 1.125},
                                                          {"800 px", 800},      {"1,000", 1000},
                                                          {"12,500 px", 12500}, {"1,000,000", 1e6},
                                                          {"1,234.5", 1234.5},  {"about 5", {}},
                                                          {"5 or 6", {}},       {"", {}}};
    for (auto [text, number] : texts) EXPECT_EQ(ControlNumber::in(text), number) << text;
}

} // namespace orvane

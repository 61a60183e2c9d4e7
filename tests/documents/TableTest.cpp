#include "documents/Table.h"

#include <gtest/gtest.h>

namespace orvane {

using Operation = Table::Operation;
using Kind = Cell::Kind;

TEST(TableTest, ReadsNumbersAsPeopleWriteThem) {
    const std::pair<const char*, std::optional<double>> cases[] = {
        {"1.234", 1234},
        {"1,234", 1234},
        {"1.23", 1.23},
        {"0,5", 0.5},
        {"0.500", 0.5},
        {"1,234.50", 1234.5},
        {"1.234,50", 1234.5},
        {"1.234.567", 1'234'567},
        {"1234.567", 1234.567},
        {"-1.200,75 đ", -1200.75},
        {"(300)", -300},
        {"(-5)", 5},
        {"5 triệu", 5e6},
        {"2,5 tỷ", 2.5e9},
        {"20k", 20'000},
        {"1,5k", 1500},
        {"120.000đ", 120'000},
        {"$12", 12},
        {"12%", 12},
        {"N/A", {}},
        {"12 kg", {}},
        {"1-2", {}},
        {"", {}},
        {"−7", -7},
    };
    for (const auto& [text, number] : cases) EXPECT_EQ(Table::number(text), number) << text;
    // What a spreadsheet stores as a number is one already.
    EXPECT_EQ(Table::number(Cell{"1.234", Kind::number}), 1.234);
    EXPECT_EQ(Table::number(Cell{"2026-03-02", Kind::date}), std::nullopt);
}

TEST(TableTest, WritesNumbersForPeople) {
    const std::pair<double, const char*> cases[] = {
        {1234.5, "1,234.5"},      {1e6, "1,000,000"}, {2.345678, "2.35"}, {-0.5, "-0.5"}, {0.125, "0.12"},
        {-1234567, "-1,234,567"}, {0, "0"},           {-0.001, "0"},      {-123, "-123"}};
    for (const auto& [number, text] : cases) EXPECT_EQ(Table::format(number), text);
}

static std::vector<Sheet::Row> rows(std::initializer_list<std::vector<const char*>> texts) {
    std::vector<Sheet::Row> rows;
    for (const auto& row : texts) {
        auto& cells = rows.emplace_back();
        for (auto* text : row) cells.push_back({text});
    }
    return rows;
}

TEST(TableTest, FindsTheHeadingsBelowATitle) {
    auto headings = [](std::vector<Sheet::Row> rows) { return Table::from(std::move(rows), "x")->headings; };
    const std::vector<QString> found{"Region", "Amount"};
    EXPECT_EQ(headings(rows({{"Sales report"}, {""}, {"Region", " Amount "}, {"North", "120"}})), found);
    EXPECT_EQ(headings(rows({{"Region", "Amount"}, {"North", "120"}})), found);
    EXPECT_EQ(headings(rows({{"Total"}, {"1", "2"}})), std::vector<QString>{"Total"});
    EXPECT_FALSE(Table::from(rows({{"", " "}}), "x"));
}

class TableAnswerTest : public testing::Test {
protected:
    QString ask(Table::Question question) {
        auto result = table.answer(question);
        return (result.succeeded ? "" : "Failed: ") + result.output;
    }
    Table table = *Table::from(rows({{"Region", "Year", "Amount (VND)", "Amount due"},
                                     {"Hà Nội", "2024", "1.200", "1"},
                                     {"Huế", "2024", "abc", "2"},
                                     {"Hà Nội", "2025", "50,5", ""},
                                     {"", "2024", "(300)"},
                                     {"Tổng cộng", "", "950,5", "3"}}),
                               "Sales.csv");
};

TEST_F(TableAnswerTest, AnswersWithExactFigures) {
    EXPECT_EQ(ask({Operation::sum, "vnd"}),
              "Sum of \"Amount (VND)\" in Sales.csv — worked out by Orvane, exact:\n"
              "- 950.5 (4 rows, 1 cell not a number left out, 1 row of totals left out)");
    EXPECT_EQ(ask({Operation::average, "Amount due", "region", "ha noi"}),
              "Average of \"Amount due\" in Sales.csv where \"Region\" is \"ha noi\" — worked out by Orvane, "
              "exact:\n"
              "- 1 (2 rows)");
    EXPECT_EQ(
        ask({.operation = Operation::max, .column = "VND", .groupBy = "Region"}),
        "Max of \"Amount (VND)\" in Sales.csv — worked out by Orvane, exact:\n- Hà Nội: 1,200 (2 rows)\n"
        "- Huế: no numbers (1 row, 1 cell not a number left out)\n- (blank): -300 (1 row)\n"
        "(1 row of totals left out)");
    EXPECT_EQ(
        ask({Operation::count, "nothing like it"}),
        "Count of rows in Sales.csv — worked out by Orvane, exact:\n- 4 (4 rows, 1 row of totals left out)");
    EXPECT_EQ(ask({Operation::sum, "Amount due", "Region", "Tổng cộng"}),
              "Sum of \"Amount due\" in Sales.csv where \"Region\" is \"Tổng cộng\" — worked out by Orvane, "
              "exact:\n"
              "- 3 (1 row)")
        << "that row was asked for";
    EXPECT_EQ(ask({Operation::sum, "Amount"}), "Failed: No column \"Amount\" in Sales.csv. Its columns: "
                                               "\"Region\", \"Year\", \"Amount (VND)\", \"Amount "
                                               "due\".")
        << "it could be either";
}

TEST_F(TableAnswerTest, SaysWhenItSawOnlyTheBeginning) {
    table.isWhole = false;
    EXPECT_EQ(ask({Operation::min, "VND"}).section('\n', 0, 0),
              "Min of \"Amount (VND)\" in Sales.csv — worked out by Orvane, from its first 5 rows only, for "
              "it has more "
              "than can be read; say so:");
}

} // namespace orvane

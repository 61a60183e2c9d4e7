/*
 * Checks the way from loose rows to a worded answer. Table::from looks for the headings and the
 * rows that belong to them, Table::number reads what people write as figures, and answer finds the
 * column, sets aside rows that sum up others, filters or groups the rest and says what it left
 * out. Tables does this for a workbook, where the first table with the columns asked for replies.
 * The fixture holds one small table that a test may change, since each test gets its own.
 */
#include "documents/Tables.h"

#include "base/Text.h"

#include <QStringList>

#include <gtest/gtest.h>

namespace orvane {

using Operation = Table::Operation;
using Kind = Cell::Kind;

TEST(TableTest, ReadsNumbersAsPeopleWriteThem) {
    // One separator before exactly three digits marks thousands, so 1.234 is 1234, unless no such
    // group can stand before it, as in 0.500 or 1234.567. Where both signs occur, the last is the
    // decimal one. Brackets turn the sign round, so (-5) is 5, and 12% stays 12 rather than 0.12.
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
        {"$-1,234.50", -1234.5},
        {"1 234,5 €", 1234.5},
        {"12,34,567", 1'234'567},
        {"1.5e-07", 1.5e-7},
        {"02.03.2026", {}},
        {"12/03/2026", {}},
        {"2026-03-02", {}},
        {"10:30", {}},
        {"1tr5", {}},
        {"10³", {}},
    };
    // No value means not a number, which differs from 0. The figures are compared exactly, so
    // scaling must not bring in an error: 2,5 tỷ has to be 2.5e9 itself.
    for (const auto& [text, number] : cases) EXPECT_EQ(Table::number(text), number) << text;
    // What a spreadsheet stores as a number is one already.
    EXPECT_EQ(Table::number(Cell{"1.234", Kind::number}), 1.234);
    EXPECT_EQ(Table::number(Cell{"2026-03-02", Kind::date}), std::nullopt);
}

TEST(TableTest, WritesNumbersForPeople) {
    // From 1 upwards at most two decimals are kept, while smaller figures keep their leading
    // digits, as 0.000421 does. 1.125 lies exactly halfway and goes to the even digit, 1.12. In
    // -123 the minus must not count as a digit, or a comma would follow it.
    const std::pair<double, const char*> cases[] = {
        {1234.5, "1,234.5"},    {1e6, "1,000,000"},       {2.345678, "2.35"},
        {-0.5, "-0.5"},         {1.125, "1.12"},          {0.125, "0.125"},
        {0.000421, "0.000421"}, {-1234567, "-1,234,567"}, {0, "0"},
        {-123, "-123"}};
    for (const auto& [number, text] : cases) EXPECT_EQ(Table::format(number), text);
}

// A line for each row, with "|" between cells.
static std::vector<Sheet::Row> rows(const QString& text) {
    std::vector<Sheet::Row> rows;
    for (const auto& line : text.split('\n')) {
        auto& cells = rows.emplace_back();
        // The kind is left at its default, so figures go through the reading of text. A blank line
        // gives a row with one empty cell, not a row without cells.
        for (const auto& cell : line.split('|')) cells.push_back({cell});
    }
    return rows;
}

TEST(TableTest, FindsTheTablesOnASheet) {
    // Titles and account lines above the headings are skipped. Headings in two lines are joined,
    // 2025 over Q1 and Q2 giving 2025 Q1 and 2025 Q2, but a line of units or of column numbers is
    // dropped, as are headings that come again further down. A blank line does not end the table
    // by itself: the row with 5 after it still belongs, the line about signing does not.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"Region| Amount \nNorth|120", "Region, Amount", "North/120"},
        {"Sales report\n\nRegion|Amount\nNorth|120", "Region, Amount", "North/120"},
        {"Rice\nCountry|2024|2025\nLaos|5|6", "Country, 2024, 2025", "Laos/5/6"},
        {"Total\n1|2", "Total", "1/2"},
        {"May\nName|1|2|3|4|Days\nAn|x||x|x|3", "Name, 1, 2, 3, 4, Days", "An/x//x/x/3"},
        {"Account|12-34\nNo.|Day|Amount\n1|Monday|5", "No., Day, Amount", "1/Monday/5"},
        {"Account|1234\nPeriod|May\nNo.|Day|Amount\n1|Monday|5", "No., Day, Amount", "1/Monday/5"},
        {"Name|2025||Note\n|Q1|Q2|\nAn|5|6|", "Name, 2025 Q1, 2025 Q2, Note", "An/5/6/"},
        {"Sample|Mass|Size\n|(kg)|(m)\nA|5|2", "Sample, Mass, Size", "A/5/2"},
        {"Name|Day|Pay\n(1)|(2)|(3)\nAn|2|50", "Name, Day, Pay", "An/2/50"},
        {"Name|Pay\nAn|n/a\n\nBo|5\n\nSigned by|Lan", "Name, Pay", "An/n/a Bo/5"},
        {"Name|Pay\nAn|4\nName|Pay\nBo|5", "Name, Pay", "An/4 Bo/5"},
    };
    for (const auto& [sheet, headings, found] : cases) {
        auto table = Table::from(rows(sheet), "x");
        ASSERT_TRUE(table) << sheet;
        EXPECT_EQ(Text::joined(table->headings, ", "), headings) << sheet;
        QStringList texts;
        for (const auto& row : table->rows) {
            QStringList cells;
            for (const auto& cell : row) cells << cell.text;
            texts << cells.join('/');
        }
        EXPECT_EQ(texts.join(' '), found) << sheet;
    }
    EXPECT_FALSE(Table::from(rows("| "), "x"));
}

TEST(TableTest, KnowsRowsThatSumUpOthers) {
    // A label such as Total: is enough, even where its 4 is not the sum of 1 and 2. Less clear
    // labels depend on the rows around them: Q2 sums up May and June, as 1 + 5 = 6, yet is a plain
    // row in a list of quarters. After a subtotal, delivery and VAT are left out too. A buyer
    // whose name begins with Total stays where its 3 is not the 5 above it. A formula over B2:C2
    // adds up a row, not a column.
    const std::pair<const char*, const char*> cases[] = {
        {"Region|Amount\nNorth|1\nSouth|2\nTotal:|4", "3 (2 rows)\n(1 row of totals left out: \"Total:\" 4)"},
        {"Vùng|Amount\nHuế|1\nVinh|2\nTỔNG CỘNG (VND)|3",
         "3 (2 rows)\n(1 row of totals left out: \"TỔNG CỘNG (VND)\" 3)"},
        {"Region|Amount\nNorth|1\nNorth|4\nNorth total|5\nSouth|2\nSouth total|2\nGrand total|7",
         "7 (3 rows)\n(3 rows of totals left out: \"North total\" 5, \"South total\" 2, \"Grand total\" 7)"},
        {"Month|Amount\nMay|1\nJune|5\nQ2|6\nJuly|2\nAugust|2\nQ3|4\nYear|10",
         "10 (4 rows)\n(3 rows of totals left out: \"Q2\" 6, \"Q3\" 4, \"Year\" 10)"},
        {"Quarter|Amount\nQ1|1\nQ2|2\nQ3|3", "6 (3 rows)"},
        {"Half|Amount\nH1|1\nH2|2\nYear|3", "3 (2 rows)\n(1 row of totals left out: \"Year\" 3)"},
        {"Item|Price|Amount\nTea|1|2\nRice|3|3\nSubtotal||5\nDelivery||4\nVAT 20%||1.8\nTotal due||10.8",
         "5 (2 rows)\n(4 rows of totals left out: \"Subtotal\" 5, \"Delivery\" 4, \"VAT 20%\" 1.8, \"Total "
         "due\" "
         "10.8)"},
        {"Item|Amount\nTea|2\nRice|3\nSubtotal|5\nVAT 20%|1\nTotal|6",
         "5 (2 rows)\n(3 rows of totals left out: \"Subtotal\" 5, \"VAT 20%\" 1, \"Total\" 6)"},
        {"Buyer|Amount\nTotal Energies|5\nTổng công ty Điện|3\nCông|8", "16 (3 rows)"},
        {"Buyer|Stock|Amount\nAn|0|5\nTotal Energies|0|3", "8 (2 rows)"},
        {"Item|Amount|All\nTotal Energies|5|=SUM(B2:C2)", "5 (1 row)"},
        {"Grade|Amount\nGood|5\nAverage|3\nAverage of all|4\nHighest|5",
         "8 (2 rows)\n(2 rows of totals left out: \"Average of all\" 4, \"Highest\" 5)"},
        {"Buyer|Amount\nAn|5\nBo|3\n|8", "8 (2 rows)\n(1 row of totals left out)"},
    };
    for (const auto& [sheet, sum] : cases) {
        auto answer = Table::from(rows(sheet), "x")->answer({Operation::sum, "Amount"}).output;
        // Cuts off the first line, which names the column, and keeps the figure with its notes.
        EXPECT_EQ(answer.section("\n- ", 1), sum) << sheet;
    }
}

TEST(TableTest, ReadsAColumnInOneWay) {
    auto sum = [](const QString& column) {
        return Table::from(rows("Name|Amount\n" + column), "x")
            ->answer({Operation::sum, "Amount"})
            .output.section("- ", 1);
    };
    // A clear figure settles the others in its column: 1.5 shows that the point is decimal, so
    // 2.250 adds 2.25, while 1,5 makes 2.250 mean 2250.
    EXPECT_EQ(sum("a|1.5\nb|2.250"), "3.75 (2 rows)");
    EXPECT_EQ(sum("a|1,5\nb|2.250"), "2,251.5 (2 rows)");
    // Nothing in the column settles it here, so 2.254 counts as 2254 and the answer says how it
    // was read.
    EXPECT_EQ(sum("a|7\nb|2.254"), "2,261 (2 rows)\n(\"2.254\" was read as 2,254)");
}

class TableAnswerTest : public testing::Test {
protected:
    QString ask(Table::Question question) {
        auto result = table.answer(question);
        return (result.succeeded() ? "" : "Failed: ") + result.output;
    }
    // In the third column 1200 + 50.5 - 300 = 950.5, which the row of totals repeats. The fourth
    // row has one cell fewer than there are headings, so code that looks up a column must not rely
    // on the length of a row.
    Table table = *Table::from(rows("Region|Year|Amount (VND)|Amount due\n"
                                    "Hà Nội|2024|1.200|1\n"
                                    "Huế|2024|abc|2\n"
                                    "Hà Nội|2025|50,5|\n"
                                    "|2024|(300)\n"
                                    "Tổng cộng||950,5|3"),
                               "Sales.csv");
};

TEST_F(TableAnswerTest, AnswersWithExactFigures) {
    EXPECT_EQ(ask({Operation::sum, "vnd"}),
              "Sum of \"Amount (VND)\" in Sales.csv — worked out by Orvane, exact:\n"
              "- 950.5 (4 rows, 1 cell not a number left out)\n"
              "(1 row of totals left out: \"Tổng cộng\" 950.5)");
    // The value is matched without accents or capitals. Two rows fit, but the second has no
    // amount, so the average is 1 / 1 and not 1 / 2.
    EXPECT_EQ(ask({Operation::average, "Amount due", "region", "ha noi"}),
              "Average of \"Amount due\" in Sales.csv where \"Region\" is \"ha noi\" — worked out by Orvane, "
              "exact:\n"
              "- 1 (2 rows)");
    EXPECT_EQ(
        ask({.operation = Operation::max, .column = "VND", .groupBy = "Region"}),
        "Max of \"Amount (VND)\" in Sales.csv — worked out by Orvane, exact:\n- Hà Nội: 1,200 (2 rows)\n"
        "- Huế: no numbers (1 row, 1 cell not a number left out)\n- (blank): -300 (1 row)\n"
        "(1 row of totals left out: \"Tổng cộng\" 950.5)");
    EXPECT_EQ(ask({Operation::count, "nothing like it"}),
              "Count of rows in Sales.csv — worked out by Orvane, exact:\n- 4 (4 rows)\n(1 row of totals "
              "left out)");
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

TEST_F(TableAnswerTest, SaysWhenNoRowFits) {
    auto none = [&](Operation operation, const char* column, const char* value) {
        return ask({.operation = operation, .column = "VND", .whereColumn = column, .whereValue = value});
    };
    // Accents are overlooked but spaces are not: ha noi finds the rows and Hanoi does not.
    EXPECT_EQ(none(Operation::sum, "Region", "Hanoi"),
              "No row of Sales.csv has \"Hanoi\" in \"Region\", where it has \"Hà Nội\", \"Huế\". group_by "
              "\"Region\" gives a figure for each.");
    for (int day = 11; day <= 20; ++day)
        table.rows.push_back({{"Vinh"}, {"2026-03-" + QString::number(day)}});
    // The column now has twelve different values, 2024, 2025 and ten days. Six are named, the last
    // being 2026-03-14, and the other six are just counted.
    EXPECT_TRUE(none(Operation::count, "Year", "March").contains("\"2026-03-14\" and 6 more."));
}

TEST_F(TableAnswerTest, SaysWhenItSawOnlyTheBeginning) {
    table.isWhole = false;
    EXPECT_EQ(ask({Operation::min, "VND"}).section('\n', 0, 0),
              "Min of \"Amount (VND)\" in Sales.csv — worked out by Orvane, from its first 5 rows only, for "
              "it has more "
              "than can be read; say so:");
}

TEST(TablesTest, TheFirstTableWithTheColumnsAnswers) {
    // The accent stands on another letter in June than in May, and one name in May has none. Asked
    // with the accent, May gives 2 + 3 = 5 without the row of 1, and June is mentioned because its
    // spelling is taken for the same name.
    const std::vector<Sheet> sheets{
        {"Cover", rows("Report 2026\nMade by|Lan")},
        {"May", rows("Name|Pay\nHoa|1\nHòa|2\nHòa|3\n\nPlaces\nCity|People\nHuế|7\nVinh|8")},
        {"June", rows("Name|Pay\nHoà|4")}};
    auto ask = [&](Table::Question question, const std::optional<QString>& sheet = {}) {
        return Tables(sheets, "Staff.xlsx", sheet).answer(question).output;
    };
    EXPECT_EQ(ask({Operation::sum, "people"}),
              "Sum of \"People\" in Staff.xlsx — May — worked out by Orvane, exact:\n- 15 (2 rows)");
    EXPECT_EQ(ask({Operation::sum, "Pay", "Name", "Hòa"}),
              "Sum of \"Pay\" in Staff.xlsx — May where \"Name\" is \"Hòa\" — worked out by Orvane, exact:\n"
              "- 5 (2 rows)\n(Not counted, though it could be meant: Staff.xlsx — June)");
    EXPECT_EQ(ask({Operation::sum, "Pay"}, "june"),
              "Sum of \"Pay\" in Staff.xlsx — June — worked out by Orvane, exact:\n- 4 (1 row)");
    // A named sheet is the only one searched, so the column in May is not used.
    EXPECT_EQ(ask({Operation::sum, "People"}, "june"),
              "No column \"People\" in Staff.xlsx — June. Its columns: \"Name\", \"Pay\".");
}

} // namespace orvane

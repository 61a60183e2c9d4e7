// What the cells of workbooks and of tables in plain text are read as.
#include "documents/Zip.h"
#include "formats/CSV.h"
#include "formats/Office.h"

#include "base/Files.h"
#include "support/TemporaryFolder.h"

#include <QStringList>

#include <gtest/gtest.h>

namespace orvane {

// "t:North n:12", with " / " between rows; each cell begins with the letter of its kind.
static QString written(const Sheet& sheet) {
    QStringList rows;
    for (const auto& row : sheet.rows) {
        QStringList cells;
        // The values of Cell::Kind are themselves these letters, so renumbering them breaks the
        // expected texts. An empty text cell comes out as t: and a row without cells as nothing.
        for (const auto& cell : row) cells << QChar(char(cell.kind)) + (":" + cell.text);
        rows << cells.join(' ');
    }
    return rows.join(" / ");
}

TEST(SheetsTest, ReadsWorkbooksAsPeopleSeeThem) {
    constexpr auto known = "", toBeCalculated = R"(<calcPr fullCalcOnLoad="1"/>)";
    // The tail of a double is rounded away, 9089.719999999999 to 9089.72, yet 123456789012345678
    // keeps its 18 digits, which a double could not hold exactly. With fullCalcOnLoad a stored 0
    // beside a formula is not believed and the formula is given as text, while a stored 6, or a 0
    // without a formula, stays a number.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {known, "<row><c><v>9089.719999999999</v></c><c><v>0.1</v></c><c><v>1E-7</v></c></row>",
         "n:9089.72 n:0.1 n:1e-07"},
        {known, "<row><c><v>123456789012345678</v></c></row>", "n:123456789012345678"},
        // Nobody has worked out the second one.
        {known, "<row><c><f>A2*2</f><v>0</v></c><c><f>A2*3</f><v></v></c></row>", "n:0 t:=A2*3"},
        {toBeCalculated, "<row><c><f>A2*2</f><v>0</v></c><c><f>A2*3</f><v>6</v></c><c><v>0</v></c></row>",
         "t:=A2*2 n:6 n:0"},
        {known, R"(<row><c t="str"><f>A2&amp;"x"</f><v>ax</v></c></row>)", "t:ax"},
        // What is merged holds for each of its rows, but not for the columns beside it.
        {known,
         R"(<row r="1"><c r="A1" t="str"><v>North</v></c><c r="B1"><v>1</v></c></row>)"
         R"(<row r="2"><c r="A2"/><c r="B2"><v>2</v></c></row><row r="3"><c r="B3"><v>3</v></c></row>)"
         R"(</sheetData><mergeCells><mergeCell ref="A1:A2"/></mergeCells><sheetData>)",
         "t:North n:1 / m:North n:2 / t: n:3"},
        // One empty row stands for all blank ones.
        {known, R"(<row r="1"><c><v>1</v></c></row><row r="9"><c><v>2</v></c></row>)", "n:1 /  / n:2"},
    };
    TemporaryFolder folder;
    for (const auto& [settings, rows, cells] : cases) {
        auto path = folder.path("book.xlsx");
        // The frame adds the end of sheetData itself, which is why the case with merged cells
        // closes that element early and opens an empty one again.
        Files::write(
            path, Zip::stored({{"xl/workbook.xml",
                                QByteArray("<workbook><sheets><sheet/></sheets>") + settings + "</workbook>"},
                               {"xl/worksheets/sheet1.xml",
                                QByteArray("<worksheet><sheetData>") + rows + "</sheetData></worksheet>"}}));
        auto sheets = Office::sheets(path, 100);
        // Stops here on a wrong count, since front() of an empty vector is undefined.
        ASSERT_EQ(sheets.size(), 1u);
        EXPECT_EQ(written(sheets.front()), cells) << rows;
    }
}

TEST(SheetsTest, ReadsOpenDocumentTablesLikeThoseOfExcel) {
    // The stored value wins over the shown text, so 1.234,50 đ is read as 1234.5. One covered cell
    // repeated twice takes up both merged columns, the name and the date. Nine blank rows shrink
    // to one, but the two equal rows with TRUE stay two.
    const QByteArray rows =
        R"(<table:table-row><table:table-cell table:number-rows-spanned="2"><text:p>North</text:p>)"
        R"(</table:table-cell><table:table-cell table:number-rows-spanned="2" office:date-value="2026-03-02"/>)"
        R"(<table:table-cell office:value="1234.5"><text:p>1.234,50 đ</text:p></table:table-cell>)"
        R"(</table:table-row><table:table-row><table:covered-table-cell table:number-columns-repeated="2"/>)"
        R"(<table:table-cell office:value="2"/></table:table-row>)"
        R"(<table:table-row table:number-rows-repeated="9"><table:table-cell/></table:table-row>)"
        R"(<table:table-row table:number-rows-repeated="2"><table:table-cell/><table:table-cell )"
        R"(office:boolean-value="true"/></table:table-row><table:table-row table:number-rows-repeated="9">)"
        R"(<table:table-cell office:value="3"/></table:table-row>)";
    TemporaryFolder folder;
    auto read = [&](const QByteArray& type) {
        Files::write(
            folder.path("book.ods"),
            Zip::stored({{"mimetype", "application/vnd.oasis.opendocument." + type},
                         {"content.xml", "<office:document-content xmlns:office='office'><table:table "
                                         "table:name='Costs'>"
                                             + rows + "</table:table></office:document-content>"}}));
        // With a limit of 5, five filled rows come back, and the blank row among them does not use
        // up the limit.
        return Office::sheets(folder.path("book.ods"), 5);
    };
    auto sheets = read("spreadsheet");
    ASSERT_EQ(sheets.size(), 1u);
    EXPECT_EQ(sheets.front().name, "Costs");
    EXPECT_EQ(written(sheets.front()),
              "t:North d:2026-03-02 n:1234.5 / m:North m:2026-03-02 n:2 /  / t: b:TRUE / t: b:TRUE / n:3");
    // Of the nine rows with a 3 just one fitted, and the sheet must say that it was cut.
    EXPECT_FALSE(sheets.front().isWhole);
    EXPECT_TRUE(read("text").empty()) << "a letter";
}

TEST(SheetsTest, SplitsTextWhereMostRowsAgree) {
    // The separator is the one that most rows agree on, outside quotes. One title with a comma
    // loses to two rows split by semicolons and stays one cell, and on a tie, as in a;b,c, the
    // comma wins. An octal escape ends after three digits, so \0362 is the sign 036 followed by a
    // 2; such control signs are dropped from the cells.
    const std::pair<const char*, const char*> cases[] = {
        {"a;b;c\n1;2;3", "t:a t:b t:c / t:1 t:2 t:3"},
        {"a;b,c", "t:a;b t:c"},
        // More commas than semicolons, but in numbers.
        {"Item;Price\nTea;1,50\nRice;2,25\nSalt;0,75",
         "t:Item t:Price / t:Tea t:1,50 / t:Rice t:2,25 / t:Salt t:0,75"},
        {"a,b\n\"x;y;z\",1\n\"u;v;w\",2", "t:a t:b / t:x;y;z t:1 / t:u;v;w t:2"},
        {"a,b\n1\037,\035\0362", "t:a t:b / t:1 t:2"},
        {"a|b\n1|2", "t:a t:b / t:1 t:2"},
        {"a\tb\n1\t2", "t:a t:b / t:1 t:2"},
        {"Sales, all regions\na;b;c\n1;2;3", "t:Sales, all regions / t:a t:b t:c / t:1 t:2 t:3"},
        {"a,b\n5\",2\n\"6\"\"\",3", "t:a t:b / t:5\" t:2 / t:6\" t:3"},
    };
    TemporaryFolder folder;
    for (const auto& [text, cells] : cases) {
        Files::write(folder.path("table.csv"), text);
        auto sheet = CSV::read(folder.path("table.csv"));
        ASSERT_TRUE(sheet) << text;
        EXPECT_EQ(written(*sheet), cells) << text;
        // Sheet::written belongs to the class and is not the helper above. What it writes must
        // read back as an equal sheet, even with quotes, commas and semicolons inside the cells.
        EXPECT_EQ(Sheet::read(Sheet::written({*sheet})), std::vector{*sheet}) << text;
    }
}

} // namespace orvane

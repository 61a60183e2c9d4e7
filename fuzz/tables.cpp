// Reads workbooks and CSV files from others, and answers questions on them. The first byte chooses the format.
#include "documents/Tables.h"
#include "documents/Zip.h"
#include "formats/CSV.h"
#include "formats/Office.h"

#include "support/Fuzz.h"

#include <QTemporaryDir>

#include <algorithm>
#include <cstdlib>

namespace orvane {

static std::vector<Sheet> sheets(char kind, const QByteArray& bytes) {
    static const QTemporaryDir folder;
    QFile file(folder.filePath(kind % 2 ? "book.xlsx" : "table.csv"));
    if (!file.open(QFile::WriteOnly)) std::abort();
    if (kind % 2) {
        file.write(
            Zip::stored({{"xl/workbook.xml", "<workbook><sheets><sheet name=\"A\"/></sheets></workbook>"},
                         {"xl/worksheets/sheet1.xml", "<worksheet>" + bytes}}));
        file.close();
        return Office::sheets(file.fileName(), 20'000);
    }
    file.write(bytes);
    file.close();
    auto sheet = CSV::read(file.fileName());
    return sheet ? std::vector{std::move(*sheet)} : std::vector<Sheet>();
}

void fuzz(QByteArrayView input) {
    if (input.isEmpty()) return;
    auto found = sheets(input.front(), input.sliced(1).toByteArray());
    // All rows must survive writing and reading again; only byte order marks may get lost.
    auto again = Sheet::read(Sheet::written(found));
    auto rowCount = [](const Sheet& sheet) { return sheet.rows.size(); };
    if (!again || !std::ranges::equal(*again, found, {}, rowCount, rowCount)) std::abort();
    Tables tables(std::move(found), "Book", {});
    if (tables.isEmpty()) return;
    tables.answer({.operation = Table::Operation::sum, .column = "b", .groupBy = "a"});
    tables.answer(
        {.operation = Table::Operation::average, .column = "a", .whereColumn = "b", .whereValue = "1"});
}

} // namespace orvane

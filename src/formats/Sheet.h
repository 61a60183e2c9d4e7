// Tables as spreadsheets hold them, and the format in which one program passes them to another.
#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace orvane {

struct Cell {
    // As the spreadsheet stores it: a number written as text is text. A merged cell repeats the text of the cell above,
    // so that it can be found in each row.
    enum class Kind : char { text = 't', number = 'n', date = 'd', truth = 'b', merged = 'm' };
    // Numbers as a program writes them ("1234.5"), whatever people see; dates as "2026-03-02" or "2026-03-02 09:30".
    QString text;
    Kind kind = Kind::text;

    bool isBlank() const;
    // Has a text of its own.
    bool isFilled() const { return kind != Kind::merged && !isBlank(); }
    bool operator==(const Cell&) const = default;
};

struct Sheet {
    using Row = std::vector<Cell>;

    QString name;
    // An empty row stands for all blank rows between two others.
    std::vector<Row> rows;
    // False when rows were left out.
    bool isWhole = true;

    bool operator==(const Sheet&) const = default;

    // A heading, and a line for each row that is not blank.
    QString text() const;

    static QByteArray written(const std::vector<Sheet>& sheets);
    // Nothing when it is damaged, or larger than any that is written.
    static std::optional<std::vector<Sheet>> read(const QByteArray& written);

    // The most cells of a workbook that are kept in memory, whatever its file says.
    static constexpr qsizetype mostCells = 2'000'000;
};

} // namespace orvane

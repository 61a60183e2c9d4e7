// A table of the person's, and exact figures from it.
//
//     auto table = Table::from(sheet.rows, "Sales.xlsx — 2026");
//     auto result = table->answer({.operation = Table::Operation::sum, .column = "Amount", .groupBy = "Region"});
#pragma once

#include "formats/Sheet.h"
#include "tools/ToolCall.h"

namespace orvane {

struct Table {
    enum class Operation { sum, average, count, min, max };
    struct Question {
        Operation operation;
        std::optional<QString> column;
        // Only rows where this column has this value.
        std::optional<QString> whereColumn;
        std::optional<QString> whereValue;
        std::optional<QString> groupBy;
    };

    // The table's name in answers.
    QString name;
    std::vector<QString> headings;
    std::vector<Sheet::Row> rows;
    // Rows that sum up others. They count only where they are asked for.
    std::vector<Sheet::Row> totals;
    // False when the file has more rows than were read.
    bool isWhole = true;
    bool operator==(const Table&) const = default;

    // The largest table among the rows of a sheet; nothing when every row is blank.
    static std::optional<Table> from(std::vector<Sheet::Row> rows, const QString& name);

    ToolResult answer(const Question& question) const;
    // Whether it has every column that the question names.
    bool has(const Question& question) const;

    // The column that a loosely written heading means; nothing when several could be meant.
    std::optional<size_t> column(const std::optional<QString>& heading) const;
    // The decimal mark of the column's numbers, if one of them shows it.
    QChar decimalMark(size_t column) const;

    // A name or a note, and neither a number nor a date.
    static bool isText(const Cell& cell);
    // The cell as a number. Texts are read as people write numbers.
    static std::optional<double> number(const Cell& cell, QChar decimalMark = {});
    static std::optional<double> number(const QString& text);
    // "1,234.5": at most two decimals, but more where a small number would lose its meaning (0.125).
    static QString format(double number);
};

} // namespace orvane

// A table of the person's, and figures worked out from it exactly.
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

    // What the answer calls it.
    QString name;
    std::vector<QString> headings;
    std::vector<Sheet::Row> rows;
    // False when the file has more rows than were read.
    bool isWhole = true;
    bool operator==(const Table&) const = default;

    // Finds the row of headings, which may stand below a title. Nothing when every row is blank.
    static std::optional<Table> from(std::vector<Sheet::Row> rows, const QString& name);
    // The sheet of that name, else the first with rows.
    static std::optional<Table> from(std::vector<Sheet> sheets, const QString& file,
                                     const std::optional<QString>& sheet);

    ToolResult answer(const Question& question) const;

    // The column that a loosely written heading means; nothing when several could be meant.
    std::optional<size_t> column(const std::optional<QString>& heading) const;

    // What a cell counts as. Numbers are taken as they are; texts as people write them: "1.200,75 đ", "2,5 triệu",
    // "(300)".
    static std::optional<double> number(const Cell& cell);
    static std::optional<double> number(const QString& text);
    // "1,234.5": at most two decimals.
    static QString format(double number);
};

} // namespace orvane

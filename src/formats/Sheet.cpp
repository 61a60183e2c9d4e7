/*
 * Turns tables into text for people and into a compact byte format, and reads that format back.
 * Each piece of the format is ended by a separator whose kind says what comes next, so reading
 * needs one pass and no lengths. Empty cells and rows keep their places, which preserves columns
 * and gaps.
 */
#include "formats/Sheet.h"

#include <algorithm>

namespace orvane {

bool Cell::isBlank() const {
    return std::ranges::all_of(text, [](QChar c) { return c.isSpace(); });
}

QString Sheet::text() const {
    auto count = std::ranges::count_if(rows, [](const Row& row) { return !row.empty(); });
    auto text =
        "— Sheet \"" + name + "\": " + QString::number(count) + (count == 1 ? " row" : " rows") + " —";
    for (const auto& row : rows) {
        if (row.empty()) continue;
        text += '\n';
        for (const auto& cell : row) {
            // Compares addresses, since a later cell may equal the first.
            if (&cell != &row.front()) text += " | ";
            // Leaves the place of a merged cell empty but keeps its separator, so the columns
            // still line up.
            if (cell.kind != Cell::Kind::merged) text += cell.text;
        }
    }
    return isWhole ? text : text + "\n… more rows not shown";
}

// Control characters that exist to separate data. No text in a document can contain them.
static constexpr char sheetEnd = '\x1D', rowEnd = '\x1E', cellEnd = '\x1F';

// Format: name, rows of cells, sheet end. A cell begins with its kind's letter, the name with "+" if all rows follow.
QByteArray Sheet::written(const std::vector<Sheet>& sheets) {
    QByteArray all;
    for (const auto& sheet : sheets) {
        all += (sheet.isWhole ? '+' : '-') + sheet.name.toUtf8() + rowEnd;
        for (const auto& row : sheet.rows) {
            for (const auto& cell : row) {
                // An empty cell is only its separator and comes back as empty text, whatever its
                // kind was. The number 5 before an empty cell gives "n5", cellEnd, cellEnd,
                // rowEnd.
                if (!cell.text.isEmpty()) all += char(cell.kind) + cell.text.toUtf8();
                all += cellEnd;
            }
            all += rowEnd;
        }
        all += sheetEnd;
    }
    return all;
}

std::optional<std::vector<Sheet>> Sheet::read(const QByteArray& written) {
    std::vector<Sheet> sheets;
    qsizetype cells = 0, start = 0;
    bool inSheet = false;
    for (qsizetype i = 0; i < written.size(); ++i) {
        char c = written[i];
        if (c != sheetEnd && c != rowEnd && c != cellEnd) continue;
        auto piece = QByteArrayView(written).sliced(start, i - start);
        start = i + 1;
        if (!inSheet) {
            if (c != rowEnd || piece.isEmpty()) return {};
            sheets.push_back({.name = QString::fromUtf8(piece.sliced(1)), .isWhole = piece.front() == '+'});
            // A row is always open for the next cell. The one opened after the last rowEnd is
            // surplus, and sheetEnd removes it.
            sheets.back().rows.emplace_back();
            inSheet = true;
        } else if (c == cellEnd) {
            if (++cells > mostCells) return {};
            Cell cell;
            if (!piece.isEmpty())
                cell = {.text = QString::fromUtf8(piece.sliced(1)), .kind = Cell::Kind(piece.front())};
            sheets.back().rows.back().push_back(std::move(cell));
        } else if (c == rowEnd) {
            // Rows count as well, so that a long run of empty ones cannot exceed the limit.
            if (++cells > mostCells) return {};
            sheets.back().rows.emplace_back();
        } else {
            sheets.back().rows.pop_back();
            inSheet = false;
        }
    }
    // Input that stops within a sheet or has bytes after the last separator is refused. Empty
    // input is a valid list without sheets.
    return inSheet || start < written.size() ? std::nullopt : std::optional(std::move(sheets));
}

} // namespace orvane

/*
 * Cuts the rows of a sheet into tables with headings. The rows are split into blocks at blank
 * rows, and the blocks go to the Finder in order, because it judges each one against the last
 * table so far: it begins a new table, continues that one or is dropped. Each table is then split
 * at blank columns between tables that stand side by side. If nothing looks like a table, the
 * first row serves as the headings of the rest. The result starts with the table that has the most
 * rows.
 */
#include "documents/SheetTables.h"

#include "documents/TotalRows.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace orvane {

namespace {

using Row = Sheet::Row;
using Block = std::span<Row>;

size_t filled(const Row& row) { return size_t(std::ranges::count_if(row, &Cell::isFilled)); }
// Numbers and dates, which stand below headings.
bool isValue(const Cell& cell) { return cell.isFilled() && !Table::isText(cell); }
// Years are the only numbers that are also headings.
bool isYear(const Cell& cell) {
    // 2025 is a year, but 2025.5 and 2100 are not. A cell without a number becomes 0 and fails the
    // range.
    auto number = Table::number(cell).value_or(0);
    return number >= 1900 && number < 2100 && number == std::floor(number);
}
bool isName(const Cell& cell) { return Table::isText(cell) || isYear(cell); }

// Consecutive numbers beside a text count as names too: they are the days of a month above a time sheet.
bool isMostlyNames(const Row& row) {
    // In "Name | 1 | 2 | 3" the text counts, and so do 2 and 3, as each follows its left
    // neighbour; 1 does not. That is three of four, so the row passes. A row without filled cells
    // passes too, so the caller also asks for two filled ones.
    bool hasText = std::ranges::any_of(row, Table::isText);
    size_t count = 0;
    for (size_t i = 0; i < row.size(); ++i) {
        auto number = Table::number(row[i]), last = i > 0 ? Table::number(row[i - 1]) : std::nullopt;
        if (isName(row[i]) || (hasText && number && last && *number == *last + 1)) ++count;
    }
    return 2 * count >= filled(row);
}

template <typename Test>
bool anyColumn(const Row& upper, const Row& lower, Test test) {
    // Stands in for the cells that the shorter row lacks, so the test sees both rows at equal
    // length.
    static const Cell blank;
    for (size_t i = 0; i < std::max(upper.size(), lower.size()); ++i) {
        if (test(i < upper.size() ? upper[i] : blank, i < lower.size() ? lower[i] : blank)) return true;
    }
    return false;
}

// Whether the first row has only names, and the next ones have values below them.
bool standsAboveValues(Block rows) {
    // Needs at least one row; if it is the only one, the answer is false. Looks at no more than
    // five rows below. A year there does not count as a value, as it may belong to a second row of
    // headings.
    const auto& first = rows.front();
    auto isAbove = [&](const Row& row) {
        return anyColumn(first, row, [](auto& name, auto& below) {
            return name.isFilled() && isValue(below) && !isYear(below);
        });
    };
    return filled(first) >= 2
           && std::ranges::all_of(first, [](const Cell& cell) { return !cell.isFilled() || isName(cell); })
           && std::ranges::any_of(rows.subspan(1, std::min<size_t>(5, rows.size() - 1)), isAbove);
}

// "(kg)" and "(m)" below "Mass" and "Size".
bool isUnits(const Row& row) {
    return std::ranges::all_of(
        row, [](const Cell& cell) { return !cell.isFilled() || cell.text.trimmed().startsWith('('); });
}

// "2025" above "Q1" and "Q2", and beside them a name that belongs to both rows.
bool isDivided(const Row& upper, const Row& lower) {
    return anyColumn(upper, lower,
                     [](auto& above, auto& below) { return above.isFilled() && !below.isFilled(); })
           && anyColumn(upper, lower,
                        [](auto& above, auto& below) { return !above.isFilled() && below.isFilled(); });
}

std::vector<QString> names(const Row& row) {
    std::vector<QString> names;
    for (const auto& cell : row) names.push_back(cell.text.simplified());
    return names;
}

std::vector<QString> names(const Row& upper, const Row& lower) {
    // "Name | 2025 | " above " | Q1 | Q2" gives "Name", "2025 Q1" and "2025 Q2". A group spreads
    // to the right until the next filled cell of the upper row. A heading with nothing below it
    // clears the group, so it does not spread itself.
    auto all = names(upper), below = names(lower);
    all.resize(std::max(all.size(), below.size()));
    QString group;
    for (size_t i = 0; i < all.size(); ++i) {
        bool isDivided = i < lower.size() && lower[i].isFilled();
        if (!all[i].isEmpty()) group = isDivided ? all[i] : "";
        if (isDivided) all[i] = (group + " " + below[i]).trimmed();
    }
    return all;
}

// "1 | 2 | 3" below the headings of forms, or "(1) | (2) | (3)".
bool numbersColumns(Block rows) {
    // Text must follow in the next row, or a first row of data that happens to read 1, 2, 3 would
    // be lost.
    if (rows.size() < 2 || filled(rows[0]) < 3 || std::ranges::none_of(rows[1], Table::isText)) return false;
    int count = 0;
    return std::ranges::all_of(rows[0], [&](const Cell& cell) {
        // Blank cells do not advance the count, so "1 | | 2" passes too. The sign is ignored
        // because spreadsheets read "(1)" as minus one.
        return !cell.isFilled() || std::abs(Table::number(cell).value_or(0)) == ++count;
    });
}

// Takes the rows of a sheet in order, in blocks between blank rows.
class Finder {
public:
    explicit Finder(const QString& name) : m_name(name) {}

    std::vector<Table> tables;

    void read(Block block) {
        // A row with two filled cells is the least that can begin a second table. A block without
        // one is a title or a note, unless the table so far has a single column: then it continues
        // that list.
        auto first = std::ranges::find_if(block, [](const Row& row) { return filled(row) >= 2; });
        if (!tables.empty() && first != block.end() && !isNew({first, block.end()})) {
            if (isMore(block)) append(block);
        } else if (tables.empty() || first != block.end()) {
            begin(block);
        } else if (tables.back().headings.size() == 1) {
            append(block);
        }
        // Set after the first block, even if that gave no table. From then on, begin looks for a
        // row of names instead of taking the first row as the headings.
        m_hasTitle = true;
    }

private:
    // Whether rows below a table begin another one.
    bool isNew(Block rows) const {
        // Repeated headings continue the table. Otherwise a new one begins with names above
        // values, or with a row that has no values and is wider than the current headings.
        const auto& current = tables.back();
        return !isHeading(rows.front())
               && (standsAboveValues(rows)
                   || (std::ranges::none_of(rows.front(), isValue)
                       && rows.front().size() > current.headings.size()));
    }

    // Whether the block continues the table. Notes and signatures have no values in its columns of values.
    bool isMore(Block block) const {
        const auto& rows = tables.back().rows;
        // Judges by the last ten rows. One column with values in both is enough to continue. If
        // these rows have no values at all, there is nothing to compare and any block is accepted.
        auto recent = std::span(rows).last(std::min<size_t>(10, rows.size()));
        auto isValueAt = [](size_t column) {
            return [column](const Row& row) { return column < row.size() && isValue(row[column]); };
        };
        bool hasValues = false;
        for (size_t i = 0; i < tables.back().headings.size(); ++i) {
            if (!std::ranges::any_of(recent, isValueAt(i))) continue;
            if (std::ranges::any_of(block, isValueAt(i))) return true;
            hasValues = true;
        }
        return !hasValues;
    }

    void begin(Block block) {
        size_t at = 0;
        if (m_hasTitle || filled(block.front()) < 2) {
            auto top = block.first(std::min<size_t>(6, block.size()));
            auto found = std::ranges::find_if(
                top, [](const Row& row) { return filled(row) >= 2 && isMostlyNames(row); });
            // A later block, or a first one that opens with a title, adds nothing if its first six
            // rows hold no row of names.
            if (found == top.end()) return;
            at = size_t(found - top.begin());
        }
        at = belowParticulars(block, at);
        Table table{.name = m_name};
        // Two rows of headings need at least one more row below them. Units alone are left out of
        // the names, but if the rows also divide, the second assignment wins and joins both. Only
        // then, or after units, is the second row skipped.
        if (at + 2 < block.size() && standsAboveValues(block.subspan(at + 1))) {
            const auto &row = block[at], &next = block[at + 1];
            if (isUnits(next)) table.headings = names(row);
            if (isDivided(row, next)) table.headings = names(row, next);
            if (!table.headings.empty()) ++at;
        }
        if (table.headings.empty()) table.headings = names(block[at]);
        // Must come before append, which adds to the last table and compares rows with its
        // headings.
        tables.push_back(std::move(table));
        block = block.subspan(at + 1);
        append(numbersColumns(block) ? block.subspan(1) : block);
    }

    // Rows such as "Period | May" above the headings are about the whole table: they are shorter, or have values.
    static size_t belowParticulars(Block block, size_t at) {
        // With "Period | May" above "Item | Price | Amount" and then values, the width grows from
        // 2 to 3, so the headings move down one row. A later row must be wider than all before it,
        // except that the one right below a row with values may be of any width.
        auto most = filled(block[at]);
        auto heading = at;
        for (auto i = at + 1; i + 1 < block.size() && i < at + 6; ++i) {
            bool isHeading =
                filled(block[i]) > most || (i == at + 1 && std::ranges::any_of(block[at], isValue));
            // If the row above shares the headings with this one, they begin there, and begin
            // joins the two.
            if (isHeading && standsAboveValues(block.subspan(i)))
                heading = isDivided(block[i - 1], block[i]) ? i - 1 : i;
            most = std::max(most, filled(block[i]));
        }
        return heading;
    }

    void append(Block block) {
        for (auto& row : block) {
            // Sheets made for printing repeat the headings on each page.
            if (!isHeading(row)) tables.back().rows.push_back(std::move(row));
        }
    }

    bool isHeading(const Row& row) const {
        const auto& headings = tables.back().headings;
        // In a list with one column, an entry may equal the heading by chance, so it is kept.
        return headings.size() > 1 && row.size() == headings.size()
               && std::ranges::equal(row, headings, {},
                                     [](const Cell& cell) { return cell.text.simplified(); });
    }

    const QString m_name;
    bool m_hasTitle = false;
};

// Splits two tables at the blank column between them. Each must name its own rows, or the column is only decoration.
std::vector<Table> sideBySide(Table table) {
    auto cells = [](Row& row, size_t begin, size_t end) {
        // Rows may be shorter than the headings. A part that lies beyond the end of a row becomes
        // empty.
        begin = std::min(begin, row.size());
        return std::span(row).subspan(begin, std::min(end, row.size()) - begin);
    };
    auto namesItsRows = [&](size_t begin, size_t end) {
        bool hasValues = false;
        return std::ranges::all_of(table.rows,
                                   [&](Row& row) {
                                       auto own = cells(row, begin, end);
                                       hasValues = hasValues || std::ranges::any_of(own, isValue);
                                       // The test for filled cells comes first because the part
                                       // may be empty, and then it has no front. The values are
                                       // noted during this walk, so they can be asked for only
                                       // after it.
                                       return std::ranges::none_of(own, &Cell::isFilled)
                                              || Table::isText(own.front());
                                   })
               && hasValues;
    };
    // No sheet that people look at has more columns.
    auto end = std::min<size_t>(table.headings.size(), 100);
    // Leaves at least two columns on each side: with five headings, only the middle one is tried.
    for (size_t gap = 2; gap + 2 < end; ++gap) {
        bool isGap = table.headings[gap].isEmpty() && !table.headings[gap + 1].isEmpty();
        auto isFilledHere = [gap](const Row& row) { return gap < row.size() && row[gap].isFilled(); };
        if (!isGap || std::ranges::any_of(table.rows, isFilledHere) || !namesItsRows(0, gap)
            || !namesItsRows(gap + 1, table.headings.size()))
            continue;
        auto cut = [&](size_t begin, size_t end) {
            Table part{.name = table.name};
            for (auto i = begin; i < end; ++i) part.headings.push_back(table.headings[i]);
            for (auto& row : table.rows) {
                auto own = cells(row, begin, end);
                // Rows that are blank in this part are left out, so the two tables may differ in
                // length.
                if (std::ranges::any_of(own, &Cell::isFilled)) part.rows.emplace_back(own.begin(), own.end());
            }
            return part;
        };
        // The right part is searched for further gaps, while the left one is taken as it is.
        auto tables = sideBySide(cut(gap + 1, table.headings.size()));
        tables.push_back(cut(0, gap));
        return tables;
    }
    return {std::move(table)};
}

} // namespace

std::vector<Table> SheetTables::find(std::vector<Row> rows, const QString& name) {
    Finder finder(name);
    auto isBlank = [](const Row& row) { return std::ranges::all_of(row, &Cell::isBlank); };
    for (auto begin = rows.begin(); begin != rows.end();) {
        // A blank row at the start gives an empty range, which is skipped. The Finder relies on
        // this, as it reads the first row of a block unasked.
        auto end = std::find_if(begin, rows.end(), isBlank);
        if (begin != end) finder.read({begin, end});
        begin = std::find_if_not(end, rows.end(), isBlank);
    }
    std::vector<Table> tables;
    for (auto& table : finder.tables) {
        for (auto& part : sideBySide(std::move(table))) tables.push_back(std::move(part));
    }
    std::erase_if(rows, isBlank);
    // Rows are moved out only into a table, so without one they are all still here.
    if (tables.empty() && !rows.empty()) {
        // A list, or nothing that has headings.
        tables.push_back({.name = name, .headings = names(rows.front())});
        tables.front().rows.assign(std::make_move_iterator(rows.begin() + 1),
                                   std::make_move_iterator(rows.end()));
    }
    // Tables with equally many rows keep their order.
    std::ranges::stable_sort(tables, std::greater(), [](const Table& table) { return table.rows.size(); });
    for (auto& table : tables) TotalRows::setApart(table);
    return tables;
}

} // namespace orvane

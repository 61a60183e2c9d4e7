/*
 * Turns a question about one table into a text with figures. The headings in a question are
 * matched to column indices first; then rows are filtered, grouped by cell text and reduced to one
 * figure per group, and notes on what was left out go to the end. The decimal mark of the column
 * has to be settled before that reduction, as it decides how texts are read as numbers. Filtered
 * rows and groups are pointers into the table's own rows and totals, so these must not change
 * while an answer is built.
 */
#include "documents/Table.h"

#include "base/Text.h"
#include "documents/SheetTables.h"
#include "documents/WrittenNumber.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <set>

namespace orvane {

using Row = Sheet::Row;

// Relies on `find` putting the table with the most rows first.
std::optional<Table> Table::from(std::vector<Row> rows, const QString& name) {
    auto tables = SheetTables::find(std::move(rows), name);
    return tables.empty() ? std::nullopt : std::optional(std::move(tables.front()));
}

// Goes from strict to loose and stops at the first way that gives a column. With the headings
// "Amount" and "Amount with tax", "amount" finds the first at once, although the second contains
// it too.
std::optional<size_t> Table::column(const std::optional<QString>& heading) const {
    // A missing heading counts as an empty one. The return below also keeps `heading->` from being
    // reached without a value.
    auto asked = Text::fold(heading.value_or("").simplified());
    if (asked.isEmpty()) return {};
    std::vector<QString> own;
    for (const auto& each : headings) own.push_back(Text::fold(each));
    // Only case is ignored here, before the folded comparison, so that headings differing in
    // accents alone can still be told apart.
    auto written = std::ranges::find(headings, Text::lower(heading->simplified()), Text::lower);
    if (written != headings.end()) return size_t(written - headings.begin());
    if (auto same = std::ranges::find(own, asked); same != own.end()) return size_t(same - own.begin());

    // A second match gives nothing, as a guess between them could yield a figure of the wrong
    // column. Blank headings are skipped because every text contains an empty one.
    auto onlyOne = [&](auto isWithin) -> std::optional<size_t> {
        std::optional<size_t> found;
        for (size_t i = 0; i < own.size(); ++i) {
            if (own[i].isEmpty() || !(isWithin(own[i], asked) || isWithin(asked, own[i]))) continue;
            if (found) return {};
            found = i;
        }
        return found;
    };
    // The search for mere parts of words also runs when the first search was ambiguous, not only
    // when it found nothing.
    auto found = onlyOne(Text::hasWords);
    return found ? found
                 : onlyOne([](const QString& text, const QString& part) { return text.contains(part); });
}

// Names that are missing or empty count as present, so a plain count fits any table. The value
// asked for is not looked up here.
bool Table::has(const Question& question) const {
    return std::ranges::all_of(std::array{question.column, question.whereColumn, question.groupBy},
                               [&](const auto& each) { return !each || each->isEmpty() || column(each); });
}

// The first text that shows its mark decides for the whole column, and totals are looked at only
// after all rows. A null `QChar` means that no text settled it.
QChar Table::decimalMark(size_t column) const {
    for (const auto* all : {&rows, &totals}) {
        for (const auto& row : *all) {
            if (column >= row.size() || row[column].kind != Cell::Kind::text) continue;
            auto number = WrittenNumber::read(row[column].text);
            if (number && !number->decimalMark().isNull()) return number->decimalMark();
        }
    }
    return {};
}

// Whether a text is a number does not depend on the decimal mark, so none is needed here.
bool Table::isText(const Cell& cell) {
    return cell.isFilled() && cell.kind != Cell::Kind::date && !number(cell);
}

std::optional<double> Table::number(const Cell& cell, QChar decimalMark) {
    if (cell.kind == Cell::Kind::number) return cell.text.toDouble();
    auto written = cell.kind == Cell::Kind::text ? WrittenNumber::read(cell.text) : std::nullopt;
    return written ? std::optional(written->value(decimalMark)) : std::nullopt;
}

std::optional<double> Table::number(const QString& text) { return number(Cell{text}); }

QString Table::format(double number) {
    // Three significant digits.
    auto size = std::abs(number);
    // For 0.0123 the logarithm is rounded down to -2, which gives 4 decimals and keeps all three
    // digits. Zero is kept out, as it has no logarithm. The limit of 300 keeps the tiniest numbers
    // within the buffer.
    int decimals = size > 0 && size < 1 ? std::min(2 - int(std::floor(std::log10(size))), 300) : 2;
    // `to_chars` rounds halves to even and ignores the person's locale.
    std::array<char, 700> digits;
    auto end = std::to_chars(digits.data(), digits.data() + digits.size(), number, std::chars_format::fixed,
                             decimals)
                   .ptr;
    // `to_chars` writes no terminating zero, so the length comes from the returned pointer.
    auto text = QString::fromLatin1(digits.data(), end - digits.data());
    auto whole = text.section('.', 0, 0), fraction = text.section('.', 1);
    while (fraction.endsWith('0')) fraction.chop(1);
    // Works from the right, so earlier insertions do not shift later ones. "1234567" gets commas
    // at 4 and then 1. "-123456" gets one at 4 and stops at 1, or it would become "-,123,456".
    for (auto at = whole.size() - 3; at > (whole.startsWith('-') ? 1 : 0); at -= 3) whole.insert(at, ',');
    return fraction.isEmpty() ? whole : whole + "." + fraction;
}

namespace {

// A row may end before the column; that reads as a blank cell.
QString cellText(const Row& row, size_t column) {
    return column < row.size() ? row[column].text.simplified() : QString();
}

QString counted(size_t count, const QString& what) {
    return QString::number(count) + " " + what + (count == 1 ? "" : "s");
}

using Rows = std::vector<const Row*>;

// Rows with exactly this text; else rows that differ only in accents; else rows with the same number.
Rows withValue(const std::vector<Row>& rows, size_t column, const QString& value) {
    auto asked = value.simplified();
    auto number = Table::number(asked);
    auto isWritten = [lower = Text::lower(asked)](const Cell& cell) {
        return Text::lower(cell.text.simplified()) == lower;
    };
    auto isSpoken = [folded = Text::fold(asked)](const Cell& cell) {
        return Text::fold(cell.text.simplified()) == folded;
    };
    // Without the check of `number`, a value that is no number would match every cell that is
    // none, as two empty optionals are equal.
    auto isNumber = [&](const Cell& cell) { return number && Table::number(cell) == number; };
    // The order matters: the first way that finds a row ends the search, so loose matches are
    // never mixed with exact ones.
    const std::function<bool(const Cell&)> ways[] = {isWritten, isSpoken, isNumber};
    Rows found;
    for (const auto& isSame : ways) {
        for (const auto& row : rows) {
            if (column < row.size() && isSame(row[column])) found.push_back(&row);
        }
        if (!found.empty()) break;
    }
    return found;
}

// Some values of the column, for a question that named none of them.
QString valuesOf(const std::vector<Row>& rows, size_t column) {
    constexpr size_t most = 6;
    std::vector<QString> values;
    // Starts with the empty text, so that blank cells are not listed as a value.
    std::set<QString> known{""};
    for (const auto& row : rows) {
        auto value = cellText(row, column);
        // The set only detects repetitions; the vector keeps the order of the sheet.
        if (known.insert(value).second) values.push_back(value);
    }
    // With 9 different values, 6 are listed and "and 3 more" follows.
    auto more = values.size() > most ? values.size() - most : 0;
    values.resize(values.size() - more);
    auto text = "\"" + Text::joined(values, "\", \"") + "\"";
    return more > 0 ? text + " and " + QString::number(more) + " more" : text;
}

QString named(Table::Operation operation) {
    switch (operation) {
    case Table::Operation::sum:
        return "Sum";
    case Table::Operation::average:
        return "Average";
    case Table::Operation::count:
        return "Count";
    case Table::Operation::min:
        return "Min";
    case Table::Operation::max:
        return "Max";
    }
    return {};
}

// `numbers` holds only the cells that could be read as numbers, so a count here is of those and
// not of rows.
QString result(Table::Operation operation, const std::vector<double>& numbers) {
    // A `long double`, so that sums of many rows do not lose cents.
    auto sum = std::accumulate(numbers.begin(), numbers.end(), 0.0L);
    switch (operation) {
    case Table::Operation::sum:
        return Table::format(double(sum));
    case Table::Operation::count:
        return Table::format(double(numbers.size()));
    default:
        break;
    }
    // Has to come before the rest: an average would divide by zero, and the smallest or largest of
    // an empty range is undefined. Sum and count have already returned 0 by then.
    if (numbers.empty()) return "no numbers";
    if (operation == Table::Operation::average) return Table::format(double(sum / numbers.size()));
    return Table::format(operation == Table::Operation::min ? std::ranges::min(numbers)
                                                            : std::ranges::max(numbers));
}

struct Group {
    QString key;
    Rows rows;
};

// "1,250.5 (3 rows, 1 cell not a number left out)"
QString figure(Table::Operation operation, const Rows& rows, std::optional<size_t> column,
               QChar decimalMark) {
    std::vector<double> numbers;
    // Compared with `numbers` at the end to tell how many cells were skipped. The cells 5, "n/a"
    // and a blank give 2 filled and 1 number, so one cell is reported.
    size_t filled = 0;
    for (auto* row : rows) {
        if (!column || *column >= row->size()) continue;
        const auto& cell = (*row)[*column];
        // A merged cell counts once.
        if (!cell.isFilled()) continue;
        ++filled;
        if (auto number = Table::number(cell, decimalMark)) numbers.push_back(*number);
    }
    // Without a column, the figure is the number of rows, whatever is in them.
    auto figure = column ? result(operation, numbers) : Table::format(double(rows.size()));
    figure += " (" + counted(rows.size(), "row");
    if (filled > numbers.size())
        figure += ", " + counted(filled - numbers.size(), "cell") + " not a number left out";
    return figure + ")";
}

// Rows of totals. A few are listed with their figures, as the person may have meant the amount with tax.
QString leftOut(const Rows& totals, std::optional<size_t> column, QChar decimalMark) {
    std::vector<QString> figures;
    for (auto* row : totals) {
        // The first text in the row serves as its name. Totals without a name or a number in the
        // column are still counted below, but not listed.
        auto name = std::ranges::find_if(*row, &Table::isText);
        if (!column || *column >= row->size() || name == row->end()) continue;
        if (auto number = Table::number((*row)[*column], decimalMark))
            figures.push_back("\"" + name->text.simplified() + "\" " + Table::format(*number));
    }
    auto text = "\n(" + counted(totals.size(), "row") + " of totals left out";
    // More than five figures are not shortened but dropped, leaving just the number of rows.
    if (!figures.empty() && figures.size() <= 5) text += ": " + Text::joined(figures, ", ");
    return text + ")";
}

// One of the numbers like "1.234", if the column has only such numbers and they do not look like thousands, which
// mostly end in zeros.
QString doubtful(const Rows& rows, size_t column) {
    QString found;
    int round = 0, all = 0;
    for (auto* row : rows) {
        if (column >= row->size() || (*row)[column].kind != Cell::Kind::text) continue;
        const auto& text = (*row)[column].text;
        auto number = WrittenNumber::read(text);
        if (!number || !number->isAmbiguous()) continue;
        ++all;
        if (std::fmod(number->value(), 10) == 0) ++round;
        if (found.isEmpty()) found = text.simplified();
    }
    // Half of the numbers being round is enough to dispel the doubt: 2 of 4 gives 4 < 4, so
    // nothing is returned. The same holds when no number was ambiguous.
    return 2 * round < all ? found : "";
}

} // namespace

ToolResult Table::answer(const Question& question) const {
    auto noColumn = [&](const std::optional<QString>& asked) {
        std::vector<QString> known;
        for (const auto& heading : headings) {
            if (!heading.isEmpty()) known.push_back("\"" + heading + "\"");
        }
        return ToolResult::failed("No column \"" + asked.value_or("") + "\" in " + name
                                  + ". Its columns: " + Text::joined(known, ", ") + ".");
    };
    auto isGiven = [](const std::optional<QString>& text) { return text && !text->isEmpty(); };
    auto column = this->column(question.column);
    // A count can do without a column. It then counts rows, and the text says "Count of rows".
    if (!column && question.operation != Operation::count) return noColumn(question.column);

    std::optional<size_t> where;
    QString filter;
    if (isGiven(question.whereColumn)) {
        where = this->column(question.whereColumn);
        if (!where) return noColumn(question.whereColumn);
        filter = " where \"" + headings[*where] + "\" is \"" + question.whereValue.value_or("") + "\"";
    }
    auto kept = [&](const std::vector<Row>& all) {
        if (where) return withValue(all, *where, question.whereValue.value_or(""));
        Rows rows;
        for (const auto& row : all) rows.push_back(&row);
        return rows;
    };
    // Both are filtered alike, so a question for the row named "Total" can find it among the
    // totals. Those are then moved to `found`, which leaves `summedUp` empty, or they would be
    // reported as left out as well.
    auto found = kept(rows), summedUp = kept(totals);
    // Totals would count the other rows twice, so they only count if nothing else matches.
    if (found.empty()) found = std::exchange(summedUp, {});
    // Succeeds although nothing matched, and offers values that do exist, so that the question can
    // be asked again.
    if (found.empty() && where) {
        auto heading = "\"" + headings[*where] + "\"";
        return ToolResult::ok("No row of " + name + " has \"" + question.whereValue.value_or("") + "\" in "
                              + heading + ", where it has " + valuesOf(rows, *where) + ". group_by " + heading
                              + " gives a figure for each."
                              + (isWhole ? "" : " Only its first rows could be read; say so."));
    }

    std::vector<Group> groups;
    if (isGiven(question.groupBy)) {
        auto by = this->column(question.groupBy);
        if (!by) return noColumn(question.groupBy);
        // Maps each key to its place in `groups`, which keeps groups in the order of their first
        // rows. For North, South, North, the third row goes to place 0. Places stay valid when the
        // vector grows, unlike pointers.
        std::map<QString, size_t> places;
        for (auto* row : found) {
            auto key = cellText(*row, *by);
            auto [place, isNew] = places.emplace(key, groups.size());
            if (isNew) groups.push_back({key, {}});
            groups[place->second].rows.push_back(row);
        }
    } else {
        // A single group even without rows, so there is always a figure.
        groups.push_back({{}, found});
    }

    auto text = (column ? named(question.operation) + " of \"" + headings[*column] + "\"" : "Count of rows")
                + " in " + name + filter + " — worked out by Orvane, ";
    text += isWhole ? "exact:"
                    : "from its first " + counted(rows.size() + totals.size(), "row")
                          + " only, for it has more than can be read; say so:";
    auto mark = column ? decimalMark(*column) : QChar();
    // Stays empty once the column shows its own mark. Other columns are searched only while there
    // is a doubt, and a mark found there also suppresses the note at the end.
    auto unsure = column && mark.isNull() ? doubtful(found, *column) : "";
    // The other columns probably use the same decimal mark.
    for (size_t i = 0; !unsure.isEmpty() && mark.isNull() && i < headings.size(); ++i) mark = decimalMark(i);
    for (const auto& group : groups) {
        text += "\n- ";
        if (question.groupBy) text += (group.key.isEmpty() ? "(blank)" : group.key) + ": ";
        text += figure(question.operation, group.rows, column, mark);
    }
    if (!summedUp.empty()) text += leftOut(summedUp, column, mark);
    // `number` has a value here, because `doubtful` returns only texts that could be read as
    // numbers.
    if (mark.isNull() && unsure.contains('.'))
        text += "\n(\"" + unsure + "\" was read as " + format(*number(unsure)) + ")";
    return ToolResult::ok(text);
}

} // namespace orvane

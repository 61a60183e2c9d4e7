#include "documents/Table.h"

#include "base/Text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <map>
#include <numeric>
#include <set>

namespace orvane {

namespace {

bool isBlank(const Cell& cell) { return Text::trimmedSpaces(cell.text).isEmpty(); }
bool isBlankRow(const Sheet::Row& row) { return std::ranges::all_of(row, isBlank); }

QString cellText(const Sheet::Row& row, size_t column) {
    return column < row.size() ? Text::trimmedSpaces(row[column].text) : QString();
}

QString counted(size_t count, const QString& what) {
    return QString::number(count) + " " + what + (count == 1 ? "" : "s");
}

// What the letters beside a number multiply it by; nothing when they are no currency and no amount.
std::optional<double> multiplier(const QString& letters) {
    static const std::pair<double, std::set<QString>> words[] = {
        {1e9, {"ty", "tyd", "tyvnd", "tydong"}},
        {1e6, {"trieu", "trieud", "trieuvnd", "trieudong", "tr", "trd", "trvnd"}},
        {1e3, {"nghin", "ngan", "k", "nghind", "ngand", "kd", "kvnd"}},
        {1, {"", "vnd", "d", "dong", "usd", "eur"}}};
    for (const auto& [factor, known] : words) {
        if (known.contains(letters)) return factor;
    }
    return {};
}

// With a point before the decimals and nothing between the thousands, whichever way somebody wrote it.
QString withPlainSeparators(QString digits) {
    auto points = digits.count('.'), commas = digits.count(',');
    if (points > 0 && commas > 0) {
        bool isPoint = digits.lastIndexOf('.') > digits.lastIndexOf(',');
        digits.remove(isPoint ? ',' : '.');
    } else if (points + commas > 1) {
        digits.remove('.').remove(',');
    } else if (points + commas == 1) {
        auto at = std::max(digits.indexOf('.'), digits.indexOf(','));
        bool isThousands = digits.size() - at - 1 == 3 && at > 0 && at <= 3 && digits.front() != u'0';
        if (isThousands) digits.remove(at, 1);
    }
    return digits.replace(',', '.');
}

// A row that sums up others, by its first word.
bool isTotal(const Sheet::Row& row) {
    static const std::set<QString> names{"total",     "totals",   "grand total", "subtotal", "sub total",
                                         "sum",       "tong",     "tong cong",   "cong",     "tong so",
                                         "tong tien", "cong don", "total amount"};
    auto first = std::ranges::find_if_not(row, isBlank);
    if (first == row.end()) return false;
    auto words = Text::words(Text::fold(first->text));
    std::erase_if(words, [](const QString& word) { return word.front().isNumber() || word == "vnd"; });
    return names.contains(Text::joined(words, " "));
}

} // namespace

std::optional<Table> Table::from(std::vector<Sheet::Row> rows, const QString& name) {
    std::erase_if(rows, isBlankRow);
    if (rows.empty()) return {};
    auto filled = [](const Sheet::Row& row) { return std::ranges::count_if(row, std::not_fn(isBlank)); };
    auto heading = rows.begin();
    if (filled(*heading) < 2) {
        auto last = rows.begin() + std::min<qsizetype>(6, qsizetype(rows.size()));
        auto found = std::find_if(rows.begin() + 1, last, [&](const Sheet::Row& row) {
            auto texts =
                std::ranges::count_if(row, [](auto& cell) { return !isBlank(cell) && !number(cell); });
            return filled(row) >= 2 && 2 * texts >= filled(row);
        });
        if (found != last) heading = found;
    }
    Table table{.name = name};
    for (const auto& cell : *heading) table.headings.push_back(Text::trimmedSpaces(cell.text));
    table.rows.assign(std::make_move_iterator(heading + 1), std::make_move_iterator(rows.end()));
    return table;
}

std::optional<Table> Table::from(std::vector<Sheet> sheets, const QString& file,
                                 const std::optional<QString>& sheet) {
    std::erase_if(sheets, [](const Sheet& each) { return each.rows.empty(); });
    if (sheets.empty()) return {};
    auto found = std::ranges::find(sheets, Text::fold(sheet.value_or("")),
                                   [](const Sheet& each) { return Text::fold(each.name); });
    auto& used = sheet && found != sheets.end() ? *found : sheets.front();
    auto table = from(std::move(used.rows), used.name.isEmpty() ? file : file + " — " + used.name);
    if (table) table->isWhole = used.isWhole;
    return table;
}

std::optional<size_t> Table::column(const std::optional<QString>& heading) const {
    if (!heading || heading->isEmpty()) return {};
    auto asked = Text::fold(*heading);
    std::optional<size_t> similar;
    int count = 0;
    for (size_t i = 0; i < headings.size(); ++i) {
        auto own = Text::fold(headings[i]);
        if (own == asked) return i;
        if (own.contains(asked) || (!own.isEmpty() && asked.contains(own))) {
            similar = i;
            ++count;
        }
    }
    return count == 1 ? similar : std::nullopt;
}

std::optional<double> Table::number(const Cell& cell) {
    if (cell.kind == Cell::Kind::text) return number(cell.text);
    if (cell.kind != Cell::Kind::number) return {};
    return cell.text.toDouble();
}

std::optional<double> Table::number(const QString& text) {
    auto trimmed = Text::trimmedSpaces(text);
    bool isNegative = trimmed.startsWith('(') && trimmed.endsWith(')');
    QString letters, digits;
    for (QChar c : trimmed) {
        if (c.isLetter() || c.isMark()) letters += c;
        if (c.isNumber() || c == u'.' || c == u',' || c == u'-') digits += c;
        if (c == u'−') digits += u'-';
    }
    auto factor = multiplier(Text::fold(letters));
    if (!factor) return {};
    if (digits.startsWith('-')) {
        digits.remove(0, 1);
        isNegative = !isNegative;
    }
    bool isNumber = false;
    auto number = withPlainSeparators(digits).toDouble(&isNumber);
    if (!isNumber) return {};
    return (isNegative ? -number : number) * *factor;
}

QString Table::format(double number) {
    // A half goes to the even neighbour, and the person's own decimal comma plays no part.
    std::array<char, 400> digits;
    auto end = std::to_chars(digits.begin(), digits.end(), number, std::chars_format::fixed, 2).ptr;
    auto text = QString::fromLatin1(digits.data(), end - digits.data());
    auto decimals = text.right(3);
    auto whole = text.chopped(3);
    while (decimals.endsWith('0') || decimals.endsWith('.')) decimals.chop(1);
    for (auto at = whole.size() - 3; at > (whole.startsWith('-') ? 1 : 0); at -= 3) whole.insert(at, ',');
    return whole == "-0" && decimals.isEmpty() ? "0" : whole + decimals;
}

namespace {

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

QString result(Table::Operation operation, const std::vector<double>& numbers) {
    // Long ones, so that cents do not get lost in sums of many rows.
    auto sum = std::accumulate(numbers.begin(), numbers.end(), 0.0L);
    switch (operation) {
    case Table::Operation::sum:
        return Table::format(double(sum));
    case Table::Operation::count:
        return Table::format(double(numbers.size()));
    default:
        break;
    }
    if (numbers.empty()) return "no numbers";
    if (operation == Table::Operation::average) return Table::format(double(sum / numbers.size()));
    return Table::format(operation == Table::Operation::min ? std::ranges::min(numbers)
                                                            : std::ranges::max(numbers));
}

struct Group {
    QString key;
    std::vector<const Sheet::Row*> rows;
};

// "1,250.5 (3 rows, 1 cell not a number left out)"
QString figure(Table::Operation operation, std::optional<size_t> column, const Group& group, size_t totals) {
    std::vector<double> numbers;
    size_t filled = 0;
    for (auto* row : group.rows) {
        if (!column || *column >= row->size() || isBlank((*row)[*column])) continue;
        ++filled;
        if (auto number = Table::number((*row)[*column])) numbers.push_back(*number);
    }
    auto figure = column ? result(operation, numbers) : Table::format(double(group.rows.size()));
    figure += " (" + counted(group.rows.size(), "row");
    if (filled > numbers.size())
        figure += ", " + counted(filled - numbers.size(), "cell") + " not a number left out";
    if (totals > 0) figure += ", " + counted(totals, "row") + " of totals left out";
    return figure + ")";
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
    if (!column && question.operation != Operation::count) return noColumn(question.column);

    std::vector<const Sheet::Row*> kept;
    for (const auto& row : rows) kept.push_back(&row);
    QString filter;
    if (isGiven(question.whereColumn)) {
        auto where = this->column(question.whereColumn);
        if (!where) return noColumn(question.whereColumn);
        auto value = question.whereValue.value_or("");
        std::erase_if(kept, [&](const Sheet::Row* row) {
            return *where >= row->size() || Text::fold(cellText(*row, *where)) != Text::fold(value);
        });
        filter = " where \"" + headings[*where] + "\" is \"" + value + "\"";
    }
    // A row that sums up the others would count them twice, unless it is what was asked for.
    auto totals = size_t(std::ranges::count_if(kept, [](auto* row) { return isTotal(*row); }));
    if (totals == kept.size()) totals = 0;
    if (totals > 0) std::erase_if(kept, [](auto* row) { return isTotal(*row); });

    std::vector<Group> groups;
    if (isGiven(question.groupBy)) {
        auto by = this->column(question.groupBy);
        if (!by) return noColumn(question.groupBy);
        std::map<QString, size_t> places;
        for (auto* row : kept) {
            auto key = cellText(*row, *by);
            auto [place, isNew] = places.emplace(key, groups.size());
            if (isNew) groups.push_back({key, {}});
            groups[place->second].rows.push_back(row);
        }
    } else {
        groups.push_back({{}, kept});
    }

    auto text = (column ? named(question.operation) + " of \"" + headings[*column] + "\"" : "Count of rows")
                + " in " + name + filter + " — worked out by Orvane, ";
    text += isWhole ? "exact:"
                    : "from its first " + counted(rows.size(), "row")
                          + " only, for it has more than can be read; say so:";
    for (const auto& group : groups) {
        text += "\n- ";
        if (question.groupBy) text += (group.key.isEmpty() ? "(blank)" : group.key) + ": ";
        text += figure(question.operation, column, group, groups.size() == 1 ? totals : 0);
    }
    if (totals > 0 && groups.size() != 1) text += "\n(" + counted(totals, "row") + " of totals left out)";
    return ToolResult::ok(text);
}

} // namespace orvane

#include "documents/TotalRows.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <span>

namespace orvane {

namespace {

using Row = Sheet::Row;
using Numbers = std::vector<std::optional<double>>;

// The kind of a row, judged by its name. The figures must confirm all kinds but the last two: "Total Energies" may be a
// customer, and the last row often has no name at all.
enum class Kind {
    row,
    // All figures have to be sums.
    nameless,
    period,
    // Most figures have to be sums: "Average price" has none.
    sum,
    average,
    // "Highest": only below another total.
    extreme,
    // "Total": always.
    total,
};

struct Candidate {
    Kind kind = Kind::row;
    // The column of the row's name. The figures come after it.
    size_t column = 0;
};

Candidate candidate(const Row& row) {
    static const auto words = [](const QString& pattern) {
        return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption
                                               | QRegularExpression::UseUnicodePropertiesOption);
    };
    static const auto total =
        words("^\\W*((grand |sub)?-?totals?( amount)?|sum|tổng( cộng| số| tiền| số tiền)?|"
              "cộng( dồn)?|tong cong)(\\W|\\d|vn[dđ]|đồng|usd|eur)*$");
    static const auto extreme =
        words("^\\W*(max(imum)?|min(imum)?|highest|lowest|median|(cao|thấp) nhất)\\W*$");
    static const auto period = words("^\\W*(q[1-4]|h[12]|quarter|half|year|all|quý|(cả )?năm)\\b");
    static const auto similar = words("\\b((sub)?totals?|sum|summe|tổng|cộng|tạm tính|tong|cong|"
                                      "(average|mean|trung bình))\\b");
    bool isFirst = true;
    for (size_t i = 0; i < row.size(); ++i) {
        // Sentences and formulas are no names.
        if (!Table::isText(row[i]) || row[i].text.size() > 80 || row[i].text.startsWith('=')) continue;
        auto name = Text::composed(row[i].text);
        auto is = [&](const QRegularExpression& kind) { return kind.match(name).hasMatch(); };
        if (isFirst && is(total)) return {Kind::total, i};
        if (isFirst && is(extreme)) return {Kind::extreme, i};
        if (isFirst && is(period)) return {Kind::period, i};
        if (auto found = similar.match(name); found.hasMatch())
            return {found.hasCaptured(3) ? Kind::average : Kind::sum, i};
        isFirst = false;
    }
    return {};
}

bool hasText(const Row& row) { return std::ranges::any_of(row, &Table::isText); }
size_t filled(const Row& row) { return size_t(std::ranges::count_if(row, &Cell::isFilled)); }

std::vector<Candidate> candidates(const std::vector<Row>& rows) {
    std::vector<Candidate> all;
    for (const auto& row : rows) all.push_back(candidate(row));
    if (all.size() > 2 && !hasText(rows.back()) && hasText(rows.front())) all.back().kind = Kind::nameless;
    // "Q1" below "January" to "March" sums them up. In a list of quarters it is a row, and "Year" sums up.
    auto initial = [&](size_t i) { return rows[i][all[i].column].text.trimmed().front().toLower(); };
    auto first = !all.empty() && all.front().kind == Kind::period ? initial(0) : QChar();
    for (size_t i = 0; i < all.size(); ++i) {
        if (all[i].kind == Kind::period && initial(i) == first) all[i].kind = Kind::row;
    }
    return all;
}

// "=SUM(B2:B9)" without a stored result. "=SUM(B2:F2)" sums up a row.
bool sumsUpColumn(const Cell& cell) {
    static const QRegularExpression formula("^=(SUM|SUBTOTAL)\\((\\d+,)?\\$?([A-Z]+)\\$?\\d+:\\$?\\3\\$?\\d");
    return cell.text.startsWith('=') && formula.match(cell.text).hasMatch();
}

// The largest rounding error of a number with so many decimals.
double rounding(double number) {
    for (double unit : {1., 0.1}) {
        if (std::abs(std::remainder(number, unit)) < 1e-9) return unit / 2;
    }
    return 0.005;
}

class Finder {
public:
    explicit Finder(Table& table) : m_table(table), m_sums(table.headings.size()), m_starts{m_sums} {
        for (size_t i = 0; i < m_sums.size(); ++i) m_marks.push_back(table.decimalMark(i));
    }

    void add(Row row, Candidate candidate) {
        auto numbers = this->numbers(row);
        if (!isTotal(row, candidate, numbers)) {
            for (size_t i = 0; i < numbers.size(); ++i) {
                if (numbers[i]) m_sums[i] = {m_sums[i].sum + *numbers[i], m_sums[i].count + 1};
            }
            m_rows.push_back(std::move(row));
            return;
        }
        bool hasFigures = std::ranges::any_of(numbers, [](const auto& number) { return number.has_value(); });
        if (hasFigures && !isSum(candidate, numbers, m_starts.back())) setSurchargesApart();
        m_latest = m_rows.size();
        m_starts.push_back(m_sums);
        // Keep the first start. Of the others, the latest are enough.
        if (m_starts.size() > 50) m_starts.erase(m_starts.begin() + 1);
        m_table.totals.push_back(std::move(row));
    }

    void finish() {
        // Drop notes such as "In words: three hundred".
        while (m_latest > 0 && m_rows.size() > m_latest && m_sums.size() > 2 && filled(m_rows.back()) == 1)
            m_rows.pop_back();
        m_table.rows = std::move(m_rows);
    }

private:
    struct Sum {
        double sum = 0;
        double count = 0;
    };
    using Sums = std::vector<Sum>;

    Numbers numbers(const Row& row) const {
        Numbers numbers(m_sums.size());
        for (size_t i = 0; i < std::min(row.size(), numbers.size()); ++i)
            numbers[i] = Table::number(row[i], m_marks[i]);
        return numbers;
    }

    bool isTotal(const Row& row, Candidate candidate, const Numbers& numbers) const {
        if (candidate.kind == Kind::row) return false;
        if (candidate.kind == Kind::extreme) return m_latest > 0 && m_latest == m_rows.size();
        // All rows above, or those since some earlier total.
        auto isSumSince = [&](const Sums& start) { return isSum(candidate, numbers, start); };
        return candidate.kind == Kind::total || (candidate.kind == Kind::sum && filled(row) == 1)
               || std::ranges::any_of(row, sumsUpColumn) || std::ranges::any_of(m_starts, isSumSince);
    }

    bool isSum(Candidate candidate, const Numbers& numbers, const Sums& start) const {
        bool isAverage = candidate.kind == Kind::average;
        int same = 0, all = 0;
        bool hasZeros = false;
        for (size_t i = candidate.column; i < numbers.size(); ++i) {
            if (!numbers[i]) continue;
            auto expected = m_sums[i].sum - start[i].sum, count = m_sums[i].count - start[i].count;
            // Zeros prove nothing beside other numbers.
            if (*numbers[i] == 0) {
                hasZeros = hasZeros || (count > 0 && expected == 0);
                continue;
            }
            ++all;
            if (isAverage) expected /= count;
            auto tolerance = std::min(rounding(*numbers[i]), std::abs(expected) / (isAverage ? 20 : 100));
            if (count > 0 && std::abs(expected - *numbers[i]) <= tolerance + std::abs(expected) * 1e-9)
                ++same;
        }
        bool isStrict = candidate.kind == Kind::nameless || candidate.kind == Kind::period;
        return all == 0 ? hasZeros : isStrict ? same == all : 2 * same >= all;
    }

    // "VAT 20%" between a subtotal and the total: rows with a rate, or without the quantity and price of others.
    void setSurchargesApart() {
        auto isSurcharge = [&](const Row& row) {
            return filled(row) < filled(m_rows.front()) || std::ranges::any_of(row, [](const Cell& cell) {
                       return Table::isText(cell) && cell.text.contains('%');
                   });
        };
        auto latest = std::span(m_rows).subspan(m_latest);
        if (m_latest == 0 || !std::ranges::all_of(latest, isSurcharge)) return;
        std::ranges::move(latest, std::back_inserter(m_table.totals));
        m_rows.resize(m_latest);
    }

    Table& m_table;
    std::vector<Row> m_rows;
    // The number of rows above the last total.
    size_t m_latest = 0;
    Sums m_sums;
    // The sums at the beginning and at each total.
    std::vector<Sums> m_starts;
    std::vector<QChar> m_marks;
};

} // namespace

void TotalRows::setApart(Table& table) {
    auto candidates = orvane::candidates(table.rows);
    if (std::ranges::all_of(candidates, [](Candidate each) { return each.kind == Kind::row; })) return;
    Finder finder(table);
    for (size_t i = 0; i < candidates.size(); ++i) finder.add(std::move(table.rows[i]), candidates[i]);
    finder.finish();
}

} // namespace orvane

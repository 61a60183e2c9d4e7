/*
 * Builds sheets from the elements of an OpenDocument spreadsheet as they go by. started() opens a
 * cell and takes its stored value, said() adds shown text where there is no such value, and
 * ended() closes cells into rows and rows into sheets. Text of comments and drawings is no part of
 * the grid: it gathers in m_asides and follows its sheet in text(). All sheets draw on one budget,
 * m_left, which ends the reading when it is used up.
 */
#include "formats/OpenSheets.h"

#include <QByteArrayView>

#include <algorithm>

namespace orvane {

namespace {

bool isAside(std::string_view name) { return name == "annotation" || name.starts_with("draw:"); }

// Covered cells lie under a merged one. They must count, or the cells after them would move to the
// left.
bool isCell(std::string_view name) {
    return name == "table:table-cell" || name == "table:covered-table-cell";
}

// A missing or unreadable number reads as 0 and so becomes 1. The upper bound tames files that
// claim enormous repeats.
qsizetype repeats(std::string_view number) {
    auto count = QByteArrayView(number.data(), qsizetype(number.size())).toLongLong();
    return std::clamp<qsizetype>(count, 1, Sheet::mostCells);
}

// Spreadsheets show fifteen digits at most.
std::string shownNumber(std::string_view stored) {
    // Short numbers stay as stored. "0.30000000000000004" has 19 characters and becomes "0.3".
    if (stored.size() <= 15) return std::string(stored);
    auto number = QByteArrayView(stored.data(), qsizetype(stored.size())).toDouble();
    return QByteArray::number(number, 'g', 15).toStdString();
}

// "2026-03-02T09:05:00" is "2026-03-02 09:05".
std::string shownDate(std::string_view stored) {
    auto clock = stored.find('T');
    std::string date(stored.substr(0, clock));
    if (clock == std::string_view::npos) return date;
    // Eight characters hold "09:05:00" and cut off fractions of a second. Midnight is dropped
    // below, as a plain date can be stored with that time.
    std::string time(stored.substr(clock + 1, 8));
    if (time.ends_with(":00")) time.resize(time.size() - 3);
    return time == "00:00" ? date : date + " " + time;
}

// "PT14H30M00S" is "14:30".
std::string shownTime(std::string_view stored) {
    std::string time;
    // Stops before fractions: "PT01H02M03.5S" gives "01:02:03".
    for (char c : stored.substr(0, stored.find_first_of(".,"))) {
        if (c == 'H' || c == 'M') time += ':';
        if (c >= '0' && c <= '9') time += c;
    }
    if (time.ends_with(":00")) time.resize(time.size() - 3);
    return time;
}

} // namespace

// Moves the sheets out, so call it once, after reading. A row that was still open is not kept.
std::vector<Sheet> OpenSheets::sheets() {
    // A damaged file can end within a sheet.
    if (!m_sheet.rows.empty() || !m_asides.empty()) endSheet();
    return std::move(m_sheets);
}

QString OpenSheets::text() {
    QString text;
    // Must come before m_below is used, since it may close a last sheet and add to both lists.
    // endSheet keeps their indexes in step.
    auto sheets = this->sheets();
    for (size_t i = 0; i < sheets.size(); ++i)
        text += sheets[i].text() + "\n\n" + QString::fromStdString(m_below[i]) + "\n";
    return text.trimmed();
}

void OpenSheets::started(std::string_view name, const Attributes& attributes) {
    if (name == "text:p") {
        // Paragraphs share the line of their cell.
        ++m_openParagraphs;
        // Puts a blank between paragraphs but none before the first. In a cell with a stored
        // value, said() ignores it.
        if (m_openAsides == 0 && !m_cell.empty()) said(" ");
    } else if (name == "text:s" || name == "text:tab" || name == "text:line-break") {
        said(" ");
    } else if (isAside(name)) {
        ++m_openAsides;
        auto part = attributes["xlink:href"];
        if (name == "draw:object" && part.data() && m_drawing)
            m_asides +=
                m_drawing(QString::fromUtf8(part.data(), qsizetype(part.size()))).toStdString() + "\n";
    } else if (m_openAsides > 0) {
        // A table inside a drawing, such as the data of a chart, must not disturb the sheet around
        // it.
        return;
    } else if (name == "table:table") {
        auto title = attributes["table:name"];
        m_sheet.name = QString::fromUtf8(title.data(), qsizetype(title.size()));
    } else if (name == "table:table-row") {
        m_rowRepeats = repeats(attributes["table:number-rows-repeated"]);
    } else if (isCell(name)) {
        startCell(attributes);
    }
}

void OpenSheets::ended(std::string_view name) {
    if (name == "text:p") {
        --m_openParagraphs;
        if (m_openAsides > 0) m_asides += '\n';
    } else if (isAside(name)) {
        --m_openAsides;
    } else if (m_openAsides > 0) {
        return;
    } else if (isCell(name)) {
        endCell(name == "table:covered-table-cell");
    } else if (name == "table:table-row") {
        endRow();
    } else if (name == "table:table") {
        endSheet();
    }
}

void OpenSheets::said(std::string_view text) {
    // Drops the white space between elements.
    if (m_openParagraphs == 0) return;
    if (m_openAsides > 0) {
        m_asides += text;
    } else if (m_kind == Cell::Kind::text) {
        m_cell += text;
    } else if (text == "TRUE" || text == "FALSE") {
        // Truth values are stored as numbers, so take the word that is shown.
        m_cell = text;
        m_kind = Cell::Kind::truth;
    }
}

void OpenSheets::startCell(const Attributes& attributes) {
    using Kind = Cell::Kind;
    m_cellRepeats = repeats(attributes["table:number-columns-repeated"]);
    m_cellRows = repeats(attributes["table:number-rows-spanned"]);
    m_cell.clear();
    // A cell is text until an attribute gives a value. An empty value changes nothing, so the
    // shown text still counts.
    m_kind = Kind::text;
    auto store = [&](Kind kind, const std::string& text) {
        if (text.empty()) return;
        m_kind = kind;
        m_cell = text;
    };
    if (auto number = attributes["value"]; number.data()) store(Kind::number, shownNumber(number));
    if (auto date = attributes["date-value"]; date.data()) store(Kind::date, shownDate(date));
    if (auto time = attributes["time-value"]; time.data()) store(Kind::date, shownTime(time));
    if (auto truth = attributes["boolean-value"]; truth.data())
        store(Kind::truth, truth == "true" ? "TRUE" : "FALSE");
}

void OpenSheets::endCell(bool isCovered) {
    // `column` is the first place of this cell, and m_column moves on past its repeats.
    auto column = std::exchange(m_column, m_column + m_cellRepeats);
    std::ranges::replace(m_cell, '\n', ' ');
    Cell cell{QString::fromStdString(m_cell), m_kind};
    if (!cell.isBlank()) {
        keep(cell, column, m_cellRepeats);
        // Notes the first row that is free again: a cell in row 3 that spans 2 rows gives 5, so
        // row 4 repeats its text and row 5 does not. Old entries may stay, as the row is compared
        // on use.
        if (m_cellRows > 1) m_merged[column] = {cell.text, m_rowNumber + m_cellRows};
    } else if (isCovered) {
        // One covered element can stand for several columns, so look for every merged cell that
        // begins within them.
        for (auto above = m_merged.lower_bound(column); above != m_merged.end() && above->first < m_column;
             ++above) {
            const auto& [text, end] = above->second;
            if (m_rowNumber < end) keep({text, Cell::Kind::merged}, above->first, 1);
        }
    }
}

void OpenSheets::keep(const Cell& cell, qsizetype column, qsizetype count) {
    // Counts the gap as well: with 2 cells in the row, one cell for column 5 adds 4. Blank cells
    // at the end of a row never get here and cost nothing.
    auto added = column - qsizetype(m_row.size()) + count;
    if (!isRoomFor(added, count * cell.text.size())) return;
    // Cells without a value only fill their place.
    m_row.resize(size_t(column));
    m_row.insert(m_row.end(), size_t(count), cell);
}

void OpenSheets::endRow() {
    m_column = 0;
    m_rowNumber += m_rowRepeats;
    auto row = std::exchange(m_row, {});
    if (std::ranges::none_of(row, &Cell::isFilled)) {
        // A run of blank rows becomes one empty row, added when a filled row follows, so none
        // stands at the top or the end.
        m_isAfterBlank = true;
        return;
    }
    // With a limit of 10 and 8 rows kept, a row repeated 5 times is added twice, and the sheet is
    // marked as cut.
    auto count = std::min(m_rowRepeats, m_rowLimit - m_rowCount);
    if (count < m_rowRepeats) m_sheet.isWhole = false;
    qsizetype bytes = 0;
    for (const auto& cell : row) bytes += cell.text.size();
    // keep() has already charged a single row, so only repeated ones are charged here.
    if (count == 0 || (count > 1 && !isRoomFor(count * qsizetype(row.size()), count * bytes))) return;
    if (std::exchange(m_isAfterBlank, false) && !m_sheet.rows.empty()) m_sheet.rows.emplace_back();
    m_sheet.rows.insert(m_sheet.rows.end(), size_t(count), row);
    m_rowCount += count;
}

void OpenSheets::endSheet() {
    m_sheets.push_back(std::exchange(m_sheet, {}));
    m_below.push_back(std::exchange(m_asides, {}));
    m_merged.clear();
    m_rowNumber = 0;
    m_rowCount = 0;
    m_isAfterBlank = false;
}

bool OpenSheets::isRoomFor(qsizetype cells, qsizetype bytes) {
    // Nothing is given back after a refusal, so once the budget is below 0 later requests fail
    // too.
    m_left -= cells * bytesOfCell + bytes;
    if (m_left >= 0) return true;
    m_sheet.isWhole = false;
    stop();
    return false;
}

} // namespace orvane

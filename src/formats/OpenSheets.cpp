#include "formats/OpenSheets.h"

#include <QByteArrayView>

#include <algorithm>

namespace orvane {

namespace {

bool isAside(std::string_view name) { return name == "annotation" || name.starts_with("draw:"); }

bool isCell(std::string_view name) {
    return name == "table:table-cell" || name == "table:covered-table-cell";
}

qsizetype repeats(std::string_view number) {
    return std::max<qsizetype>(1, QByteArrayView(number.data(), qsizetype(number.size())).toLongLong());
}

// Spreadsheets show fifteen digits at most.
std::string shownNumber(std::string_view stored) {
    if (stored.size() <= 15) return std::string(stored);
    auto number = QByteArrayView(stored.data(), qsizetype(stored.size())).toDouble();
    return QByteArray::number(number, 'g', 15).toStdString();
}

// "2026-03-02T09:05:00" is "2026-03-02 09:05".
std::string shownDate(std::string_view stored) {
    auto clock = stored.find('T');
    std::string date(stored.substr(0, clock));
    if (clock == std::string_view::npos) return date;
    std::string time(stored.substr(clock + 1, 8));
    if (time.ends_with(":00")) time.resize(time.size() - 3);
    return time == "00:00" ? date : date + " " + time;
}

// "PT14H30M00S" is "14:30".
std::string shownTime(std::string_view stored) {
    std::string time;
    for (char c : stored.substr(0, stored.find_first_of(".,"))) {
        if (c == 'H' || c == 'M') time += ':';
        if (c >= '0' && c <= '9') time += c;
    }
    if (time.ends_with(":00")) time.resize(time.size() - 3);
    return time;
}

} // namespace

QString OpenSheets::text() {
    // A damaged file can end within a sheet.
    if (!m_rows.empty() || !m_asides.empty()) endSheet();
    return QString::fromStdString(m_text).trimmed();
}

void OpenSheets::started(std::string_view name, const Attributes& attributes) {
    if (name == "text:p") {
        // Paragraphs share the line of their cell.
        ++m_openParagraphs;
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
        return;
    } else if (name == "table:table") {
        m_sheet = attributes["table:name"];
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
        endCell();
    } else if (name == "table:table-row") {
        endRow();
    } else if (name == "table:table") {
        endSheet();
    }
}

void OpenSheets::said(std::string_view text) {
    if (m_openParagraphs == 0) return;
    if (m_openAsides > 0) {
        m_asides += text;
    } else if (!m_isStored) {
        m_cell += text;
    } else if (text == "TRUE" || text == "FALSE") {
        // Truth values are stored as numbers, so take the word that is shown.
        m_cell = text;
    }
}

void OpenSheets::startCell(const Attributes& attributes) {
    m_cellRepeats = repeats(attributes["table:number-columns-repeated"]);
    m_cell.clear();
    if (auto number = attributes["value"]; number.data()) m_cell = shownNumber(number);
    if (auto date = attributes["date-value"]; date.data()) m_cell = shownDate(date);
    if (auto time = attributes["time-value"]; time.data()) m_cell = shownTime(time);
    if (auto truth = attributes["boolean-value"]; truth.data()) m_cell = truth == "true" ? "TRUE" : "FALSE";
    m_isStored = !m_cell.empty();
}

void OpenSheets::endCell() {
    std::ranges::replace(m_cell, '\n', ' ');
    if (m_cell.find_first_not_of(' ') == std::string::npos) {
        m_emptyCells += m_cellRepeats;
        return;
    }
    constexpr std::string_view between = " | ";
    add(m_row, between, m_emptyCells) && add(m_row, m_cell + std::string(between), m_cellRepeats);
    m_emptyCells = 0;
}

void OpenSheets::endRow() {
    m_emptyCells = 0;
    if (m_row.empty()) return;
    m_row.replace(m_row.size() - 3, 3, "\n");
    if (add(m_rows, m_row, m_rowRepeats)) m_rowCount += m_rowRepeats;
    m_row.clear();
}

void OpenSheets::endSheet() {
    auto count = std::to_string(m_rowCount) + (m_rowCount == 1 ? " row" : " rows");
    m_text += "— Sheet \"" + m_sheet + "\": " + count + " —\n" + m_rows + "\n";
    if (!m_asides.empty()) m_text += m_asides + "\n";
    m_asides.clear();
    m_rows.clear();
    m_rowCount = 0;
}

bool OpenSheets::add(std::string& text, std::string_view piece, qsizetype times) {
    if (times > m_left / qsizetype(piece.size())) {
        stop();
        return false;
    }
    m_left -= times * qsizetype(piece.size());
    for (; times > 0; --times) text += piece;
    return true;
}

} // namespace orvane

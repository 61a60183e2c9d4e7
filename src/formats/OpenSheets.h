// Reads the tables of an OpenDocument spreadsheet. Numbers and dates are as stored, in their columns, as Office::sheets gives
// those of Excel. As text, comments, text boxes and charts follow below their table.
#pragma once

#include "formats/Sheet.h"
#include "formats/XMLText.h"

#include <map>

namespace orvane {

class OpenSheets : public XMLReader {
public:
    // `drawing` gives the text of a chart by its name. `rowLimit`: for each table.
    explicit OpenSheets(XMLText::Elsewhere drawing = {}, qsizetype rowLimit = Sheet::mostCells)
        : m_drawing(std::move(drawing)), m_rowLimit(rowLimit) {}

    // Call one of these once everything was read.
    QString text();
    std::vector<Sheet> sheets();

private:
    void started(std::string_view name, const Attributes& attributes) override;
    void ended(std::string_view name) override;
    void said(std::string_view text) override;
    void startCell(const Attributes& attributes);
    void endCell(bool isCovered);
    void keep(const Cell& cell, qsizetype column, qsizetype count);
    void endRow();
    void endSheet();
    // False when the tables get too large: repeated cells let a small file stand for a huge one.
    bool isRoomFor(qsizetype cells, qsizetype bytes);

    const XMLText::Elsewhere m_drawing;
    const qsizetype m_rowLimit;
    std::vector<Sheet> m_sheets;
    // What follows below each of them.
    std::vector<std::string> m_below;
    static constexpr qsizetype bytesOfCell = 16;
    qsizetype m_left = Sheet::mostCells * bytesOfCell;

    Sheet m_sheet;
    // Without blank rows.
    qsizetype m_rowCount = 0;
    bool m_isAfterBlank = false;
    Sheet::Row m_row;
    qsizetype m_rowRepeats = 1;
    qsizetype m_column = 0;
    qsizetype m_rowNumber = 0;
    // The texts of cells that reach down into other rows, by column, and the first row below them.
    std::map<qsizetype, std::pair<QString, qsizetype>> m_merged;

    std::string m_cell;
    Cell::Kind m_kind = Cell::Kind::text;
    qsizetype m_cellRepeats = 1;
    qsizetype m_cellRows = 1;
    int m_openParagraphs = 0;
    // Drawings and comments lie in cells and are no part of their text.
    int m_openAsides = 0;
    std::string m_asides;
};

} // namespace orvane

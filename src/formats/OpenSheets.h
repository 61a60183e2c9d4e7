// Reads the cells of an OpenDocument spreadsheet, with a line for each row. Numbers and dates are as stored, in their
// columns, as Office::workbook gives those of Excel. Comments, text boxes and charts follow below.
#pragma once

#include "formats/XMLText.h"

namespace orvane {

class OpenSheets : public XMLReader {
public:
    // `drawing` gives the text of a chart by its name.
    explicit OpenSheets(XMLText::Elsewhere drawing = {}) : m_drawing(std::move(drawing)) {}

    // Call this once everything was read.
    QString text();

private:
    void started(std::string_view name, const Attributes& attributes) override;
    void ended(std::string_view name) override;
    void said(std::string_view text) override;
    void startCell(const Attributes& attributes);
    void endCell();
    void endRow();
    void endSheet();
    // False when the text gets too long: repeated cells let a small file stand for a huge text.
    bool add(std::string& text, std::string_view piece, qsizetype times = 1);

    const XMLText::Elsewhere m_drawing;
    std::string m_text;
    qsizetype m_left = 32 << 20;

    std::string m_sheet;
    std::string m_rows;
    qsizetype m_rowCount = 0;
    std::string m_row;
    qsizetype m_rowRepeats = 1;
    // Empty cells since the last one that holds something.
    qsizetype m_emptyCells = 0;

    std::string m_cell;
    qsizetype m_cellRepeats = 1;
    bool m_isStored = false;
    int m_openParagraphs = 0;
    // Drawings and comments lie in cells and are no part of their text.
    int m_openAsides = 0;
    std::string m_asides;
};

} // namespace orvane

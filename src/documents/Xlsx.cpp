/*
 * Turns a table in text form into the bytes of a workbook. parseRows() splits the text into rows
 * of cells, sheet() writes these as the XML of the one worksheet, and make() packs it with five
 * fixed parts into a ZIP archive. The fixed parts refer to each other by path and id, so a part
 * can only be renamed in all of them and in make() at once. Rows may differ in length; the widths
 * cover the longest one.
 */
#include "documents/Xlsx.h"

#include "base/Text.h"
#include "documents/Docx.h"
#include "documents/Zip.h"
#include "formats/CSV.h"

#include <QRegularExpression>

#include <algorithm>
#include <numeric>

namespace orvane {

namespace {

// The paths here must equal the names of the entries in make(), apart from the leading slash.
const QString contentTypes =
    R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/><Override PartName="/xl/styles.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/></Types>)";
const QString relations =
    R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="xl/workbook.xml"/></Relationships>)";
// "rId1" is looked up in workbookRelations, which leads to the worksheet.
const QString workbook =
    R"(<workbook xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>)";
const QString workbookRelations =
    R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet" Target="worksheets/sheet1.xml"/><Relationship Id="rId2" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles" Target="styles.xml"/></Relationships>)";
// Cells choose a style by its position in cellXfs, counted from 0. The second one wraps text and
// aligns it to the top, and sheet() refers to it as "1", so new styles belong at the end.
const QString styles =
    R"(<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts><fills count="1"><fill><patternFill patternType="none"/></fill></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs><cellXfs count="2"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0" applyAlignment="1"><alignment vertical="top" wrapText="1"/></xf></cellXfs></styleSheet>)";

// Numbers as programs write them, but no phone, postcode or long card numbers: these would lose digits.
bool isNumber(const QString& text) {
    // A zero at the start must stand alone, so "0912" stays text, as do "+84" and "1,200".
    static const QRegularExpression decimal(
        "^-?(?:(?:0|[1-9][0-9]*)(?:\\.[0-9]*)?|\\.[0-9]+)(?:[eE][+-]?[0-9]{1,2})?$");
    // A double keeps 15 decimal digits. The digits of the exponent count as well.
    auto digits = std::ranges::count_if(text, [](QChar c) { return c.isDigit(); });
    return digits <= 15 && decimal.match(text).hasMatch();
}

// A table of Markdown: cells between "|", and a line of dashes below the headings. "\|" is a "|" in a cell.
std::vector<std::vector<QString>> pipeRows(const QString& table) {
    // Takes the place of "\|" while the line is split, and becomes "|" again in the finished cell.
    constexpr QChar inCell(0x1F);
    std::vector<std::vector<QString>> rows;
    for (const auto& each : QString(table).replace("\\|", inCell).split('\n')) {
        auto line = Text::trimmedSpaces(each);
        // True for an empty line too, so blank lines make no rows.
        bool isRule = std::ranges::all_of(line, [](QChar c) { return QStringView(u"|-: ").contains(c); });
        if (isRule) continue;
        // One "|" at each end belongs to the frame; more enclose empty cells.
        if (line.startsWith('|')) line.remove(0, 1);
        // "|a||" becomes "a|" and so gives two cells, "a" and an empty one.
        if (line.endsWith('|')) line.chop(1);
        auto& row = rows.emplace_back();
        for (const auto& cell : line.split('|'))
            row.push_back(Text::trimmedSpaces(cell).replace(inCell, '|'));
    }
    return rows;
}

// Whether there is a "|" outside quotation marks, where it separates cells.
bool hasPipes(const QString& table) {
    // Starts anew on each line, so a single mark, as for inches, hides the "|" only to the end of
    // its line. A doubled mark switches twice and changes nothing.
    bool isQuoted = false;
    return std::ranges::any_of(table, [&](QChar c) {
        if (c == u'"') isQuoted = !isQuoted;
        if (c == u'\n') isQuoted = false;
        return c == u'|' && !isQuoted;
    });
}

// In characters, the unit of column widths in a workbook.
constexpr qsizetype widestColumn = 60;

// How many lines the text takes in its column. In a lower row, neighbours would cover it.
qsizetype lineCount(const QString& cell) {
    // Words do not fill a line to its end.
    constexpr qsizetype ofLine = widestColumn - 8;
    // With 52 characters to a line, 52 take one line and 53 take two; an empty line still counts
    // as one. The actual width of the column is not needed, since columnWidths() makes it wider
    // than its longest text until the limit is reached.
    qsizetype count = 0;
    for (const auto& line : cell.split('\n')) count += 1 + std::max<qsizetype>(line.size() - 1, 0) / ofLine;
    return count;
}

std::vector<qsizetype> columnWidths(const std::vector<std::vector<QString>>& rows) {
    std::vector<qsizetype> widths;
    for (const auto& row : rows) {
        // Only grows, so a short row does not drop the columns of a longer one. New columns begin
        // with a width of 8. The clamp then keeps the width found so far as its lower bound: texts
        // of 3 and 20 characters give 8, then 22.
        widths.resize(std::max(widths.size(), row.size()), 8);
        for (size_t i = 0; i < row.size(); ++i)
            widths[i] = std::clamp<qsizetype>(row[i].size() + 2, widths[i], widestColumn);
    }
    return widths;
}

QString columns(const std::vector<qsizetype>& widths) {
    QString xml;
    for (size_t i = 0; i < widths.size(); ++i) {
        // Each element describes a range of columns counted from 1, here a range of one.
        auto number = QString::number(i + 1);
        xml += "<col min=\"" + number + "\" max=\"" + number + "\" width=\"" + QString::number(widths[i])
               + "\" customWidth=\"1\"/>";
    }
    // The format does not allow "cols" without a "col" in it, so an empty table leaves it out.
    return xml.isEmpty() ? xml : "<cols>" + xml + "</cols>";
}

QString sheet(const std::vector<std::vector<QString>>& rows) {
    // Computed before any row is written, since the format wants "cols" ahead of "sheetData". The
    // page setup has to follow the rows.
    auto widths = columnWidths(rows);
    // When printed, all columns fit on one page.
    auto xml = R"(<worksheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main">)"
               R"(<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>)"
               + columns(widths) + "<sheetData>";
    for (size_t row = 0; row < rows.size(); ++row) {
        auto number = QString::number(row + 1);
        qsizetype lines = 1;
        // The tallest cell decides for its row. At 15 points a line, 3 lines make 45 points, while
        // 30 lines would make 450 and are cut to 409.
        for (const auto& cell : rows[row]) lines = std::max(lines, lineCount(cell));
        xml += "<row r=\"" + number + "\"";
        // Some programs do not compute the height themselves. A row can have at most 409 points.
        if (lines > 1) xml += " ht=\"" + QString::number(std::min<qsizetype>(15 * lines, 409)) + "\"";
        xml += ">";
        for (size_t column = 0; column < rows[row].size(); ++column) {
            const auto& cell = rows[row][column];
            xml += "<c r=\"" + Xlsx::columnName(column) + number + "\"";
            // The second style, which begins at the top and has several lines.
            if (lines > 1) xml += " s=\"1\"";
            // A number needs no escaping, as isNumber() lets only digits, a point, signs and "e"
            // through. It is tested and written without the blanks around it, while other text
            // keeps them.
            if (auto trimmed = cell.trimmed(); isNumber(trimmed)) {
                xml += "><v>" + trimmed + "</v></c>";
            } else {
                // The text is stored in the cell itself, so the workbook needs no part for shared
                // strings. Without "preserve", programs may drop blanks at its ends.
                xml +=
                    " t=\"inlineStr\"><is><t xml:space=\"preserve\">" + Docx::escape(cell) + "</t></is></c>";
            }
        }
        xml += "</row>";
    }
    // In the same unit as the widths: columns of 60 and 40 make 100, so the page is turned.
    constexpr int ofUprightPage = 90;
    bool isWide = std::accumulate(widths.begin(), widths.end(), qsizetype(0)) > ofUprightPage;
    return xml + "</sheetData><pageSetup paperSize=\"9\" fitToHeight=\"0\" orientation=\""
           + (isWide ? "landscape" : "portrait") + "\"/></worksheet>";
}

} // namespace

QString Xlsx::columnName(size_t column) {
    QString name;
    // Letters count from 1 to 26 without a zero, hence the "- 1" in both places. For column 27,
    // rest is 28: 27 % 26 gives "B", then 27 / 26 leaves 1, which gives "A", so the name is "AB".
    for (auto rest = column + 1; rest > 0; rest = (rest - 1) / 26)
        name.prepend(QChar(char16_t(u'A' + (rest - 1) % 26)));
    return name;
}

std::vector<std::vector<QString>> Xlsx::parseRows(const QString& table) {
    // pipeRows() splits at "\n" alone, so a "\r" would stay at the end of its lines.
    auto text = QString(table).replace("\r\n", "\n");
    // Pipes win over tabs, and tabs over the guess of CSV::separator().
    if (hasPipes(text)) return pipeRows(text);
    return CSV::rows(text, text.contains('\t') ? u'\t' : CSV::separator(text));
}

QByteArray Xlsx::make(const QString& table) {
    // The declaration comes first in each part, as XML demands.
    auto part = [](const QString& xml) { return (Docx::xmlDeclaration + xml).toUtf8(); };
    return Zip::stored({{"[Content_Types].xml", part(contentTypes)},
                        {"_rels/.rels", part(relations)},
                        {"xl/workbook.xml", part(workbook)},
                        {"xl/_rels/workbook.xml.rels", part(workbookRelations)},
                        {"xl/styles.xml", part(styles)},
                        {"xl/worksheets/sheet1.xml", part(sheet(parseRows(table)))}});
}

} // namespace orvane

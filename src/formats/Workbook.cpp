// Excel's workbooks: the list of sheets, the texts that they share, which cells show dates, and the rows.
#include "formats/Office.h"

#include "base/Text.h"
#include "formats/OpenSheets.h"
#include "formats/Relations.h"
#include "formats/ZipReader.h"

#include <QDateTime>

#include <cmath>
#include <map>

namespace orvane {

namespace {

// Gives 0 for text that is empty, no number or too large for an int, so callers that must tell a
// missing attribute from 0 check its data() first.
int wholeNumber(std::string_view text) { return QByteArrayView(text.data(), qsizetype(text.size())).toInt(); }

class SheetList : public XMLReader {
public:
    struct Listed {
        QString name;
        std::string relation;
    };
    std::vector<Listed> sheets;
    // Whether days count from 1904, as old Macs had it.
    bool from1904 = false;
    // Whether formulas still need calculating: programs that cannot do that write 0 as the result.
    bool isToBeCalculated = false;

private:
    void started(std::string_view name, const Attributes& attributes) override {
        if (name == "workbookPr") from1904 = isTrue(attributes["date1904"]);
        if (name == "calcPr") isToBeCalculated = isTrue(attributes["fullCalcOnLoad"]);
        if (name != "sheet") return;
        auto title = attributes["name"];
        // A sheet without a name is called by its place in the list: the second becomes "Sheet2".
        // A missing relation stays empty, and read then finds the part by the same place.
        sheets.push_back({title.data() ? QString::fromUtf8(title.data(), qsizetype(title.size()))
                                       : "Sheet" + QString::number(sheets.size() + 1),
                          std::string(attributes["r:id"])});
    }
    void ended(std::string_view) override {}
    void said(std::string_view) override {}
    static bool isTrue(std::string_view value) { return value == "1" || value == "true"; }
};

// Collects the texts in file order, because cells refer to them by index. One text may consist of
// several "t" elements, which are joined until "si" ends.
class SharedStrings : public XMLReader {
public:
    std::vector<QString> strings;

private:
    void started(std::string_view name, const Attributes&) override {
        if (name == "si") m_current.clear();
        if (name == "rPh") m_inPhonetic = true;
        if (name == "t") m_inText = !m_inPhonetic;
    }
    void ended(std::string_view name) override {
        // Empty texts are stored too. Leaving one out would shift the index of every later text.
        if (name == "si") strings.push_back(QString::fromStdString(m_current));
        if (name == "rPh") m_inPhonetic = false;
        if (name == "t") m_inText = false;
    }
    void said(std::string_view text) override {
        if (m_inText) m_current += text;
    }

    std::string m_current;
    bool m_inText = false;
    // How a Japanese text is read aloud.
    bool m_inPhonetic = false;
};

// The meaning of the number in a cell.
struct Format {
    bool date = false;
    bool time = false;
    // Hours that count on past 24.
    bool duration = false;

    bool isPlain() const { return !date && !time && !duration; }
};

Format builtInFormat(int id) {
    // Built-in formats have no code in the file, so their number alone decides. 22 is in both
    // ranges below, as it shows date and time.
    if (id == 46) return {.duration = true};
    return {.date = (id >= 14 && id <= 17) || id == 22,
            .time = (id >= 18 && id <= 22) || id == 45 || id == 47};
}

// By the letters of a format code that are not quoted text, colours or units.
Format formatOf(std::string_view code) {
    std::string letters;
    Format format;
    for (size_t i = 0; i < code.size(); ++i) {
        char c = char(std::tolower(static_cast<unsigned char>(code[i])));
        // Only the first section of the code counts; further ones are for other values, such as
        // negative numbers.
        if (c == ';') break;
        if (c == '\\' || c == '_' || c == '*') {
            ++i;
        } else if (c == '"') {
            // Skips quoted text, or all the rest when the quote is never closed. Otherwise the "d"
            // and "y" in 0 "days" would make a number a date.
            i = std::min(code.find('"', i + 1), code.size());
        } else if (c == '[') {
            auto end = std::min(code.find(']', i), code.size());
            auto inside = code.substr(i + 1, end - i - 1);
            // "[h]" is a duration, whereas "[Red]" contains other letters and is passed over.
            if (!inside.empty() && inside.find_first_not_of("hHmMsS") == std::string_view::npos)
                format.duration = true;
            i = end;
        } else {
            letters += c;
        }
    }
    // These names mean no particular format. Without this line, the "s" and "d" in "standard"
    // would look like seconds and days.
    if (letters == "general" || letters == "standard") return {};
    auto has = [&](const char* any) { return letters.find_first_of(any) != std::string::npos; };
    format.time = !format.duration && has("hs");
    // An "m" can be a month or a minute. It makes a date only beside "-" or "/" and without hours
    // or seconds, so "mm:ss" is a time and "d/m" a date.
    format.date = !format.duration && (has("yd") || (has("m") && !format.time && has("/-")));
    return format;
}

class SpreadsheetStyles : public XMLReader {
public:
    // The format of each cell style.
    std::vector<Format> formats;

private:
    void started(std::string_view name, const Attributes& attributes) override {
        // Must be read before the cell styles, which look up their format as soon as they start. A
        // format defined here takes precedence over a built-in one with the same number.
        if (name == "numFmt") m_own[wholeNumber(attributes["numFmtId"])] = formatOf(attributes["formatCode"]);
        if (name == "cellXfs") m_inCells = true;
        // Other lists in the file have "xf" elements too. Counting them would shift the indexes by
        // which cells name their style.
        if (name != "xf" || !m_inCells) return;
        auto id = wholeNumber(attributes["numFmtId"]);
        auto own = m_own.find(id);
        formats.push_back(own == m_own.end() ? builtInFormat(id) : own->second);
    }
    void ended(std::string_view name) override {
        if (name == "cellXfs") m_inCells = false;
    }
    void said(std::string_view) override {}

    std::map<int, Format> m_own;
    bool m_inCells = false;
};

// Nothing without letters, or beyond the columns that a spreadsheet can have.
std::optional<size_t> column(std::string_view reference) {
    // Counts in base 26 with digits from 1 to 26 and stops at the row number: "AB12" gives 1 * 26
    // + 2 = 28, returned as 27 because columns count from 0.
    size_t column = 0;
    for (char c : reference) {
        char letter = char(c & ~0x20);
        if (letter < 'A' || letter > 'Z') break;
        column = column * 26 + size_t(letter - 'A' + 1);
        // Checked after each letter, so that a long run of letters cannot overflow.
        if (column > 16'384) return {};
    }
    return column > 0 ? std::optional(column - 1) : std::nullopt;
}

// "2026-03-02", "2026-03-02 09:30", "09:30" or "36:00", as far as the cell shows them.
QString moment(double days, Format format, bool from1904) {
    constexpr qint64 daySeconds = 86'400;
    // A computed time may be slightly below the full second.
    auto total = qint64(std::floor(days * daySeconds + 0.001));
    auto clock = [](qint64 seconds) {
        auto two = [](qint64 number) { return QString::number(number).rightJustified(2, '0'); };
        auto text = two(seconds / 3600) + ":" + two(seconds / 60 % 60);
        return seconds % 60 > 0 ? text + ":" + two(seconds % 60) : text;
    };
    if (format.duration) return clock(total);
    auto time = clock(total % daySeconds);
    if (!format.date) return time;
    // Day 25,569 is 1970-01-01. A stored 46083.3958333333 is 20,514 days later plus 34,200
    // seconds, which gives "2026-03-02 09:30". Counting from 1904 puts the same number 1,462 days
    // later.
    auto date =
        QDate(1970, 1, 1).addDays(total / daySeconds - 25'569 + (from1904 ? 1462 : 0)).toString(Qt::ISODate);
    // A time of exactly midnight is left out, even when the format would show it.
    return format.time && total % daySeconds > 0 ? date + " " + time : date;
}

// Spreadsheets keep fifteen digits and show no more: what is stored as 9089.719999999999 is 9089.72.
QString shownNumber(std::string_view stored, double number) {
    auto has = [&](const char* any) { return stored.find_first_of(any) != std::string_view::npos; };
    // Long whole numbers stay as stored, since rounding to fifteen digits would change them. An
    // exponent is always rewritten: "1.5E3" becomes "1500".
    bool isAsShown = !has("eE") && (stored.size() <= 15 || !has("."));
    return isAsShown ? QString::fromLatin1(stored.data(), qsizetype(stored.size()))
                     : QString::number(number, 'g', 15);
}

struct Book {
    std::vector<QString> strings;
    std::vector<Format> formats;
    bool from1904 = false;
    bool isToBeCalculated = false;
};

// Builds the rows of one sheet while its XML streams by. A cell is collected from its start to its
// end, interpreted with the shared texts and styles of the book, and placed in the current row.
// Merged ranges are applied to rows that are already kept. The book and the cell budget are
// references and must outlive the reader.
class SheetRows : public XMLReader {
public:
    SheetRows(const Book& book, qsizetype limit, qsizetype& cellsLeft)
        : m_book(book), m_limit(limit), m_cellsLeft(cellsLeft) {}

    std::vector<Sheet::Row> rows;
    bool isWhole = true;

private:
    void started(std::string_view name, const Attributes& attributes) override {
        if (name == "row") {
            m_row.clear();
            m_next = 0;
            auto number = attributes["r"];
            // Rows and cells may come without a position, and then follow the one before.
            m_number = number.data() ? wholeNumber(number) : m_number + 1;
        } else if (name == "c") {
            auto reference = attributes["r"];
            m_column = reference.data() ? column(reference) : std::optional(m_next);
            m_type = attributes["t"];
            auto style = attributes["s"];
            auto index = wholeNumber(style);
            bool isStyled = style.data() && index >= 0 && size_t(index) < m_book.formats.size();
            // A style that is missing or outside the list leaves the number plain.
            m_format = isStyled ? m_book.formats[size_t(index)] : Format();
            m_value.clear();
            m_formula.clear();
        } else if (name == "v" || name == "t") {
            m_collected = &m_value;
        } else if (name == "f") {
            // Begins with "=" because the file stores formulas without it, and so that a formula
            // is never empty here.
            m_formula.assign(1, '=');
            m_collected = &m_formula;
        } else if (name == "mergeCell") {
            merge(attributes["ref"]);
        }
    }

    void said(std::string_view text) override {
        // Appends, because a text can arrive in several pieces.
        if (m_collected) *m_collected += text;
    }

    void ended(std::string_view name) override {
        if (name == "v" || name == "t" || name == "f") {
            m_collected = nullptr;
        } else if (name == "c") {
            keep(cell());
        } else if (name == "row") {
            endRow();
        }
    }

    // The text that people see, but numbers without thousands separators, currency or percent sign.
    Cell cell() const {
        QByteArrayView value(m_value.data(), qsizetype(m_value.size()));
        bool isNumber = false;
        if (m_type == "s") {
            auto index = value.toULongLong(&isNumber);
            // An index outside the list falls through to the end, where the stored value itself
            // becomes the text.
            if (isNumber && index < m_book.strings.size()) return {m_book.strings[index]};
        } else if (m_type == "b") {
            return {value == "1" ? "TRUE" : "FALSE", Cell::Kind::truth};
        } else if (m_type == "d") {
            return {QString::fromUtf8(value), Cell::Kind::date};
        } else if (m_type.empty() || m_type == "n") {
            // The formula was never calculated, so show the formula itself.
            if (!m_formula.empty() && (value.isEmpty() || (m_book.isToBeCalculated && value == "0")))
                return {QString::fromStdString(m_formula)};
            auto number = value.toDouble(&isNumber);
            // Values that no date can have stay numbers. Without the 1904 shift, the last day
            // accepted is 9999-12-31. A 0 is a moment only without a date: as a time it is
            // "00:00".
            bool isMoment = isNumber && !m_format.isPlain() && number >= 0 && number < 2'958'466
                            && (number > 0 || !m_format.date);
            if (isMoment) return {moment(number, m_format, m_book.from1904), Cell::Kind::date};
            if (isNumber) return {shownNumber(m_value, number), Cell::Kind::number};
        }
        // Reached by every other type, and by values without a type that are no numbers.
        return {QString::fromUtf8(value)};
    }

    void keep(Cell cell) {
        if (!m_column) return;
        // Moves on even for an empty cell, so that a following cell without a reference gets the
        // right column.
        m_next = *m_column + 1;
        if (cell.text.isEmpty()) return;
        // A row is shown as one line, so a cell must not break it.
        cell.text.replace('\n', ' ');
        // Cells without a value only fill their place.
        if (m_row.size() < m_next) m_row.resize(m_next);
        // With only C filled, the row holds two empty cells before it. Empty cells at the end are
        // not stored.
        m_row[*m_column] = std::move(cell);
    }

    void endRow() {
        if (m_row.empty()) return;
        // The extra one pays for the row itself. The budget is shared by all sheets, so once it is
        // spent, later sheets keep no rows either.
        m_cellsLeft -= qsizetype(m_row.size()) + 1;
        // Tested only when a further filled row arrives, so a sheet with exactly m_limit rows
        // still counts as whole.
        if (m_kept == m_limit || m_cellsLeft < 0) {
            isWhole = false;
            return stop();
        }
        // A gap of any length becomes one empty row: after row 2, row 7 first adds an empty one
        // numbered 6. It does not count towards m_limit, and m_numbers stays sorted and parallel
        // to rows.
        if (!rows.empty() && m_number > m_numbers.back() + 1) {
            rows.emplace_back();
            m_numbers.push_back(m_number - 1);
        }
        rows.push_back(std::move(m_row));
        m_numbers.push_back(m_number);
        ++m_kept;
        m_row.clear();
    }

    // "A2:A5": the value in the first of these rows also holds for the others.
    void merge(std::string_view range) {
        auto colon = std::min(range.find(':'), range.size() - 1);
        auto rowOf = [](std::string_view cell) {
            return wholeNumber(cell.substr(std::min(cell.find_first_of("0123456789"), cell.size())));
        };
        auto first = rowOf(range.substr(0, colon)), last = rowOf(range.substr(colon + 1));
        auto column = orvane::column(range);
        // The binary search relies on ascending row numbers. When the first row was blank or has
        // no such cell, there is no value to repeat.
        auto index = size_t(std::ranges::lower_bound(m_numbers, first) - m_numbers.begin());
        if (!column || index == rows.size() || m_numbers[index] != first || rows[index].size() <= *column)
            return;
        Cell cell{rows[index][*column].text, Cell::Kind::merged};
        // For "A2:A5" with rows 2, 3 and 5 kept, rows 3 and 5 get the text of A2. Only the first
        // column of a wider range is filled.
        while (++index < rows.size() && m_numbers[index] <= last && !cell.text.isEmpty()) {
            auto& row = rows[index];
            if (row.empty()) continue;
            // Pays for the cells that resizing adds: a row of one cell that must reach column 3
            // costs 1 + 2 = 3. Filling an existing place costs 1.
            m_cellsLeft -= 1 + std::max<qsizetype>(0, qsizetype(*column) - qsizetype(row.size()));
            if (m_cellsLeft < 0) return stop();
            if (row.size() <= *column) row.resize(*column + 1);
            // A cell below that has a text of its own keeps it.
            if (row[*column].text.isEmpty()) row[*column] = cell;
        }
    }

    const Book& m_book;
    const qsizetype m_limit;
    qsizetype& m_cellsLeft;

    // The number of each row in the file.
    std::vector<qint64> m_numbers;
    qsizetype m_kept = 0;

    Sheet::Row m_row;
    qint64 m_number = 0;
    size_t m_next = 0;
    std::optional<size_t> m_column;
    std::string m_type;
    Format m_format;
    std::string m_value, m_formula;
    // Where said puts text: the value, the formula, or nowhere between elements.
    std::string* m_collected = nullptr;
};

// False when there is no such part, or nothing in it that can be unpacked.
bool readPart(const ZipReader& archive, const QString& name, XMLReader& reader) {
    return archive.stream(name, [&](QByteArrayView piece) { return reader.read(piece); });
}

struct Workbook {
    qsizetype listed = 0;
    std::vector<Sheet> sheets;
};

std::optional<Workbook> read(const QString& path, qsizetype rowLimit) {
    auto archive = ZipReader::open(path);
    // Returning nothing here, rather than an empty workbook, lets Office::sheets try the file as
    // an OpenDocument spreadsheet.
    if (!archive || !archive->has("xl/workbook.xml")) return {};
    SheetList list;
    Relations relations;
    SharedStrings strings;
    SpreadsheetStyles styles;
    readPart(*archive, "xl/workbook.xml", list);
    readPart(*archive, "xl/_rels/workbook.xml.rels", relations);
    readPart(*archive, "xl/sharedStrings.xml", strings);
    readPart(*archive, "xl/styles.xml", styles);
    // Texts and styles must be complete before the first sheet is read, because cells are resolved
    // as they stream by.
    Book book{std::move(strings.strings), std::move(styles.formats), list.from1904, list.isToBeCalculated};

    Workbook workbook{.listed = qsizetype(list.sheets.size())};
    auto cellsLeft = Sheet::mostCells;
    for (qsizetype i = 0; i < workbook.listed; ++i) {
        const auto& [name, relation] = list.sheets[size_t(i)];
        // The usual name by position, used when the relation is not found.
        auto part = "xl/worksheets/sheet" + QString::number(i + 1) + ".xml";
        if (auto found = relations.targets.find(relation); found != relations.targets.end()) {
            auto target = QString::fromStdString(found->second);
            // A target with a leading "/" counts from the root of the archive, others from "xl/":
            // "worksheets/sheet3.xml" becomes "xl/worksheets/sheet3.xml".
            part = target.startsWith('/') ? target.sliced(1) : "xl/" + target;
        }
        SheetRows rows(book, rowLimit, cellsLeft);
        // A sheet that cannot be read is left out but stays in the count of listed sheets.
        if (!readPart(*archive, part, rows)) continue;
        workbook.sheets.push_back({.name = name, .rows = std::move(rows.rows), .isWhole = rows.isWhole});
    }
    return workbook;
}

} // namespace

std::vector<Sheet> Office::sheets(const QString& path, qsizetype rowLimit) {
    // An Excel workbook ends the search here, even when none of its sheets could be read.
    if (auto workbook = read(path, rowLimit)) return std::move(workbook->sheets);
    auto archive = ZipReader::open(path);
    auto type = archive ? archive->data("mimetype") : std::nullopt;
    OpenSheets sheets({}, rowLimit);
    // Letters have tables too, even within one another.
    if (type && type->contains("opendocument.spreadsheet")) readPart(*archive, "content.xml", sheets);
    // Anything that is neither kind of spreadsheet gives an empty list.
    return sheets.sheets();
}

std::optional<Office::Pages> Office::workbook(const QString& path, qsizetype rowLimit) {
    auto workbook = read(path, rowLimit);
    if (!workbook || workbook->sheets.empty()) return {};
    QString text;
    for (const auto& sheet : workbook->sheets) {
        if (!text.isEmpty()) text += "\n\n";
        text += sheet.text();
    }
    // Passes on the number of listed sheets, which can exceed the number of those in the text.
    return Pages{workbook->listed, text};
}

} // namespace orvane

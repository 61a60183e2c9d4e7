#include "formats/CSV.h"

#include "formats/PlainText.h"

#include <algorithm>
#include <map>

namespace orvane {

namespace {

using Rows = std::vector<std::vector<QString>>;

// Rows without any text are empty.
Rows allRows(const QString& text, QChar separator) {
    Rows rows;
    std::vector<QString> row;
    QString cell;
    // The start of the open quotation.
    qsizetype quoted = -1;
    bool isLiteral = false;
    auto endCell = [&] { row.push_back(std::exchange(cell, {})); };
    auto endRow = [&] {
        endCell();
        if (std::ranges::all_of(row, &QString::isEmpty)) row.clear();
        rows.push_back(std::exchange(row, {}));
    };
    for (qsizetype i = 0; i <= text.size(); ++i) {
        if (i == text.size()) {
            if (quoted < 0) break;
            // The quotation never ended, so the mark is part of the text, as for inches.
            i = std::exchange(quoted, -1) - 1;
            cell.clear();
            isLiteral = true;
            continue;
        }
        QChar c = text[i];
        bool endsLine = c == u'\n' || (c == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n');
        if (quoted >= 0) {
            if (c != u'"') {
                if (!(endsLine && c == u'\r')) cell += c;
            } else if (i + 1 < text.size() && text[i + 1] == u'"') {
                cell += text[++i];
            } else {
                quoted = -1;
            }
        } else if (c == u'"' && !std::exchange(isLiteral, false) && cell.trimmed().isEmpty()) {
            // Drop blanks before a quotation.
            cell.clear();
            quoted = i;
        } else if (c == separator) {
            endCell();
        } else if (endsLine) {
            if (c == u'\r') ++i;
            endRow();
        } else {
            cell += c;
        }
    }
    if (!cell.isEmpty() || !row.empty()) endRow();
    return rows;
}

} // namespace

// Picks the separator that gives most rows the same number of cells.
QChar CSV::separator(const QString& text) {
    constexpr qsizetype enough = 2000;
    auto beginning = text.first(std::min(enough, text.size()));
    // The last row may be cut.
    if (text.size() > enough && beginning.contains('\n')) beginning.truncate(beginning.lastIndexOf('\n'));
    QChar best = u',';
    std::pair<qsizetype, qsizetype> most;
    for (QChar separator : {u',', u';', u'\t', u'|'}) {
        std::map<size_t, qsizetype> widths;
        for (const auto& row : allRows(beginning, separator)) ++widths[row.size()];
        qsizetype alike = 0;
        for (auto [width, rows] : widths) {
            if (width > 1) alike = std::max(alike, rows);
        }
        std::pair found(alike, beginning.count(separator));
        if (found > most) {
            most = found;
            best = separator;
        }
    }
    return best;
}

Rows CSV::rows(const QString& text, QChar separator) {
    auto rows = allRows(text, separator);
    std::erase_if(rows, [](const auto& row) { return row.empty(); });
    return rows;
}

std::optional<Sheet> CSV::read(const QString& path) {
    auto text = PlainText::read(path);
    if (!text) return {};
    // The reader separates cells with some of these characters when it prints them.
    text->removeIf([](QChar c) { return c < u' ' && c != u'\n' && c != u'\r' && c != u'\t'; });
    // Excel on older Macs ended lines this way.
    if (!text->contains('\n')) text->replace('\r', '\n');
    QChar between = path.endsWith(".tsv", Qt::CaseInsensitive) ? u'\t' : separator(*text);

    Sheet sheet;
    qsizetype cells = 0;
    for (auto& row : allRows(*text, between)) {
        if (row.empty() && (sheet.rows.empty() || sheet.rows.back().empty())) continue;
        cells += qsizetype(row.size()) + 1;
        sheet.isWhole = cells <= Sheet::mostCells;
        if (!sheet.isWhole) break;
        auto& own = sheet.rows.emplace_back();
        for (auto& cell : row) own.push_back({std::move(cell)});
    }
    return sheet;
}

} // namespace orvane

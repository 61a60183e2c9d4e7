#include "formats/CSV.h"

#include "formats/PlainText.h"

#include <algorithm>

namespace orvane {

std::vector<std::vector<QString>> CSV::rows(const QString& text, QChar separator) {
    std::vector<std::vector<QString>> rows;
    std::vector<QString> row;
    QString cell;
    // Where the open quotation began.
    qsizetype quoted = -1;
    bool isLiteral = false;
    auto endCell = [&] { row.push_back(std::exchange(cell, {})); };
    auto endRow = [&] {
        endCell();
        bool hasText = std::ranges::any_of(row, [](const QString& each) { return !each.isEmpty(); });
        if (hasText) rows.push_back(std::move(row));
        row.clear();
    };
    for (qsizetype i = 0; i <= text.size(); ++i) {
        if (i == text.size()) {
            if (quoted < 0) break;
            // It never ended, so it was no quotation: "5" stands for five inches.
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
            // Blanks before a quotation belong to nothing.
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

std::optional<Sheet> CSV::read(const QString& path) {
    auto text = PlainText::read(path);
    if (!text) return {};
    // As Excel wrote it on older Macs.
    if (!text->contains('\n')) text->replace('\r', '\n');
    auto beginning = QStringView(*text).first(std::min<qsizetype>(2000, text->size()));
    QChar separator = beginning.count(u';') > beginning.count(u',') ? u';' : u',';
    if (path.endsWith(".tsv", Qt::CaseInsensitive)) separator = u'\t';

    Sheet sheet;
    qsizetype cells = 0;
    for (auto& row : rows(*text, separator)) {
        cells += qsizetype(row.size()) + 1;
        sheet.isWhole = cells <= Sheet::mostCells;
        if (!sheet.isWhole) break;
        auto& own = sheet.rows.emplace_back();
        for (auto& cell : row) own.push_back({std::move(cell)});
    }
    return sheet;
}

} // namespace orvane

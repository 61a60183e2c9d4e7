// Tables in plain text, a line for each row.
#pragma once

#include "formats/Sheet.h"

namespace orvane::CSV {

// Quotation marks hold a cell together that begins with one; two of them stand for one. Rows without any text are left
// out.
std::vector<std::vector<QString>> rows(const QString& text, QChar separator);

// The sign between the cells: a comma may also stand in numbers, and a semicolon in texts.
QChar separator(const QString& text);

// What a file with the ending "csv" or "tsv" holds. Nothing when it is no text.
std::optional<Sheet> read(const QString& path);

} // namespace orvane::CSV

// Tables in plain text, a line for each row.
#pragma once

#include "formats/Sheet.h"

namespace orvane::CSV {

// A cell in quotation marks may hold separators and line ends; two marks in it stand for one. Skips rows without text.
std::vector<std::vector<QString>> rows(const QString& text, QChar separator);

// Found by comparing rows, as commas also occur in numbers, and semicolons in texts.
QChar separator(const QString& text);

// Reads a "csv" or "tsv" file. Nothing when it is not text.
std::optional<Sheet> read(const QString& path);

} // namespace orvane::CSV

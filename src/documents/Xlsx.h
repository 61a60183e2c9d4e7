// Writes Excel workbooks with one sheet, which Numbers and LibreOffice open as well.
#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

namespace orvane::Xlsx {

// From a table in Markdown ("| Name | Amount |"), or with commas or tabs between the cells.
QByteArray make(const QString& table);

std::vector<std::vector<QString>> parseRows(const QString& table);
// "A" for 0, "AA" for 26.
QString columnName(size_t column);

} // namespace orvane::Xlsx

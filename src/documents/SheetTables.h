// Finds the tables among the rows of a sheet, despite titles, notes, totals, and several tables on one sheet.
#pragma once

#include "documents/Table.h"

namespace orvane::SheetTables {

// The one with the most rows first.
std::vector<Table> find(std::vector<Sheet::Row> rows, const QString& name);

} // namespace orvane::SheetTables

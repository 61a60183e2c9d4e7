// Finds the rows of a table that sum up others, so that nothing is counted twice.
#pragma once

#include "documents/Table.h"

namespace orvane::TotalRows {

// Moves them from the rows of the table to its totals.
void setApart(Table& table);

} // namespace orvane::TotalRows

// All tables of a file of the person's. The first that has the columns of a question answers it.
#pragma once

#include "documents/Table.h"

namespace orvane {

class Tables {
public:
    // `sheet`: the one to look at; all of them when none has that name.
    Tables(std::vector<Sheet> sheets, const QString& file, const std::optional<QString>& sheet);

    bool isEmpty() const { return m_tables.empty(); }
    ToolResult answer(const Table::Question& question) const;

private:
    std::vector<Table> m_tables;
};

} // namespace orvane

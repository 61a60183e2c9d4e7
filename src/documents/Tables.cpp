/*
 * Gathers the tables of a file's sheets and passes a question to the first that has its columns.
 * The order of the sheets, and of the tables found in each, therefore decides which one answers.
 * If none fits, the first table answers, so that a failure can name columns that exist.
 */
#include "documents/Tables.h"

#include "base/Text.h"
#include "documents/SheetTables.h"

#include <algorithm>

namespace orvane {

Tables::Tables(std::vector<Sheet> sheets, const QString& file, const std::optional<QString>& sheet) {
    auto isAsked = [asked = Text::fold(sheet.value_or(""))](const Sheet& each) {
        return Text::fold(each.name) == asked && !each.rows.empty();
    };
    // A sheet without rows does not count as the one asked for, so the others stay.
    if (sheet && std::ranges::any_of(sheets, isAsked)) std::erase_if(sheets, std::not_fn(isAsked));
    for (auto& each : sheets) {
        auto name = each.name.isEmpty() ? file : file + " — " + each.name;
        for (auto& table : SheetTables::find(std::move(each.rows), name)) {
            table.isWhole = each.isWhole;
            m_tables.push_back(std::move(table));
        }
    }
    // Drop covers and titles.
    auto isEmpty = [](const Table& table) { return table.rows.empty() && table.totals.empty(); };
    // If all are empty they stay, so a file with nothing but headings still has a table.
    if (!std::ranges::all_of(m_tables, isEmpty)) std::erase_if(m_tables, isEmpty);
}

ToolResult Tables::answer(const Table::Question& question) const {
    auto hasAll = [&](const Table& table) { return table.has(question); };
    auto found = std::ranges::find_if(m_tables, hasAll);
    const auto& table = found == m_tables.end() ? m_tables.front() : *found;
    auto answer = table.answer(question);
    if (!answer.succeeded() || found == m_tables.end()) return answer;

    std::vector<QString> others;
    for (auto other = found + 1; other != m_tables.end(); ++other) {
        // Tables of one sheet share a name and stand together, so comparing with the last name is
        // enough to avoid repetitions.
        bool isNew = other->name != table.name && (others.empty() || others.back() != other->name);
        if (isNew && hasAll(*other)) others.push_back(other->name);
    }
    if (!others.empty())
        answer.output += "\n(Not counted, though it could be meant: " + Text::joined(others, ", ") + ")";
    return answer;
}

} // namespace orvane

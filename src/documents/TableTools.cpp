/*
 * Offers a tool that works out figures from a spreadsheet file, and carries out its calls. A call
 * passes through checks of its arguments, a search for the file, the reading of its sheets and the
 * calculation on a worker; each stage can end it with a failed result. The parameters that `query`
 * describes are read by `run` under the same names, so the two have to change together.
 */
#include "documents/TableTools.h"

#include "documents/Tables.h"
#include "tools/StepTexts.h"
#include "tools/With.h"

#include <map>

namespace orvane {

namespace {

// For each sheet of a workbook.
constexpr qsizetype mostRows = 20'000;

// The keys have to agree with the choices listed in `query`; a word missing here is refused by
// `run`.
const std::map<QString, Table::Operation> operations{{"sum", Table::Operation::sum},
                                                     {"average", Table::Operation::average},
                                                     {"count", Table::Operation::count},
                                                     {"min", Table::Operation::min},
                                                     {"max", Table::Operation::max}};

} // namespace

Task<ToolResult> TableTools::run(JsonObject arguments, RequestScope scope) {
    // Keeps a missing argument apart from one that was given, which the optional fields of a
    // question need.
    auto text = [&](const char* key) { return arguments[key].stringValue(); };
    auto file = arguments.text("file");
    auto operation = operations.find(arguments.text("operation"));
    // Also guards `operation->second` below, which must not be read at the end of the map.
    if (!text("file") || operation == operations.end())
        co_return ToolResult::failed("file and operation are required.");
    // An `Error` thrown while checking the path, reading or calculating becomes a failed result
    // with its description.
    try {
        QString path;
        // Paths are checked against the policy for reading. Anything else is taken as a name and
        // has to be located first.
        if (file.startsWith('/') || file.startsWith('~')) {
            path = m_paths.check(file, PathPolicy::Operation::read);
        } else {
            auto located = co_await m_files.locate(file, scope);
            if (located.path.isEmpty()) co_return ToolResult::failed(located.refusal);
            path = located.path;
        }
        // The part after the last slash, so answers name the file without its folders.
        auto name = path.section('/', -1);
        auto sheets = co_await m_reader.sheets(path, mostRows, scope.stop);
        // Captures by reference, which holds because `run` waits for the worker and its variables
        // live until then. It moves `sheets` away, so it can run only once.
        auto answer = [&] {
            Tables tables(std::move(sheets), name, text("sheet"));
            // Has to come before `answer`, which falls back on the first table and so needs at
            // least one.
            if (tables.isEmpty())
                return ToolResult::failed(name + " has no table Orvane can read (xlsx, ods, csv or tsv).");
            return tables.answer({.operation = operation->second,
                                  .column = text("column"),
                                  .whereColumn = text("where_column"),
                                  .whereValue = text("where_value"),
                                  .groupBy = text("group_by")});
        };
        co_return co_await m_worker.run(answer);
    } catch (const Error& error) {
        co_return ToolResult::failed(error.description);
    }
}

Tool TableTools::query() {
    auto optional = [](const char* name, const char* description) {
        return ToolParameter{name, JsonSchema::string(description), false};
    };
    return {
        .name = "table_query",
        .description =
            "Works out a figure from a spreadsheet or CSV of the person's — the total, average, count, "
            "smallest or largest of a column, for all rows or only those where another column has a value, "
            "optionally per group. Use it for any number asked of a sheet instead of adding it up yourself.",
        .parameters = {{"file", JsonSchema::string("The file as the person named it, or its path")},
                       {"operation", JsonSchema::choice({"sum", "average", "count", "min", "max"},
                                                        "sum, average, count, min or max")},
                       optional("column", "Heading of the column to work on (not needed for count)"),
                       optional("where_column", "Only rows where this column…"),
                       optional("where_value", "…has this value"),
                       optional("group_by", "Heading of a column to give one result per value of"),
                       optional("sheet", "The sheet's name, when the workbook has several")},
        .run = with(this, &TableTools::run),
        .nature = {.needs = {Need::files},
                   .changesSomething = false,
                   .readsForAnswer = true,
                   .calculates = true,
                   .taints = true,
                   .isPrivate = true,
                   .title = L10n::Key::stepTable,
                   .titleDetail =
                       [](const ToolCall& call) { return StepTexts::fileName(call.arguments.text("file")); },
                   .doing = L10n::Key::readingFiles},
    };
}

} // namespace orvane

// table_query: figures from the person's spreadsheets, calculated by Orvane and not by the model.
#pragma once

#include "documents/DocumentReader.h"
#include "documents/PersonFiles.h"
#include "tools/Tool.h"

namespace orvane {

class TableTools {
public:
    TableTools(const PathPolicy& paths, PersonFiles& files, DocumentReader& reader)
        : m_paths(paths), m_files(files), m_reader(reader) {}

    // This object and all it refers to must outlive the tool.
    Tool query();

private:
    Task<ToolResult> run(JsonObject arguments, RequestScope scope);

    const PathPolicy& m_paths;
    PersonFiles& m_files;
    DocumentReader& m_reader;
    Worker m_worker{"tables"};
};

} // namespace orvane

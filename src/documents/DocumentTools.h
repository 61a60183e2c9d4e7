// write_document: Word, Excel and PDF files, Markdown and plain text, chosen by the file's name.
#pragma once

#include "base/Worker.h"
#include "platform/Apps.h"
#include "safety/PathPolicy.h"
#include "tools/Tool.h"

namespace orvane {

class DocumentTools {
public:
    DocumentTools(const PathPolicy& paths, Apps& apps) : m_paths(paths), m_apps(apps) {}

    // This object and all it refers to must outlive the tool.
    Tool writeDocument();

private:
    Task<Tool::Preparation> prepare(JsonObject arguments, RequestScope scope);
    Task<ToolResult> write(JsonObject arguments);
    // Returns a sentence for the tool's answer.
    Task<QString> open(QString path, QString app);

    const PathPolicy& m_paths;
    Apps& m_apps;
    Worker m_worker{"writing"};
};

} // namespace orvane

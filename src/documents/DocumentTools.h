// write_document: Word, Excel and PDF files, Markdown and plain text, chosen by the file's name.
#pragma once

#include "base/Worker.h"
#include "platform/Platform.h"
#include "platform/Windows.h"
#include "safety/PathPolicy.h"
#include "tools/Tool.h"

namespace orvane {

class DocumentTools {
public:
    DocumentTools(const PathPolicy& paths, Platform computer, Clock& clock)
        : m_paths(paths), m_computer(computer), m_clock(clock) {}

    // This object and all it refers to must outlive the tool.
    Tool writeDocument();

private:
    Task<Tool::Preparation> prepare(JsonObject arguments, RequestScope scope);
    Task<ToolResult> write(JsonObject arguments, RequestScope scope);
    // Returns a sentence for the tool's answer.
    Task<QString> open(QString path, QString app, RequestScope scope);
    Task<bool> workInWindow(QString file, QString app, std::vector<Window> before, RequestScope scope);

    const PathPolicy& m_paths;
    Platform m_computer;
    Clock& m_clock;
    Worker m_worker{"writing"};
};

} // namespace orvane

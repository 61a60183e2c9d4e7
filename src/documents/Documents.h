// The person's files and documents: found, asked about, read, written, and the tools that do so for the model. One for
// the whole program.
#pragma once

#include "documents/DocumentTools.h"
#include "documents/ProjectTools.h"
#include "documents/TableTools.h"
#include "platform/Platform.h"

namespace orvane {

class Documents {
public:
    // Everything referred to outlives it.
    Documents(Platform computer, Clock& clock, const PathPolicy& paths, PersonFolders folders,
              QString dataRoot)
        : finder(paths, folders, computer.processes),
          choice(clock),
          files(finder, choice),
          reader(computer.sandbox, folders.home),
          m_writing(paths, computer.apps),
          m_tables(paths, files, reader),
          m_projects(paths, folders, std::move(dataRoot), computer.sandbox) {}

    FileFinder finder;
    // For the window that shows its questions.
    FileChoice choice;
    PersonFiles files;
    DocumentReader reader;

    // They refer to this object.
    std::vector<Tool> tools() {
        std::vector<Tool> tools{m_writing.writeDocument(), m_tables.query()};
        for (auto& tool : m_projects.all()) tools.push_back(std::move(tool));
        return tools;
    }

private:
    DocumentTools m_writing;
    TableTools m_tables;
    ProjectTools m_projects;
};

} // namespace orvane

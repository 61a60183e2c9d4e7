// Finds, reads and writes the person's files, and has the tools that do so for the model. One for the whole program.
#pragma once

#include "documents/DocumentTools.h"
#include "documents/ProjectTools.h"
#include "documents/TableTools.h"

namespace orvane {

class Documents {
public:
    // These must outlive the object.
    struct Services {
        Platform computer;
        Processes& processes;
        Sandbox& sandbox;
        Clock& clock;
        const PathPolicy& paths;
        PersonFolders folders;
        // Orvane's own, which no tool may touch.
        QString dataRoot;
    };
    explicit Documents(const Services& services)
        : finder(services.paths, services.folders, services.processes),
          choice(services.clock),
          files(finder, choice),
          reader(services.sandbox),
          m_writing(services.paths, services.computer, services.clock),
          m_tables(services.paths, files, reader),
          m_projects(services.paths, services.folders, services.dataRoot, services.sandbox) {}

    FileFinder finder;
    // Public for the window that shows its questions.
    FileChoice choice;
    PersonFiles files;
    DocumentReader reader;

    // The tools refer to this object.
    std::vector<Tool> all() {
        std::vector<Tool> tools{m_writing.writeDocument()};
        for (auto& tool : m_projects.all()) tools.push_back(std::move(tool));
        return tools;
    }
    Tool tableTool() { return m_tables.query(); }

private:
    DocumentTools m_writing;
    TableTools m_tables;
    ProjectTools m_projects;
};

} // namespace orvane

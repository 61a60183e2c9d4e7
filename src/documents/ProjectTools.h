// edit_file and run_in_project: change the person's code, test it and build it, only inside a project folder.
#pragma once

#include "base/Worker.h"
#include "foundation/OrvanePaths.h"
#include "platform/Sandbox.h"
#include "safety/PathPolicy.h"
#include "tools/Tool.h"

namespace orvane {

class ProjectTools {
public:
    ProjectTools(const PathPolicy& paths, PersonFolders folders, QString dataRoot, Sandbox& sandbox);

    // This object and all it refers to must outlive the tools.
    std::vector<Tool> all();

    // Why this canonical path is not in a project of the person's; nothing when it is.
    std::optional<QString> refusal(const QString& path) const;

private:
    // True for files like a list or a note on the Desktop or among the documents.
    bool isInNoProject(const QString& path) const;

    // The file after replacing one exact text. Throws an Error that tells the model why that is impossible.
    struct Edit {
        QString path;
        QString text;
    };
    Edit edit(const QString& path, QString find, QString replace) const;
    Task<Tool::Preparation> prepareEdit(JsonObject arguments);
    Task<ToolResult> editFile(JsonObject arguments);

    QString projectFolder(const QString& directory) const;
    Task<Tool::Preparation> prepareRun(JsonObject arguments);
    Task<ToolResult> runInProject(JsonObject arguments, std::stop_token stop);

    const PathPolicy& m_paths;
    const PersonFolders m_folders;
    const QString m_dataRoot;
    Sandbox& m_sandbox;
    Worker m_worker{"projects"};
};

} // namespace orvane

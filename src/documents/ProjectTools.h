// edit_file and run_in_project: changes to the person's code, and its tests and builds, inside a project folder alone.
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

    // Everything they refer to outlives them.
    std::vector<Tool> all();

    // Why this file or folder is no place in a project of the person's; nothing when it is one. Canonical.
    std::optional<QString> refusal(const QString& path) const;

private:
    // A list or a note on the Desktop or among the documents.
    bool isInNoProject(const QString& path) const;

    // What replacing one exact text makes of a file; throws an Error that tells the model why it cannot be done.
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

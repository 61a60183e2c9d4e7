// The model's access to the person's files: listing a folder, reading a file in parts, writing text.
#pragma once

#include "base/Worker.h"
#include "safety/PathPolicy.h"
#include "tools/Tool.h"

namespace orvane {

struct DocumentText {
    QString name;
    // "text", "PDF", "Word" …
    QString kind;
    QString text;
};

// Functions that `read_file` gets from other parts. Without them it only reads text files by their path.
struct FileReading {
    // A document of any format. Absent when it holds no text. Throws an Error when reading fails.
    std::function<Task<std::optional<DocumentText>>(QString path, std::stop_token stop)> document;

    // The file that a name means: its path, or a text that tells the model why there is none.
    struct Located {
        QString path;
        QString refusal;
    };
    std::function<Task<Located>(QString name, RequestScope scope)> find;

    // A text that the request has already read, with its path.
    struct Material {
        DocumentText text;
        QString path;
        // False when this is only the beginning of the file.
        bool isWhole = true;
    };
    std::function<std::optional<Material>(QString name, const RequestScope& scope)> alreadyRead;
};

class FileTools {
public:
    FileTools(const PathPolicy& paths, PersonFolders folders, FileReading reading);

    // list_files, read_file, write_file. The tools share the object and keep it alive.
    static std::vector<Tool> all(std::shared_ptr<FileTools> files);

    // Without a folder, lists the Desktop.
    Task<ToolResult> list(std::optional<QString> folder);
    Task<ToolResult> read(QString pathOrName, qint64 part, RequestScope scope);
    Task<Tool::Preparation> prepareWriting(JsonObject arguments, RequestScope scope);
    Task<ToolResult> write(JsonObject arguments);

private:
    Task<ToolResult> readDocument(QString path, qint64 part, RequestScope scope);
    Task<std::optional<DocumentText>> document(QString path, std::stop_token stop);

    const PathPolicy& m_paths;
    PersonFolders m_folders;
    FileReading m_reading;
    Worker m_worker{"files"};
};

} // namespace orvane

// The person's files as the model may use them: listing a folder, reading a file in parts, writing text.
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

// What `read_file` needs of others. What it lacks it does without: it then reads text files by their path.
struct FileReading {
    // A document of any format; nothing when it holds no text. Throws an Error when reading it fails.
    std::function<Task<std::optional<DocumentText>>(QString path, std::stop_token stop)> document;

    // The file that the person means by a name: its path, or a text that tells the model why there is none.
    struct Located {
        QString path;
        QString refusal;
    };
    std::function<Task<Located>(QString name, RequestScope scope)> find;

    // What the request has read already, with its path.
    struct Material {
        DocumentText text;
        QString path;
        // False for the beginning of a longer file.
        bool isWhole = true;
    };
    std::function<std::optional<Material>(QString name, const RequestScope& scope)> alreadyRead;
};

class FileTools {
public:
    FileTools(const PathPolicy& paths, PersonFolders folders, FileReading reading);

    // list_files, read_file, write_file. They share this object for as long as they live.
    static std::vector<Tool> all(std::shared_ptr<FileTools> files);

    // The Desktop without a folder.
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

// Reads documents of other programs as text and tables. A separate program does this in the sandbox, so that a
// malicious file causes only an error message.
#pragma once

#include "base/Worker.h"
#include "formats/Sheet.h"
#include "platform/Sandbox.h"

#include <QImage>

namespace orvane {

class DocumentReader {
public:
    struct Document {
        QString name;
        // "PDF, 3 pages"
        QString kind;
        QString text;
        bool operator==(const Document&) const = default;
    };

    // `program`: the reader; the one beside this program when empty.
    explicit DocumentReader(Sandbox& sandbox, QString program = {});

    // Nothing when the file holds no text that can be read. Throws an Error when reading it failed.
    Task<std::optional<Document>> read(QString path, std::stop_token stop);
    // The tables of an Excel workbook, with at most `rowLimit` rows each. Empty for any other file.
    Task<std::vector<Sheet>> sheets(QString path, qsizetype rowLimit, std::stop_token stop);
    // A picture of the first page, at most this large; null when there is none.
    Task<QImage> picture(QString path, QSize most, std::stop_token stop);

private:
    Task<std::optional<QByteArray>> run(std::vector<QString> arguments, QString path, std::stop_token stop);

    Sandbox& m_sandbox;
    const QString m_program;
    Worker m_worker{"documents"};
};

} // namespace orvane

// Documents of other programs as text and tables. A program of its own reads them in the sandbox, so that a file that
// was made to do harm costs an error message.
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
    // The tables of an Excel workbook, with at most so many rows each. Empty when it is none.
    Task<std::vector<Sheet>> sheets(QString path, qsizetype rowLimit, std::stop_token stop);
    // Of its first page, no larger than this; null when there is none to be had.
    Task<QImage> picture(QString path, QSize most, std::stop_token stop);

private:
    Task<std::optional<QByteArray>> run(std::vector<QString> arguments, QString path, std::stop_token stop);

    Sandbox& m_sandbox;
    const QString m_program;
    Worker m_worker{"documents"};
};

} // namespace orvane

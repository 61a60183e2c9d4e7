// One file of any kind that Orvane reads, as text. The ending of its name says how it is read.
#pragma once

#include "formats/Sheet.h"

#include <QImage>

namespace orvane {

struct FileText {
    // The document's kind in words for people: "PDF, 3 pages".
    QString kind;
    // Never empty.
    QString text;

    // Nothing when the file holds no text that can be read.
    static std::optional<FileText> read(const QString& path);
    // The tables of a workbook, with at most `rowLimit` rows each, or the one table of a text file.
    static std::vector<Sheet> sheets(const QString& path, qsizetype rowLimit);
    // A photo or a drawing, turned upright; null if the file is no picture.
    static QImage picture(const QString& path);
};

} // namespace orvane

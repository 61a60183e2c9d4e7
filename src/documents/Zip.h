// Writes ZIP archives for Word and Excel documents: uncompressed, and always the same bytes for the same entries.
#pragma once

#include <QByteArray>
#include <QString>

#include <vector>

namespace orvane::Zip {

struct Entry {
    // "word/document.xml"
    QString name;
    QByteArray bytes;
};

// Throws an Error for more than the format can hold.
QByteArray stored(const std::vector<Entry>& entries);
quint32 crc32(QByteArrayView bytes);

} // namespace orvane::Zip

// The members of a document that is a ZIP archive. What cannot be read counts as missing.
#pragma once

#include "formats/Zip64Archive.h"

#include <QFile>

namespace orvane {

class ZipReader {
public:
    // Nothing when it is no archive or an empty one.
    static std::optional<ZipReader> open(const QString& path);
    static std::optional<ZipReader> open(QByteArray data);

    // In the order of the archive's list.
    std::vector<QString> names() const;
    bool has(const QString& name) const { return m_archive.find(name); }
    std::optional<QByteArray> data(const QString& name) const;
    // A member of any size in pieces, until `take` returns false or the member is damaged; false when nothing was read.
    bool stream(const QString& name, const std::function<bool(QByteArrayView piece)>& take) const;

private:
    ZipReader(Zip64Archive archive, std::shared_ptr<QFile> file)
        : m_archive(std::move(archive)), m_file(std::move(file)) {}

    Zip64Archive m_archive;
    // Its bytes are mapped, not copied.
    std::shared_ptr<QFile> m_file;
};

} // namespace orvane

#include "formats/ZipReader.h"

namespace orvane {

std::optional<ZipReader> ZipReader::open(const QString& path) {
    auto file = std::make_shared<QFile>(path);
    if (!file->open(QFile::ReadOnly)) return {};
    auto* bytes = file->map(0, file->size());
    if (!bytes) return {};
    auto reader = open(QByteArray::fromRawData(reinterpret_cast<const char*>(bytes), file->size()));
    if (reader) reader->m_file = file;
    return reader;
}

std::optional<ZipReader> ZipReader::open(QByteArray data) {
    try {
        Zip64Archive archive(std::move(data));
        if (archive.entries().empty()) return {};
        return ZipReader(std::move(archive), nullptr);
    } catch (const Zip64Archive::ZipError&) {
        return {};
    }
}

std::vector<QString> ZipReader::names() const {
    std::vector<QString> names;
    for (const auto& entry : m_archive.entries()) names.push_back(entry.name);
    return names;
}

std::optional<QByteArray> ZipReader::data(const QString& name) const {
    try {
        return m_archive.read(name);
    } catch (const Zip64Archive::ZipError&) {
        return {};
    }
}

bool ZipReader::stream(const QString& name, const std::function<bool(QByteArrayView)>& take) const {
    auto* entry = m_archive.find(name);
    if (!entry) return false;
    bool any = false;
    try {
        m_archive.stream(*entry, [&](QByteArrayView piece) {
            any = true;
            return take(piece);
        });
    } catch (const Zip64Archive::ZipError&) {
        return any;
    }
    return true;
}

} // namespace orvane

// A ZIP archive held in memory: which members it has, and their bytes. It trusts only the list at the archive's end,
// reads nothing outside the bytes it was given, and unpacks no more than its limits allow.
//
//     Zip64Archive archive(bytes);                            // throws a ZipError
//     auto text = archive.read("word/document.xml");          // nothing when there is no such member
#pragma once

#include "base/Error.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace orvane {

class Zip64Archive {
public:
    struct Entry {
        QString name;
        quint16 method = 0;
        quint64 compressedSize = 0;
        quint64 uncompressedSize = 0;
        // From the archive's first byte.
        quint64 localHeaderOffset = 0;
        bool operator==(const Entry&) const = default;
    };

    class ZipError : public Error {
    public:
        enum class Kind { invalidArchive, truncatedEntry, decompressionFailed, unsupportedCompression };
        explicit ZipError(Kind kind, quint16 method = 0);
        Kind kind;
        // The unsupported compression method.
        quint16 method;
    };

    static constexpr quint64 maxEntries = 10'000;
    static constexpr quint64 maxEntryUncompressedBytes = 32 << 20;
    // The most that one archive may unpack in all. Members can share their bytes, so that a small file holds a lot.
    static constexpr qint64 maxUncompressedBytes = 1 << 30;

    // Keeps the bytes. Memory-mapped ones must outlive the archive.
    explicit Zip64Archive(QByteArray data);

    // In the order of the archive's own list.
    const std::vector<Entry>& entries() const { return m_entries; }
    // The first with exactly this name.
    const Entry* find(const QString& name) const;

    std::optional<QByteArray> read(const QString& name) const;
    QByteArray extract(const Entry& entry) const;
    // A member of any size, piece by piece, until `take` returns false.
    void stream(const Entry& entry, const std::function<bool(QByteArrayView piece)>& take) const;

private:
    QByteArrayView packed(const Entry& entry) const;

    QByteArray m_data;
    std::vector<Entry> m_entries;
    std::shared_ptr<std::atomic<qint64>> m_left = std::make_shared<std::atomic<qint64>>(maxUncompressedBytes);
};

} // namespace orvane

/*
 * Builds a ZIP archive in memory. stored() writes each entry as a header, its name and its
 * unchanged bytes, and collects a second header for the directory, which follows all entries. A
 * closing record tells where the directory begins. The fixed time makes the result depend on the
 * entries alone.
 */
#include "documents/Zip.h"

#include "base/Error.h"

#include <QtEndian>

#include <zlib.h>

namespace orvane {

namespace {

constexpr quint32 localSignature = 0x04034B50;
constexpr quint32 centralSignature = 0x02014B50;
constexpr quint32 endSignature = 0x06054B50;
// The version needed to open the archive. Any program of the last thirty years has it.
constexpr quint16 version = 20;
constexpr quint16 namesAreUtf8 = 0x0800;
// Midnight of 1 January 1980, the earliest time in the format.
constexpr quint16 time = 0, date = 0x0021;
constexpr qsizetype mostEntries = 0xFFFF, mostBytes = 0xFFFFFFFF;

template <class Number>
void add(QByteArray& bytes, Number number) {
    // The format stores the lowest byte first, so localSignature becomes 50 4B 03 04, which begins
    // with "PK".
    number = qToLittleEndian(number);
    bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
}

// The type of each argument decides how many bytes it takes, so a plain 0 would write four where
// u16(0) writes two. They are written from left to right.
template <class... Numbers>
QByteArray fields(Numbers... numbers) {
    QByteArray bytes;
    (add(bytes, numbers), ...);
    return bytes;
}

quint16 u16(qsizetype number) { return quint16(number); }
quint32 u32(qsizetype number) { return quint32(number); }

} // namespace

quint32 Zip::crc32(QByteArrayView bytes) {
    return quint32(::crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), size_t(bytes.size())));
}

QByteArray Zip::stored(const std::vector<Entry>& entries) {
    QByteArray archive, directory;
    for (const auto& entry : entries) {
        auto name = entry.name.toUtf8();
        // Taken before the entry is added, as the directory needs the place where its header
        // begins. Numbers that are too large are cut here, but the check below throws before they
        // can be returned.
        auto offset = u32(archive.size()), size = u32(entry.bytes.size());
        // The fields that both headers share.
        auto about = fields(version, namesAreUtf8, u16(0), time, date, crc32(entry.bytes), size, size,
                            u16(name.size()), u16(0));
        archive += fields(localSignature) + about + name + entry.bytes;
        // Must list the entries with the same shared fields as their own headers; only the offset
        // leads back to the data.
        directory +=
            fields(centralSignature, version) + about + fields(u16(0), u16(0), u16(0), u32(0), offset) + name;
        if (name.size() > 0xFFFF || archive.size() + directory.size() > mostBytes)
            throw Error("The document is too large to be written.");
    }
    if (qsizetype(entries.size()) > mostEntries) throw Error("The document has too many parts.");
    auto count = u16(qsizetype(entries.size()));
    // The directory begins where the entries end, so the size of the archive is also its offset.
    return archive + directory
           + fields(endSignature, u16(0), u16(0), count, count, u32(directory.size()), u32(archive.size()),
                    u16(0));
}

} // namespace orvane

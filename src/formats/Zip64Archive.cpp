#include "formats/Zip64Archive.h"

#include "formats/LittleEndian.h"

#include <algorithm>
#include <array>

#include <zlib.h>

namespace orvane {

namespace {

using ZipError = Zip64Archive::ZipError;
using Kind = ZipError::Kind;

constexpr quint32 endSignature = 0x06054B50;
constexpr quint32 locatorSignature = 0x07064B50;
constexpr quint32 end64Signature = 0x06064B50;
constexpr quint32 centralSignature = 0x02014B50;
constexpr quint32 localSignature = 0x04034B50;

// Marks a value that is too large for its field: it is in the matching 64-bit field.
constexpr quint32 elsewhere = 0xFFFFFFFF;

constexpr qsizetype endSize = 22;
constexpr qsizetype locatorSize = 20;
constexpr qsizetype end64Size = 56;
constexpr qsizetype centralSize = 46;
constexpr qsizetype localSize = 30;

// Whether the data has `size` bytes at the offset, however large either claims to be.
bool holds(QByteArrayView data, quint64 offset, quint64 size) {
    quint64 all = data.size();
    return offset <= all && size <= all - offset;
}

struct Directory {
    quint64 count = 0;
    quint64 offset = 0;
};

// The record at the archive's end, which only a comment may follow.
Directory directory(QByteArrayView data) {
    if (data.size() < endSize) throw ZipError(Kind::invalidArchive);
    LittleEndian bytes(data);
    auto end = data.size() - endSize;
    auto first = std::max<qsizetype>(0, end - 0xFFFF);
    while (end >= first && bytes.u32(end) != endSignature) --end;
    if (end < first) throw ZipError(Kind::invalidArchive);

    Directory directory{bytes.u16(end + 10), bytes.u32(end + 16)};
    if (end >= locatorSize && bytes.u32(end - locatorSize) == locatorSignature) {
        auto offset = bytes.u64(end - locatorSize + 8);
        if (!holds(data, offset, end64Size) || bytes.u32(qint64(offset)) != end64Signature)
            throw ZipError(Kind::invalidArchive);
        if (directory.count == 0xFFFF) directory.count = bytes.u64(qint64(offset) + 32);
        if (directory.offset == elsewhere) directory.offset = bytes.u64(qint64(offset) + 48);
    }
    if (directory.count > Zip64Archive::maxEntries || !holds(data, directory.offset, 0))
        throw ZipError(Kind::invalidArchive);
    return directory;
}

// Takes the values that did not fit into 32 bits from the extra field that holds them, in its fixed order.
void readLargeValues(Zip64Archive::Entry& entry, QByteArrayView extra) {
    std::array<quint64*, 3> values{&entry.uncompressedSize, &entry.compressedSize, &entry.localHeaderOffset};
    auto last = std::remove_if(values.begin(), values.end(), [](auto* value) { return *value != elsewhere; });
    if (last == values.begin()) return;
    while (extra.size() >= 4) {
        auto id = LittleEndian(extra).u16(0), size = LittleEndian(extra).u16(2);
        extra = extra.sliced(4);
        if (size > extra.size()) return;
        if (id == 0x0001) {
            auto field = extra.first(size);
            for (auto value = values.begin(); value != last && field.size() >= 8; ++value) {
                **value = LittleEndian(field).u64(0);
                field = field.sliced(8);
            }
            return;
        }
        extra = extra.sliced(size);
    }
}

class Inflater {
public:
    Inflater() {
        if (inflateInit2(&m_stream, -MAX_WBITS) != Z_OK) throw ZipError(Kind::decompressionFailed);
    }
    Inflater(const Inflater&) = delete;
    ~Inflater() { inflateEnd(&m_stream); }

    template <class Take>
    void run(QByteArrayView packed, Take take) {
        std::array<char, 65'536> window;
        for (int state = Z_OK; state != Z_STREAM_END;) {
            if (m_stream.avail_in == 0 && !packed.isEmpty()) {
                auto piece = packed.first(std::min<qsizetype>(packed.size(), 1 << 30));
                m_stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(piece.data()));
                m_stream.avail_in = uInt(piece.size());
                packed = packed.sliced(piece.size());
            }
            m_stream.next_out = reinterpret_cast<Bytef*>(window.data());
            m_stream.avail_out = uInt(window.size());
            state = inflate(&m_stream, Z_NO_FLUSH);
            // "No progress" while bytes are missing means that the member was cut off.
            if (state != Z_OK && state != Z_STREAM_END) throw ZipError(Kind::decompressionFailed);
            if (!take(QByteArrayView(window.data(), qsizetype(window.size() - m_stream.avail_out)))) return;
        }
    }

private:
    z_stream m_stream{};
};

QString sentence(Kind kind, quint16 method) {
    switch (kind) {
    case Kind::invalidArchive:
        return "This is no ZIP archive, or a damaged one.";
    case Kind::truncatedEntry:
        return "A member of the archive is cut off.";
    case Kind::decompressionFailed:
        return "A member of the archive is damaged or too large.";
    case Kind::unsupportedCompression:
        return "A member of the archive is packed in a way that cannot be read: " + QString::number(method)
               + ".";
    }
    return {};
}

} // namespace

Zip64Archive::ZipError::ZipError(Kind kind, quint16 method)
    : Error("zip", int(kind), sentence(kind, method)), kind(kind), method(method) {}

Zip64Archive::Zip64Archive(QByteArray data) : m_data(std::move(data)) {
    QByteArrayView bytes(m_data);
    auto [count, offset] = directory(bytes);
    m_entries.reserve(std::min<quint64>(count, 8'192));
    for (quint64 i = 0; i < count; ++i) {
        if (!holds(bytes, offset, centralSize)) throw ZipError(Kind::invalidArchive);
        auto header = bytes.sliced(qsizetype(offset));
        LittleEndian fields(header);
        if (fields.u32(0) != centralSignature) throw ZipError(Kind::invalidArchive);
        qsizetype name = fields.u16(28), extra = fields.u16(30), comment = fields.u16(32);
        auto size = centralSize + name + extra + comment;
        if (size > header.size()) throw ZipError(Kind::truncatedEntry);

        Entry entry{.name = QString::fromUtf8(header.sliced(centralSize, name)),
                    .method = fields.u16(10),
                    .compressedSize = fields.u32(20),
                    .uncompressedSize = fields.u32(24),
                    .localHeaderOffset = fields.u32(42)};
        readLargeValues(entry, header.sliced(centralSize + name, extra));
        m_entries.push_back(std::move(entry));
        offset += size;
    }
}

const Zip64Archive::Entry* Zip64Archive::find(const QString& name) const {
    auto entry = std::ranges::find(m_entries, name, &Entry::name);
    return entry == m_entries.end() ? nullptr : &*entry;
}

std::optional<QByteArray> Zip64Archive::read(const QString& name) const {
    auto* entry = find(name);
    return entry ? std::optional(extract(*entry)) : std::nullopt;
}

QByteArrayView Zip64Archive::packed(const Entry& entry) const {
    QByteArrayView bytes(m_data);
    if (!holds(bytes, entry.localHeaderOffset, localSize)) throw ZipError(Kind::truncatedEntry);
    auto header = bytes.sliced(qsizetype(entry.localHeaderOffset));
    LittleEndian fields(header);
    if (fields.u32(0) != localSignature) throw ZipError(Kind::truncatedEntry);
    quint64 start = localSize + fields.u16(26) + fields.u16(28);
    if (!holds(header, start, entry.compressedSize)) throw ZipError(Kind::truncatedEntry);
    return header.sliced(qsizetype(start), qsizetype(entry.compressedSize));
}

QByteArray Zip64Archive::extract(const Entry& entry) const {
    auto size = entry.method == 0 ? entry.compressedSize : entry.uncompressedSize;
    if (size > maxEntryUncompressedBytes) throw ZipError(Kind::decompressionFailed);
    QByteArray all;
    // Nothing is packed to less than a thousandth.
    all.reserve(qsizetype(std::min(size, quint64(packed(entry).size()) * 1100)));
    stream(entry, [&](QByteArrayView piece) {
        if (quint64(all.size() + piece.size()) > maxEntryUncompressedBytes)
            throw ZipError(Kind::decompressionFailed);
        all.append(piece);
        return true;
    });
    return all;
}

void Zip64Archive::stream(const Entry& entry, const std::function<bool(QByteArrayView)>& take) const {
    auto bytes = packed(entry);
    auto counted = [&](QByteArrayView piece) {
        if ((*m_left -= piece.size()) < 0) throw ZipError(Kind::decompressionFailed);
        return take(piece);
    };
    if (entry.method == 0) {
        counted(bytes);
    } else if (entry.method != 8) {
        throw ZipError(Kind::unsupportedCompression, entry.method);
    } else if (!bytes.isEmpty()) {
        Inflater().run(bytes, counted);
    }
}

} // namespace orvane

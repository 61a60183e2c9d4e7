/*
 * Reads streams out of a container that is divided into sectors of equal size. open() checks the
 * header, then loads the table of chains, the list of entries and the small sectors, in this
 * order, since each step follows chains found by the one before. stream() looks up an entry by
 * name and joins its sectors. The object keeps a view of the file and copies only the tables and
 * the small sectors.
 */
#include "formats/CompoundFile.h"

#include "formats/LittleEndian.h"

#include <algorithm>

namespace orvane {

namespace {

// Larger sector numbers have other meanings: a chain's end, a free sector.
constexpr quint32 lastSector = 0xFFFFFFFA;
constexpr qsizetype headerSize = 512;
constexpr qsizetype entrySize = 128;

void append(std::vector<quint32>& numbers, QByteArrayView bytes) {
    for (qsizetype at = 0; at + 4 <= bytes.size(); at += 4) numbers.push_back(LittleEndian(bytes).u32(at));
}

} // namespace

std::optional<CompoundFile> CompoundFile::open(QByteArrayView file) {
    if (file.size() < headerSize || !file.startsWith("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1")) return {};
    LittleEndian header(file);
    auto sectorBits = header.u16(30), smallBits = header.u16(32);
    // The sizes are powers of two: 9 and 6 bits give sectors of 512 and 64 bytes. With at least 7
    // bits, a sector holds a whole entry, and the list below has room for its last number.
    if (sectorBits < 7 || sectorBits > 16 || smallBits < 4 || smallBits >= sectorBits) return {};
    CompoundFile compound;
    compound.m_file = file;
    compound.m_sectorSize = qsizetype(1) << sectorBits;
    compound.m_smallSize = qsizetype(1) << smallBits;
    compound.m_smallBelow = header.u32(56);

    // The sectors that hold the chains are listed in the header, and the rest in a chain of their own.
    std::vector<quint32> tables;
    // The rest of the header, 436 bytes, holds the first 109 numbers.
    append(tables, file.sliced(76, headerSize - 76));
    auto most = size_t(file.size() / compound.m_sectorSize);
    // The last number in each list leads to the next list. Each turn adds at least 31 numbers, so
    // the limit also ends a list that leads back to itself.
    for (auto more = header.u32(68); more <= lastSector && tables.size() < most;) {
        auto list = compound.sector(more);
        if (list.isEmpty()) break;
        append(tables, list.chopped(4));
        more = LittleEndian(list).u32(list.size() - 4);
    }
    // Joined in the order of the list, because a position in m_next is the number of a sector.
    // Unused places in the list hold larger numbers and are skipped.
    for (auto table : tables) {
        if (table <= lastSector) append(compound.m_next, compound.sector(table));
    }

    auto entries = compound.chain(header.u32(48));
    for (qsizetype at = 0; at + entrySize <= entries.size(); at += entrySize) {
        LittleEndian entry(QByteArrayView(entries).sliced(at, entrySize));
        Entry read{.start = entry.u32(116), .size = entry.u32(120)};
        // The length includes the closing zero.
        auto length = std::clamp(entry.u16(64) / 2 - 1, 0, 31);
        // "WordDocument" has 26 bytes with its closing zero: 26 / 2 - 1 = 12 characters. A length
        // of 0 gives an empty name.
        for (int i = 0; i < length; ++i) read.name += QChar(entry.u16(2 * i));
        compound.m_entries.push_back(read);
    }
    if (compound.m_entries.empty()) return {};
    // The first entry is the root, whose stream consists of all small sectors. It lies in normal
    // sectors itself, so chain() can read it.
    compound.m_smallSectors = compound.chain(compound.m_entries.front().start);
    append(compound.m_nextSmall, compound.chain(header.u32(60)));
    return compound;
}

QByteArrayView CompoundFile::sector(quint32 number) const {
    // The header takes the place of one sector, so with 512 bytes sector 0 begins at 512. The
    // number is widened before the addition, as it could overflow in 32 bits. A sector cut off by
    // the end of the file counts as missing.
    auto start = (qsizetype(number) + 1) * m_sectorSize;
    return start + m_sectorSize <= m_file.size() ? m_file.sliced(start, m_sectorSize) : QByteArrayView();
}

// A damaged chain may lead out of the file, or in circles.
QByteArray CompoundFile::chain(quint32 start) const {
    QByteArray bytes;
    // The mark for a chain's end is larger than any position in m_next and so ends the loop. In a
    // circle, the size of the file does.
    for (auto each = start; each < m_next.size() && bytes.size() < m_file.size(); each = m_next[each]) {
        auto piece = sector(each);
        if (piece.isEmpty()) break;
        bytes += piece;
    }
    return bytes;
}

std::optional<QByteArray> CompoundFile::stream(const QString& name) const {
    auto entry = std::ranges::find(m_entries, name, &Entry::name);
    if (entry == m_entries.end()) return {};
    QByteArray bytes;
    // Decides which table the start belongs to: the same number means another place among the
    // small sectors.
    if (entry->size >= m_smallBelow) {
        bytes = chain(entry->start);
    } else {
        for (auto each = entry->start; each < m_nextSmall.size() && bytes.size() < entry->size;
             each = m_nextSmall[each]) {
            auto piece = m_smallSectors.mid(qsizetype(each) * m_smallSize, m_smallSize);
            if (piece.isEmpty()) break;
            bytes += piece;
        }
    }
    // Sectors are filled up at the end: 100 bytes in small sectors of 64 arrive as 128. If the
    // chain broke off early, the stream stays shorter than its entry says.
    bytes.truncate(entry->size);
    return bytes;
}

} // namespace orvane

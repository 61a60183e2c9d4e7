#include "formats/OldWord.h"

#include "formats/CompoundFile.h"
#include "formats/LittleEndian.h"
#include "formats/XMLText.h"

#include <QStringDecoder>

#include <algorithm>
#include <map>

namespace orvane {

namespace {

// Ranges of the file, by their ends.
class Ranges {
public:
    void add(quint32 start, quint32 end) { m_starts[end] = start; }
    bool contains(quint32 place) const {
        auto range = m_starts.upper_bound(place);
        return range != m_starts.end() && range->second <= place;
    }

private:
    std::map<quint32, quint32> m_starts;
};

// Properties: text deleted while changes were tracked, hidden text, a paragraph in a table, the mark at a row's end.
constexpr quint16 isDeleted = 0x0800, isUnseen = 0x083C, isInTable = 0x2416, endsRow = 0x2417;

// Whether a list of properties switches one on.
bool has(const LittleEndian& bytes, qint64 at, qint64 end, quint16 wanted) {
    while (at + 2 < end) {
        auto property = bytes.u16(at);
        at += 2;
        if (property == wanted) return bytes.u8(at) != 0;
        static constexpr int sizes[] = {1, 1, 2, 4, 2, 2, 0, 3};
        auto size = sizes[property >> 13];
        // The length comes with the property. It takes two bytes for a table's columns, and one for all others.
        if (size == 0) size = property == 0xD608 ? bytes.u16(at) + 1 : bytes.u8(at) + 1;
        at += size;
    }
    return false;
}

class Document {
public:
    Document(QByteArrayView text, QByteArrayView table) : m_text(text), m_table(table) {
        readProperties(250, false, isDeleted, m_deleted);
        readProperties(250, false, isUnseen, m_deleted);
        readProperties(258, true, isInTable, m_inTable);
        readProperties(258, true, endsRow, m_rowEnds);
    }

    QString read() {
        // How many characters each part has, in the order in which they follow one another: text, notes, headers,
        // macros, comments, notes at the end, text boxes.
        const std::pair<int, bool> parts[] = {{76, true},  {80, true}, {84, false}, {88, false},
                                              {92, false}, {96, true}, {100, true}};
        qint64 start = 0;
        for (auto [place, isText] : parts) {
            auto end = start + m_text.u32(place);
            if (isText) readPart(start, end);
            start = end;
        }
        return QString::fromStdString(XMLText::withTidyCells(m_read.toStdString())).trimmed();
    }

private:
    // Properties are on pages of 512 bytes. `place`: where the header tells which pages.
    void readProperties(int place, bool ofParagraphs, quint16 wanted, Ranges& found) {
        auto start = qint64(m_text.u32(place)), size = qint64(m_text.u32(place + 4));
        auto pages = std::max<qint64>(0, (size - 4) / 8);
        pages = std::min(pages, m_text.size() / 512);
        for (qint64 i = 0; i < pages; ++i) {
            auto page = 512 * qint64(m_table.u32(start + 4 * (pages + 1) + 4 * i));
            auto count = m_text.u8(page + 511);
            for (int run = 0; run < count; ++run) {
                auto offset = m_text.u8(page + 4 * (count + 1) + run * (ofParagraphs ? 13 : 1));
                if (offset == 0) continue;
                auto list = page + 2 * offset;
                qint64 length = m_text.u8(list++);
                if (ofParagraphs) {
                    length = length == 0 ? 2 * m_text.u8(list++) : 2 * length - 1;
                    // Begins with the paragraph's style.
                    list += 2;
                    length -= 2;
                }
                if (has(m_text, list, list + length, wanted))
                    found.add(m_text.u32(page + 4 * run), m_text.u32(page + 4 * run + 4));
            }
        }
    }

    // The text is stored in pieces, as editing left them.
    void readPart(qint64 start, qint64 end) {
        auto list = qint64(m_text.u32(418)), listEnd = list + m_text.u32(422);
        while (list < listEnd && m_table.u8(list) == 1) list += 3 + m_table.u16(list + 1);
        if (m_table.u8(list) != 2) return;
        auto count = std::min<qint64>((qint64(m_table.u32(list + 1)) - 4) / 12, m_table.size() / 12);
        auto places = list + 5, pieces = places + 4 * (count + 1);
        for (qint64 i = 0; i < count; ++i) {
            auto from = std::max<qint64>(start, m_table.u32(places + 4 * i));
            auto to = std::min<qint64>(end, m_table.u32(places + 4 * i + 4));
            if (from >= to) continue;
            auto offset = m_table.u32(pieces + 8 * i + 2);
            bool isNarrow = offset & 0x40000000;
            offset &= 0x3FFFFFFF;
            auto skipped = from - m_table.u32(places + 4 * i);
            readPiece(isNarrow ? offset / 2 + skipped : offset + 2 * skipped, to - from, isNarrow);
        }
        m_read += '\n';
    }

    void readPiece(qint64 at, qint64 count, bool isNarrow) {
        auto size = isNarrow ? 1 : 2;
        auto bytes = m_text.slice(at, count * size);
        QString text =
            QStringDecoder(isNarrow ? "windows-1252" : "UTF-16LE", QStringDecoder::Flag::Stateless)(bytes);
        for (qsizetype i = 0; i < text.size(); ++i) {
            auto place = quint32(at + i * size);
            if (!m_deleted.contains(place)) readCharacter(text[i], place);
        }
    }

    void readCharacter(QChar c, quint32 place) {
        // A field holds its command, a separator, and the text that it shows.
        if (c == u'\x13') ++m_commands;
        if (c == u'\x14' || (c == u'\x15' && m_commands > 0)) m_commands = std::max(0, m_commands - 1);
        if (m_commands > 0) return;
        switch (c.unicode()) {
        case 0x07:
            m_read += m_rowEnds.contains(place) ? "\n" : " | ";
            return;
        case 0x0D:
            // The paragraphs of a cell share its line.
            m_read += m_inTable.contains(place) ? ' ' : '\n';
            return;
        case 0x0B:
        case 0x0C:
            m_read += '\n';
            return;
        case 0x1E:
            m_read += '-';
            return;
        default:
            if (c >= u' ' || c == u'\t') m_read += c;
        }
    }

    const LittleEndian m_text, m_table;
    Ranges m_deleted, m_inTable, m_rowEnds;
    QString m_read;
    int m_commands = 0;
};

} // namespace

std::optional<QString> OldWord::read(QByteArrayView file) {
    auto compound = CompoundFile::open(file);
    auto text = compound ? compound->stream("WordDocument") : std::nullopt;
    if (!text) return {};
    LittleEndian header(*text);
    bool isEncrypted = header.u16(10) & 0x0100;
    if (header.u16(0) != 0xA5EC || isEncrypted) return {};
    auto table = compound->stream(header.u16(10) & 0x0200 ? "1Table" : "0Table");
    if (!table) return {};
    return Document(*text, *table).read();
}

} // namespace orvane

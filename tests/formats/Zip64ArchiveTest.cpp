/*
 * Builds archives in memory, byte by byte, and checks what Zip64Archive makes of them. The layout
 * comes from fields(), which archive() uses for the members, the list that points back to them and
 * the closing record; a test can swap that record or overwrite single bytes by their offset.
 * Errors are compared by kind through failure(). The offsets in the tests follow from the header
 * sizes here: 30 bytes before a member's name, 46 before a name in the list.
 */
#include "formats/Zip64Archive.h"

#include <gtest/gtest.h>

#include <QtEndian>

#include <zlib.h>

namespace orvane {

using Kind = Zip64Archive::ZipError::Kind;

namespace {

// Each number is written little-endian at the width of its own type, so the argument types are the
// layout: quint16(1) gives 01 00, while a bare 1 would take four bytes and shift what follows.
template <class... Numbers>
QByteArray fields(Numbers... numbers) {
    QByteArray bytes;
    auto add = [&](auto number) {
        number = qToLittleEndian(number);
        bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
    };
    (add(numbers), ...);
    return bytes;
}

struct Member {
    QByteArray name;
    QByteArray bytes;
    // 0 stores the bytes as they are and 8 deflates them. Another value only goes into the
    // headers, with the bytes left unpacked.
    quint16 method = 0;
    // As the list at the end declares it; absent: the truth.
    std::optional<quint32> declaredSize;
    // Written to the list only; the header in front of the member states a length of zero for it.
    QByteArray extra;
};

QByteArray deflated(const QByteArray& bytes) {
    z_stream stream{};
    // Negative window bits give a raw deflate stream without zlib's header and checksum, which is
    // the form an archive holds.
    deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 9, Z_DEFAULT_STRATEGY);
    // Room for the worst case, so that the single call with Z_FINISH can complete the stream.
    QByteArray packed(qsizetype(deflateBound(&stream, uLong(bytes.size()))), 0);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = uInt(bytes.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = uInt(packed.size());
    deflate(&stream, Z_FINISH);
    packed.truncate(qsizetype(stream.total_out));
    deflateEnd(&stream);
    return packed;
}

constexpr quint16 none = 0;
constexpr quint32 nothing = 0;

// The members without what the reader passes over, then their list. `end`: the record behind it.
QByteArray archive(const std::vector<Member>& members,
                   std::function<QByteArray(quint16 count, quint32 offset)> end = {}) {
    QByteArray all, list;
    for (const auto& [name, bytes, method, declared, extra] : members) {
        auto packed = method == 8 ? deflated(bytes) : bytes;
        // Taken before the header is added, so it is the position of the member's signature, which
        // the list must state.
        auto offset = quint32(all.size());
        // Sizes of zero, as programs write them that do not know the end yet.
        all += fields(quint32(0x04034B50), none, none, method, none, none, nothing, nothing, nothing,
                      quint16(name.size()), none)
               + name + packed;
        list += fields(quint32(0x02014B50), none, none, none, method, none, none, nothing,
                       quint32(packed.size()), declared.value_or(quint32(bytes.size())), quint16(name.size()),
                       quint16(extra.size()), none, none, none, nothing, offset)
                + name + extra;
    }
    auto offset = quint32(all.size());
    auto count = quint16(members.size());
    // 22 bytes, the last two being the comment's length. It is zero even in the test that puts
    // spaces behind the record.
    auto record = fields(quint32(0x06054B50), none, none, count, count, quint32(list.size()), offset, none);
    return all + list + (end ? end(count, offset) : record);
}

// The kind of error, or nothing.
std::optional<Kind> failure(const std::function<void()>& act) {
    // Only a ZipError becomes a value. Another exception passes through and fails the test.
    try {
        act();
        return {};
    } catch (const Zip64Archive::ZipError& error) {
        return error.kind;
    }
}

} // namespace

TEST(Zip64ArchiveTest, GivesTheMembers) {
    const QByteArray text = QByteArray("Xin chào ").repeated(20'000);
    Zip64Archive zip(archive({{"a.txt", "first"}, {"b/c.xml", text, 8}, {"a.txt", "second"}}));
    ASSERT_EQ(zip.entries().size(), 3u);
    // Two members share this name. Both count as entries, and reading by name gives the first.
    EXPECT_EQ(zip.read("a.txt"), "first");
    EXPECT_EQ(zip.read("b/c.xml"), text);
    // Case matters in names, and a missing member is an empty result, not an error.
    EXPECT_EQ(zip.read("A.txt"), std::nullopt);

    EXPECT_TRUE(Zip64Archive(archive({})).entries().empty());
    // 65,535 is the longest comment that a 16-bit length can state, so the record must be found
    // even this far from the end.
    EXPECT_EQ(Zip64Archive(archive({{"x", "y"}}) + QByteArray(65'535, ' ')).read("x"), "y")
        << "before a comment";
}

// 0xFFFFFFFF as the declared size sends the reader to the extra field. There it must step over the
// block 0x7777 with its two bytes to reach block 1, whose eight bytes hold the real size, 5.
TEST(Zip64ArchiveTest, ReadsLargeNumbersWhereTheyStand) {
    // The size of the list's only member, and then the record that an archive of many members has.
    auto extra = fields(quint16(0x7777), quint16(2), quint16(9), quint16(1), quint16(8), quint64(5));
    auto end = [](quint16 count, quint32 offset) {
        // Where the 64-bit record begins: behind the one list entry with its 46 fixed bytes, 1 for
        // the name and 18 for the extra field.
        auto start = offset + 46 + 1 + 18;
        // 44 counts the bytes that follow this size field. The list's own size stays zero, so the
        // member has to be found from the count and the offset.
        return fields(quint32(0x06064B50), quint64(44), none, none, nothing, nothing, quint64(count),
                      quint64(count), quint64(0), quint64(offset))
               + fields(quint32(0x07064B50), nothing, quint64(start), quint32(1))
               + fields(quint32(0x06054B50), none, none, quint16(0xFFFF), quint16(0xFFFF), nothing,
                        quint32(0xFFFFFFFF), none);
    };
    auto bytes = archive({{"x", "hello", 0, 0xFFFFFFFF, extra}}, end);
    Zip64Archive zip(bytes);
    EXPECT_EQ(zip.entries().at(0).uncompressedSize, 5u);
    EXPECT_EQ(zip.read("x"), "hello");
    // Four bytes replace four, so no offset moves. Without this signature the 64-bit record is not
    // found, and 0xFFFF counts as a real number of members.
    bytes.replace(fields(quint32(0x07064B50)), "none");
    EXPECT_EQ(failure([&] { Zip64Archive damaged(bytes); }), Kind::invalidArchive)
        << "65,535 members are too many";
}

TEST(Zip64ArchiveTest, RefusesWhatIsDamagedOrTooMuch) {
    constexpr qsizetype most = Zip64Archive::maxEntryUncompressedBytes;
    // Opening and reading both happen inside failure(), so the kind can come from either step.
    auto read = [](const QByteArray& bytes) { return failure([&] { Zip64Archive(bytes).read("x"); }); };
    EXPECT_EQ(read(""), Kind::invalidArchive);
    EXPECT_EQ(read(archive({{"x", "y"}}).chopped(1)), Kind::invalidArchive);
    EXPECT_EQ(read(archive({{"x", "y", 12}})), Kind::unsupportedCompression);
    EXPECT_EQ(read(archive({{"x", QByteArray(most, 'a')}})), std::nullopt);
    EXPECT_EQ(read(archive({{"x", QByteArray(most + 1, 'a')}})), Kind::decompressionFailed);
    // The list declares 5 bytes but the stream unpacks to one more than the limit. A small
    // declared size must not get it through.
    EXPECT_EQ(read(archive({{"x", QByteArray(most + 1, 'a'), 8, 5}})), Kind::decompressionFailed)
        << "it lied";
    auto cutOff = archive({{"x", "hello hello", 8}});
    // The data starts at 31, after 30 header bytes and the name "x"; this spoils the fifth byte of
    // the deflate stream.
    cutOff[31 + 4] = '\xFF';
    EXPECT_EQ(read(cutOff), Kind::decompressionFailed);
    // Its data would reach past the end.
    auto beyond = archive({{"x", "y"}});
    // The member takes 30 + 1 + 1 = 32 bytes, so the list starts at 32, and the packed size stands
    // 20 bytes into its entry.
    beyond.replace(32 + 20, 4, fields(quint32(5000)));
    EXPECT_EQ(read(beyond), Kind::truncatedEntry);

    // One member above the limit; with one taken away, 10,000 are still accepted.
    std::vector<Member> many(10'001, {"x", "y"});
    EXPECT_EQ(read(archive(many)), Kind::invalidArchive);
    many.pop_back();
    EXPECT_EQ(read(archive(many)), std::nullopt);
}

// A few kilobytes can hold terabytes when each member unpacks to the most that one may have.
TEST(Zip64ArchiveTest, UnpacksOnlySoMuchInAll) {
    Zip64Archive zip(archive({{"x", QByteArray(qsizetype(Zip64Archive::maxEntryUncompressedBytes), 'a')}}));
    int times = 0;
    auto error = failure([&] {
        // The count rises only after a read returns, so 32 reads succeed and the 33rd throws. The
        // sum is kept by the archive object across reads, even of the same member.
        for (; times < 100; ++times) zip.read("x");
    });
    EXPECT_EQ(error, Kind::decompressionFailed);
    EXPECT_EQ(times, 32);
}

} // namespace orvane

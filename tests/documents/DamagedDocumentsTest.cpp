// Documents that are cut off, changed at random or made to do harm. Here they run in the test itself: a crash ends it. For
// a long search: ORVANE_MUTATIONS=10000 build/bin/documents-tests --gtest_filter='Damaged*'
#include "base/HTMLText.h"
#include "documents/Zip.h"
#include "formats/CSV.h"
#include "formats/Office.h"
#include "formats/OldWord.h"
#include "formats/RichText.h"
#include "formats/ZipReader.h"

#include "base/Files.h"
#include "support/TemporaryFolder.h"

#include <QElapsedTimer>
#include <QRandomGenerator>

#include <gtest/gtest.h>

namespace orvane {

namespace {

// Makes one to five changes in a row, each on the result of the one before. All choices come from
// the given generator, so the same seed and bytes give the same damage.
QByteArray mutated(QByteArray bytes, QRandomGenerator& random) {
    if (bytes.isEmpty()) return bytes;
    // Removing or cutting can leave nothing, and then there is no place left to choose, so the
    // loop ends early.
    for (int change = random.bounded(1, 6); change > 0 && !bytes.isEmpty(); --change) {
        auto at = random.bounded(int(bytes.size()));
        // Kept within the bytes: at place 95 of 100, at most 5 are touched.
        auto size = std::min<qsizetype>(random.bounded(1, 64), bytes.size() - at);
        switch (random.bounded(6)) {
        case 0:
            bytes[at] = char(random.bounded(256));
            break;
        // The length of 4 is given because the second literal begins with zeros, and without it
        // the text would end at the first. Four bytes are written even where fewer are replaced,
        // so the file may grow by up to three.
        case 1:
            // Where a number stands: its largest, and one too many.
            bytes.replace(at, std::min<qsizetype>(4, size),
                          QByteArray(random.bounded(2) ? "\xFF\xFF\xFF\xFF" : "\0\0\0\x80", 4));
            break;
        case 2:
            bytes.remove(at, size);
            break;
        case 3:
            // A piece of up to 64 bytes from elsewhere goes in 1 to 49 times, 3136 bytes at most.
            // Repeated tags and brackets arise this way.
            bytes.insert(at,
                         bytes.mid(random.bounded(int(bytes.size())), size).repeated(random.bounded(1, 50)));
            break;
        case 4:
            bytes.truncate(at);
            break;
        default:
            // The piece may be shorter than what it replaces when it comes from near the end.
            bytes.replace(at, size, bytes.mid(random.bounded(int(bytes.size())), size));
        }
    }
    return bytes;
}

// Half of the time within one of its parts, which compression would hide.
QByteArray mutatedArchive(const QByteArray& bytes, QRandomGenerator& random) {
    // Bytes that do not open as an archive take the plain way, so all formats can go through here.
    auto archive = random.bounded(2) ? ZipReader::open(bytes) : std::nullopt;
    if (!archive) return mutated(bytes, random);
    std::vector<Zip::Entry> entries;
    for (const auto& name : archive->names()) entries.push_back({name, archive->data(name).value_or("")});
    auto& changed = entries[size_t(random.bounded(int(entries.size())))].bytes;
    changed = mutated(changed, random);
    // The archive is written anew around the damaged part, so it still opens and the damage
    // reaches the reader of that part.
    return Zip::stored(entries);
}

} // namespace

TEST(DamagedDocuments, AreReadAsFarAsTheyGo) {
    using Read = std::function<void(const QString& path, const QByteArray& bytes)>;
    // Every reader gets the path and the bytes of the same damaged file and uses the one it needs.
    struct Format {
        const char* file;
        Read read;
    };
    const Format formats[] = {
        {"letter.docx", [](auto& path, auto&) { Office::word(path); }},
        {"talk.pptx", [](auto& path, auto&) { Office::slides(path); }},
        {"sales.xlsx",
         [](auto& path, auto&) {
             auto sheets = Office::sheets(path, 1000);
             // Whatever could be read of the tables must survive being written and read again. A
             // failure leaves only this function, so the workbook is then skipped, but the rounds
             // go on.
             ASSERT_EQ(Sheet::read(Sheet::written(sheets)), sheets);
             Office::workbook(path, 1000);
         }},
        {"letter.odt", [](auto& path, auto&) { Office::openDocument(path); }},
        {"sales.ods", [](auto& path, auto&) { Office::openDocument(path); }},
        {"book.epub", [](auto& path, auto&) { Office::epub(path); }},
        {"letter.doc", [](auto&, auto& bytes) { OldWord::read(bytes); }},
        {"letter.rtf", [](auto&, auto& bytes) { RichText::read(bytes); }},
        {"letter.html", [](auto&, auto& bytes) { HTMLText::document(QString::fromUtf8(bytes)); }},
        {"letter.html", [](auto&, auto& bytes) { CSV::rows(QString::fromUtf8(bytes), '<'); }},
    };
    // A variable that is unset or not a number gives 0, which becomes 60 rounds: 600 damaged
    // documents for the ten entries.
    auto rounds = qEnvironmentVariableIntValue("ORVANE_MUTATIONS");
    if (rounds == 0) rounds = 60;
    TemporaryFolder folder;
    for (const auto& [file, read] : formats) {
        auto whole = *Files::read(QString(TEST_DATA) + "/" + file);
        for (int seed = 0; seed < rounds; ++seed) {
            SCOPED_TRACE(testing::Message() << file << ", seed " << seed);
            // The round is its own seed, so the file and seed in a failure's trace are enough to
            // make the same document again.
            QRandomGenerator random{quint32(seed)};
            auto bytes = mutatedArchive(whole, random);
            QFile damaged(folder.path(file));
            ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write(bytes) == bytes.size());
            // Closed before it is read, as some bytes may still be waiting to be written.
            damaged.close();
            QElapsedTimer clock;
            clock.start();
            read(folder.path(file), bytes);
            ASSERT_LT(clock.elapsed(), 20'000);
        }
    }
}

// A few hundred bytes that stand for gigabytes, or for a stack without end.
TEST(DamagedDocuments, EndWhereHarmBegins) {
    const XMLText::Rules rules{{"p", {XMLText::Rule::Kind::paragraph, "", true}}};
    QByteArray entities = "<!DOCTYPE d [<!ENTITY a \"lol\">";
    // Nine entities, b to j, each ten times the one before. Expanded, j would be 10^9 times "lol",
    // about 3 GB, so the answer must be empty.
    for (char name = 'b'; name < 'k'; ++name)
        entities += QByteArray("<!ENTITY ") + name + " \""
                    + QByteArray("&").append(name - 1).append(';').repeated(10) + "\">";
    EXPECT_EQ(XMLText::read(entities + "]><d><p>&j;</p></d>", rules), "");
    // The text before the million open tags is kept, and so, in the next line, are the words
    // before a wrong closing tag.
    EXPECT_EQ(XMLText::read("<d><p>before</p>" + QByteArray("<x>").repeated(1'000'000), rules), "before");
    EXPECT_EQ(XMLText::read("<d><p>before</p><p>here </wrong>", rules), "before\nhere");
    // One cell that claims 1048576 rows of 16384 columns, about 17 billion cells. It must not be
    // written out.
    const QByteArray sheet =
        R"(<office:document xmlns:office="urn:oasis:names:tc:opendocument" office:mimetype=)"
        R"("application/vnd.oasis.opendocument.spreadsheet"><table:table><table:table-row )"
        R"(table:number-rows-repeated="1048576"><table:table-cell office:value="1" )"
        R"(table:number-columns-repeated="16384"/></table:table-row>)";
    EXPECT_EQ(Office::flat(sheet)->text, "");
    EXPECT_EQ(RichText::read("{\\rtf1 text" + QByteArray("{").repeated(1'000'000)), "text");
}

} // namespace orvane

/*
 * Damages or deletes the SQLite file under a StoreDatabase and checks which rows are left once the
 * store is opened again or used further. The store gets a callback that creates the table, and
 * work goes to it as functions passed to run(), whose results are awaited. Where a test overwrites
 * pages of 4096 bytes, it first closes whatever has the file open, and opens a store on it
 * afterwards.
 */
#include "memory/StoreDatabase.h"

#include "base/Files.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <atomic>

namespace orvane {

// A full disk is what damages files in the first place.
TEST(StoreDatabase, aFileThatCannotBeMendedNowIsMendedLater) {
    TemporaryFolder folder;
    auto path = folder.path("notes.sqlite");
    std::atomic<bool> isDiskFull = false;
    std::optional<StoreDatabase> store;
    auto open = [&] {
        store.emplace(
            "notes", folder.path(), "notes.sqlite", StoreDatabase::Wording{}, [&](Database& database) {
                // Lets a database grow to 9 pages at most, which stands for the full disk. The 300
                // notes have about 52,000 characters, at least 13 pages, so a rebuilt copy cannot
                // hold them.
                if (isDiskFull) database.run("PRAGMA max_page_count = 9");
                database.runScript("CREATE TABLE IF NOT EXISTS notes (id INTEGER PRIMARY KEY, text TEXT)");
            });
    };
    auto notes = [&] {
        auto count = [](Database& database) {
            // Joining text and id makes SQLite read the text itself, which a plain count(*) need
            // not do.
            return database.integer("SELECT count(text || id) FROM notes");
        };
        return await(store->run(count));
    };
    open();
    await(store->run([](Database& database) {
        for (int i = 0; i < 300; ++i)
            database.run("INSERT INTO notes (text) VALUES (?)", {QString("note %1 ").arg(i).repeated(20)});
    }));
    store.reset();
    QFile file(path);
    // Rounds the middle down to the start of a page: with 15 pages, 61440 / 2 / 4096 gives 7, and
    // 7 * 4096 is 28672.
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(file.size() / 2 / 4096 * 4096));
    file.write(QByteArray(4096, 'x'));
    file.close();

    isDiskFull = true;
    open();
    EXPECT_THROW(notes(), Error);
    // The damaged file has to stay in its place while the mending fails, so that the next opening
    // can try again.
    EXPECT_FALSE(QFileInfo::exists(path + ".damaged"));
    store.reset();
    // The computer was turned off while it was mended.
    Files::write(path + ".damaged.rebuilt", "SQLite");
    isDiskFull = false;
    open();
    // A page holds some 22 of the longer notes, so losing one leaves more than 250 of the 300.
    EXPECT_GT(notes(), 250);
    EXPECT_FALSE(QFileInfo::exists(path + ".damaged.rebuilt"));
}

// Programs that clean up do it, and people who put a backup in its place.
TEST(StoreDatabase, goesOnInANewFileWhereItsOwnWasDeleted) {
    TemporaryFolder folder;
    auto open = [&] {
        return std::make_unique<StoreDatabase>(
            "notes", folder.path("data"), "notes.sqlite", StoreDatabase::Wording{}, [](Database& database) {
                database.runScript("CREATE TABLE IF NOT EXISTS notes (id INTEGER PRIMARY KEY)");
            });
    };
    auto add = [](Database& database) {
        database.run("INSERT INTO notes DEFAULT VALUES");
        return database.integer("SELECT count(*) FROM notes");
    };
    auto store = open();
    EXPECT_EQ(await(store->run(add)), 1);
    Files::remove(folder.path("data"));
    // A count of 1 shows that a new file was begun; had the store gone on with the deleted one, it
    // would be 2.
    EXPECT_EQ(await(store->run(add)), 1);
    store = open();
    EXPECT_EQ(await(store->run(add)), 2);
}

// Readable by their ids, that is: where one damaged page leads to others, those have no ids any more.
TEST(StoreDatabase, keepsEveryRowThatCanStillBeRead) {
    auto prepare = [](Database& database) {
        database.runScript("CREATE TABLE IF NOT EXISTS notes (id INTEGER PRIMARY KEY, text TEXT)");
    };
    // Pages of the table, as shares of all that are of this kind.
    struct Damage {
        const char* pages;
        std::vector<double> places;
    };
    for (const Damage& damage : {Damage{"leaf", {0.2, 0.8}}, Damage{"leaf", {0, 0.5, 1}},
                                 Damage{"internal", {0.5}}, Damage{"internal", {0, 1}}}) {
        TemporaryFolder folder;
        auto path = folder.path("notes.sqlite");
        std::vector<qint64> pages;
        {
            Database notes(path);
            prepare(notes);
            notes.run("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 12000) "
                      "INSERT INTO notes SELECT i * 3, hex(randomblob(400)) FROM n");
            // dbstat tells which pages the table uses. The root, whose path is '/', is left out,
            // since all rows are reached through it.
            auto found = notes.query("SELECT pageno FROM dbstat WHERE name = 'notes' AND pagetype = ? "
                                     "AND path != '/' ORDER BY path",
                                     {damage.pages});
            while (found.next()) pages.push_back(found.integer(0));
            notes.checkpoint();
        }
        ASSERT_GE(pages.size(), damage.places.size());
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        for (double place : damage.places) {
            // Pages are numbered from 1, hence the - 1 for the offset. With 11 pages, 0.2 picks
            // index 2, 0.8 index 8, and 1 the last.
            file.seek((pages[size_t(place * double(pages.size() - 1))] - 1) * 4096);
            file.write(QByteArray(4096, 'x'));
        }
        file.close();

        int readable = 0;
        {
            Database notes(path);
            // Asking for one id at a time confines an error to the row asked for, and gives the
            // number that the mended store must reach exactly.
            for (int id = 3; id <= 36000; id += 3) {
                try {
                    readable += notes.integer("SELECT length(text) FROM notes WHERE id = ?", {id}) == 800;
                } catch (const DatabaseError&) {
                    // Lost.
                }
            }
        }
        StoreDatabase store("notes", folder.path(), "notes.sqlite", {}, prepare);
        auto count = [](Database& database) {
            return database.integer("SELECT count(*) FROM notes WHERE length(text) = 800");
        };
        EXPECT_EQ(await(store.run(count)), readable) << damage.pages << " " << damage.places.size();
        // Guards the comparison itself: the damage must have cost rows, but not nearly all of
        // them.
        EXPECT_GT(readable, 3000);
        EXPECT_LT(readable, 12000);
    }
}

} // namespace orvane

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
                if (isDiskFull) database.run("PRAGMA max_page_count = 9");
                database.runScript("CREATE TABLE IF NOT EXISTS notes (id INTEGER PRIMARY KEY, text TEXT)");
            });
    };
    auto notes = [&] {
        auto count = [](Database& database) {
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
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(file.size() / 2 / 4096 * 4096));
    file.write(QByteArray(4096, 'x'));
    file.close();

    isDiskFull = true;
    open();
    EXPECT_THROW(notes(), Error);
    EXPECT_FALSE(QFileInfo::exists(path + ".damaged"));
    store.reset();
    // The computer was turned off while it was mended.
    Files::write(path + ".damaged.rebuilt", "SQLite");
    isDiskFull = false;
    open();
    EXPECT_GT(notes(), 250);
    EXPECT_FALSE(QFileInfo::exists(path + ".damaged.rebuilt"));
}

} // namespace orvane

/*
 * Runs SQL on a SQLite file in a temporary folder and reads back values, nested queries,
 * transactions and errors. The fixture is built anew for each test, so each starts with an empty
 * table. The folder is declared before the database, so it exists when the file is opened and goes
 * after it is closed.
 */
#include "base/Database.h"

#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {

struct DatabaseTest : testing::Test {
    TemporaryFolder folder;
    Database database{folder.path("notes.sqlite")};

    // The value column has no type, so SQLite converts nothing and stores each value in the kind
    // it was bound as.
    DatabaseTest() { database.run("CREATE TABLE notes (id INTEGER PRIMARY KEY, value)"); }
    qint64 count() { return database.integer("SELECT COUNT(*) FROM notes"); }
};

TEST_F(DatabaseTest, valuesComeBackAsTheyWere) {
    // The 250 ms show that a time keeps its milliseconds.
    QDateTime time(QDate(2026, 3, 2), QTime(9, 0, 0, 250), Qt::UTC);
    const QString insert = "INSERT INTO notes (value) VALUES (?)";
    for (const Database::Values& values : std::vector<Database::Values>{{QString("Đà Nẵng, \u0000 it's")},
                                                                        {time},
                                                                        {QByteArray("\0\1", 2)},
                                                                        {std::optional<int>()},
                                                                        {1.5}}) {
        EXPECT_EQ(database.run(insert, values), 1);
    }
    // The ids count upwards, so this order is the order of insertion and the checks below can
    // follow the list.
    auto rows = database.query("SELECT value FROM notes ORDER BY id");
    ASSERT_TRUE(rows.next());
    EXPECT_EQ(rows.text(0), "Đà Nẵng, \u0000 it's");
    ASSERT_TRUE(rows.next());
    EXPECT_EQ(rows.time(0), time);
    ASSERT_TRUE(rows.next());
    // The size is given because the first byte is zero and would end a C string.
    EXPECT_EQ(rows.blob(0), QByteArray("\0\1", 2));
    ASSERT_TRUE(rows.next());
    EXPECT_TRUE(rows.isNull(0));
    ASSERT_TRUE(rows.next());
    EXPECT_EQ(rows.real(0), 1.5);
    EXPECT_FALSE(rows.next());
}

TEST_F(DatabaseTest, theSameSqlRunsWithinItself) {
    for (int i = 0; i < 3; ++i) database.run("INSERT INTO notes (value) VALUES (?)", {i});
    // Both loops use the same text. If they shared one running statement, the inner loop would use
    // up the outer one's rows; kept apart, they give 3 × 3 = 9 pairs.
    const QString all = "SELECT id FROM notes";
    int pairs = 0;
    for (auto outer = database.query(all); outer.next();) {
        for (auto inner = database.query(all); inner.next();) ++pairs;
    }
    EXPECT_EQ(pairs, 9);
}

TEST_F(DatabaseTest, aTransactionThatIsNotCommittedLeavesNothing) {
    {
        // Ends with the braces without a commit, which takes the insert back.
        Transaction change(database);
        database.run("INSERT INTO notes (value) VALUES (1)");
    }
    EXPECT_EQ(count(), 0);
    Transaction change(database);
    database.run("INSERT INTO notes (value) VALUES (1)");
    change.commit();
    EXPECT_EQ(count(), 1);
}

TEST_F(DatabaseTest, sqlitesOwnWordsTellWhatIsWrong) {
    try {
        database.run("SELECT value FROM nowhere");
        // Without this the test would pass when nothing is thrown.
        ADD_FAILURE();
    } catch (const DatabaseError& error) {
        EXPECT_EQ(error.description, "no such table: nowhere");
    }
    // SQLite creates a missing file but not the folders above it.
    EXPECT_THROW(Database(folder.path("no/such/folder/file")), DatabaseError);
}

} // namespace orvane

// What is remembered, in which form it stays, and what is let go.
#include "memory/MemoryStore.h"

#include "base/Database.h"
#include "base/Files.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDir>
#include <QFile>

#include <gmock/gmock.h>

namespace orvane {

using Kind = MemoryStore::Kind;
using Entry = MemoryStore::Entry;
using testing::ElementsAre;
using testing::IsEmpty;

// `folder` and `clock` stand before `store`, so they outlive it: members are destroyed in reverse
// order, and the store is gone before its folder is.
struct MemoryStoreTest : testing::Test {
    TemporaryFolder folder;
    ManualClock clock;
    std::unique_ptr<MemoryStore> store = std::make_unique<MemoryStore>(folder.path(), clock);

    // The old store is destroyed first. Assigning the new one directly would open the same file
    // while the old one still had it open. Tests call this to trigger the work done on opening:
    // clean-up, upgrade and repair.
    void reopen() {
        store.reset();
        store = std::make_unique<MemoryStore>(folder.path(), clock);
    }
    // Looks into the file from outside, as another program would.
    Database database() { return Database(folder.path("memory.sqlite")); }

    MemoryStore::Upsert upsert(MemoryStore::Memory memory) { return await(store->upsertProfile(memory)); }
    std::vector<QString> profile() { return contents(await(store->profile({}, -1))); }
    std::vector<QString> episodes() { return contents(await(store->episodes(100))); }
    static std::vector<QString> contents(const std::vector<Entry>& entries) {
        std::vector<QString> contents;
        for (const auto& entry : entries) contents.push_back(entry.content);
        return contents;
    }
    // Returns the description of an `Error` thrown by `act`, or "none" if it ends normally. Other
    // exceptions pass through and fail the test.
    QString failure(std::function<void()> act) {
        try {
            act();
        } catch (const Error& error) {
            return error.description;
        }
        return "none";
    }
};

TEST_F(MemoryStoreTest, aSlotHoldsWhatWasSaidLast) {
    auto first = upsert({.content = " Firefox ", .subject = "Default Browser", .sourceThreadID = "t1"});
    clock.advance(1h);
    // The key given here equals the one made from "Default Browser", so the same entry is
    // overwritten and keeps its id. The overwriting counts as a use, and the confidence of 1.7 is
    // cut to 1.
    auto second = upsert({.content = "Chromium", .slotKey = "default_browser", .confidence = 1.7});
    EXPECT_EQ(second.entry.id, first.entry.id);
    EXPECT_EQ(second.entry.slotKey, "default_browser");
    EXPECT_EQ(second.entry.useCount, 1);
    EXPECT_EQ(second.entry.confidence, 1);
    EXPECT_EQ(await(store->profile({}, 10)), std::vector{second.entry}) << "the file says what was returned";
    // The first value came from "t1" but the second names no thread. Had the old source been kept,
    // this would delete "Chromium" as well.
    await(store->forgetFromThread("t1"));
    EXPECT_THAT(profile(), ElementsAre("Chromium")) << "it does not come from that conversation";

    // The label is turned into a key before the search, so the exclamation mark does no harm. The
    // slot can be filled again afterwards.
    EXPECT_TRUE(await(store->invalidateProfile("Default browser!")));
    EXPECT_THAT(profile(), IsEmpty());
    upsert({.content = "Safari", .subject = "default browser"});
    EXPECT_THAT(profile(), ElementsAre("Safari"));
}

// The model calls most of them "me".
TEST_F(MemoryStoreTest, onlyAChangedFactTakesThePlaceOfTheOldOne) {
    // `isChange` tells whether `newer` replaces `older` or both are kept.
    struct Case {
        const char *subject, *older, *newer;
        bool isChange = false;
    };
    // The subject alone does not decide. Two door codes under "me" are one fact that changed,
    // while a door code and a shoe size are two. Bare values depend on the label: there is one
    // "boss", but "allergies" can be several. Two birthdays under "family" share most words and
    // still belong to different people.
    const Case cases[] = {
        {"me", "Shoe size is 42", "My shoe size is 43 now", true},
        {"me", "The door code is 8265", "Door code: 1177", true},
        {"boss", "Anna Berg", "Tom Ruiz", true},
        {"user", "Lives in Berlin", "Now lives in Hamburg", true},
        {"user", "Favourite colour is blue", "Favourite colour is dark green", true},
        {"mình", "Cỡ giày là 42", "Cỡ giày giờ là 43", true},
        {"user", "Mã cửa là 8265", "Mã cửa là 1177", true},
        {"trình duyệt", "Firefox", "Google Chrome", true},
        {"user", "Sống ở Huế", "Giờ sống ở Đà Nẵng", true},
        {"user", "Màu yêu thích là xanh dương", "Màu yêu thích là đỏ", true},

        {"me", "The door code is 8265", "Shoe size is 42"},
        {"me", "I am allergic to nuts", "My daughter is called Liv"},
        {"daughter", "My daughter Liv is allergic to nuts", "My daughter Liv is five"},
        {"family", "Anna's birthday is 3 May", "Tom's birthday is 5 June"},
        {"user", "Mã cửa là 8265", "Cỡ giày là 42"},
        {"allergies", "Nuts", "Milk"},
        {"dị ứng", "đậu phộng", "sữa"},
        {"user", "Con gái tên Liên", "Thích cà phê sữa"},
        {"gia đình", "Sinh nhật của Lan là 3 tháng 5", "Sinh nhật của Minh là 5 tháng 6"},
        {"user", "Thích trà xanh", "Thích nhạc Trịnh"},
    };
    auto scope = RequestScope::background(clock);
    auto tool = MemoryStore::rememberProfileTool(*store);
    for (const auto& [subject, older, newer, isChange] : cases) {
        // Each pair starts from an empty store, so facts of earlier rows cannot be replaced or
        // counted.
        await(store->forgetEverything());
        await(tool.run({{"subject", subject}, {"fact", older}}, scope));
        // Gives the newer fact a later time, which puts it first in the profile as `kept` expects.
        clock.advance(1h);
        auto said = await(tool.run({{"subject", subject}, {"fact", newer}}, scope)).output;
        std::vector<QString> kept{newer};
        if (!isChange) kept.push_back(older);
        EXPECT_EQ(profile(), kept) << newer;
        // The tool quotes the fact it replaced, and only then, so the model can tell what was
        // lost.
        EXPECT_EQ(said.contains(QString("\"%1\"").arg(older)), isChange) << said.toStdString();
    }
    // These checks use what the last row left: two facts under "user". The subject alone is
    // ambiguous, so nothing is removed; the text picks one, whatever its capitals. A new row at
    // the end of the table would break them.
    EXPECT_FALSE(await(store->invalidateProfile("user"))) << "which of the two?";
    EXPECT_TRUE(await(store->invalidateProfile("user", "thích trà xanh")));
    EXPECT_THAT(profile(), ElementsAre("Thích nhạc Trịnh"));
}

TEST_F(MemoryStoreTest, whatThePersonPinnedStaysUntilTheyChangeIt) {
    upsert({.content = "Quân", .subject = "name", .confidence = 0.95, .pinned = true});
    // An upsert that is not pinned itself cannot overwrite a pinned entry. It returns `stored`
    // false with the entry that stays.
    auto refused = upsert({.content = "Quang", .subject = "name"});
    EXPECT_FALSE(refused.stored);
    EXPECT_EQ(refused.entry.content, "Quân");
    EXPECT_FALSE(await(store->invalidateProfile("name")));

    // A pinned upsert counts as the person's own change and goes through. The higher confidence
    // survives: 0.95 before, 0.8 given, 0.95 kept.
    auto changed = upsert({.content = "Quân Trần", .subject = "name", .confidence = 0.8, .pinned = true});
    EXPECT_EQ(changed.entry.confidence, 0.95);

    auto episode = await(store->remember({.content = "We chose the blue one.", .sourceThreadID = "t"}));
    await(store->updateEntry(episode.id, "We chose the green one.", {}, true));
    await(store->remember({.content = "Something else.", .sourceThreadID = "t"}));
    // Both episodes come from "t", but only the one that is not pinned goes, hence 1.
    EXPECT_EQ(await(store->forgetFromThread("t")), 1);
    // Far beyond the age at which unused episodes are dropped on opening.
    clock.advance(24h * 400);
    reopen();
    EXPECT_THAT(episodes(), ElementsAre("We chose the green one."))
        << "neither forgotten with its thread nor by age";
}

TEST_F(MemoryStoreTest, slotKeysAreMadeFromAnyLabel) {
    // Spaces and hyphens in a row become one underscore, and signs at the ends fall away, while
    // the dots inside "e.g." stay. Accents are dropped, but "đ" remains, since Unicode does not
    // split it into "d" and a mark. A label of signs alone gives an empty key.
    const std::pair<const char*, const char*> cases[] = {
        {"Preferred Language", "preferred_language"},
        {"  Default--Browser! ", "default_browser"},
        {"e.g. name", "e.g._name"},
        {"Tên", "ten"},
        {"đồ uống", "đo_uong"},
        {"__?", ""},
    };
    for (const auto& [label, key] : cases) EXPECT_EQ(MemoryStore::normalizeSlotKey(label), key) << label;
}

TEST_F(MemoryStoreTest, refusesWhatIsNoMemory) {
    EXPECT_EQ(failure([&] { await(store->remember({.content = " \n"})); }),
              "Memory query failed: nothing to remember");
    // An unknown id is answered with false, not with an error.
    EXPECT_FALSE(await(store->updateEntry(1, "no such entry")));
    await(store->close());
    // Closing twice is allowed; it is the next use that fails.
    await(store->close());
    EXPECT_EQ(failure([&] { await(store->forgetEverything()); }),
              "Could not open the memory store: memory store closed");
}

TEST_F(MemoryStoreTest, forgetsWhatNobodyUsesAndWhatIsTooMuch) {
    await(store->remember({.content = "old"}));
    upsert({.content = "old profile", .subject = "a"});
    upsert({.content = "given up", .subject = "b"});
    await(store->invalidateProfile("b"));
    // After 91 days the unused episode is dropped on opening, but the profile entry of the same
    // age stays. The invalidated one leaves the file too, so two rows remain: "new" and "old
    // profile".
    clock.advance(24h * 91);
    await(store->remember({.content = "new"}));
    reopen();
    EXPECT_THAT(episodes(), ElementsAre("new"));
    EXPECT_THAT(profile(), ElementsAre("old profile"));
    EXPECT_EQ(database().integer("SELECT COUNT(*) FROM memories"), 2);

    // Adds 5010 rows to "new", 5011 that are no profile entries. They were used just now, so age
    // removes none of them and only the limit of 5000 can.
    database().run(R"(
        WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 5010)
        INSERT INTO memories (kind, subject, content, created_at, last_used_at)
        SELECT 'fact', '', n, 0, ? FROM numbers)",
                   {clock.now()});
    reopen();
    // The count below goes through a connection of its own, so the store must have finished its
    // work on opening first.
    await(store->opened());
    EXPECT_EQ(database().integer("SELECT COUNT(*) FROM memories WHERE kind != 'profile'"), 5000);
}

TEST_F(MemoryStoreTest, talkAboutTheFormatIsDeletedAndAnswersAboutJsonStay) {
    // All three texts mention JSON. Only in the first does the assistant speak of its own reply
    // format without having been asked about it. The second answers a question about JSON, and the
    // third speaks of a file, although "response" stands close by.
    const QString leak = "Asked: what time is it\nAnswered: That was not a tool call, so I reply in JSON.";
    const QString honest =
        "Asked: how do I send two values as json\nAnswered: Put them into a single JSON object.";
    const QString mention = "Asked: open the export\nAnswered: The JSON file with your response is open.";
    for (const auto& text : {leak, honest, mention}) await(store->remember({.content = text}));
    reopen();
    // The newest comes first. The clock has not moved, so among equal times the one stored later
    // leads.
    EXPECT_THAT(episodes(), ElementsAre(mention, honest));
}

TEST_F(MemoryStoreTest, aFileOfAnOlderVersionIsBroughtUpToDateOnce) {
    // The store is closed before its file is deleted and a table without the newer columns, such
    // as the slot key, takes its place.
    store.reset();
    QFile::remove(folder.path("memory.sqlite"));
    database().runScript(R"(
        CREATE TABLE memories (id INTEGER PRIMARY KEY AUTOINCREMENT, kind TEXT NOT NULL, subject TEXT NOT NULL,
            content TEXT NOT NULL, created_at REAL NOT NULL, last_used_at REAL NOT NULL,
            use_count INTEGER NOT NULL DEFAULT 0, embedding BLOB);
        INSERT INTO memories (kind, subject, content, created_at, last_used_at, embedding) VALUES
            ('profile', 'drink', 'Likes green tea', 1772000000, 1772000000, x'00000000'),
            ('profile', 'nhà', 'Sống ở Đà Nẵng', 1772000000, 1772000000, x'00000000');)");
    reopen();
    EXPECT_EQ(MemoryStoreTest::contents(await(store->recall("da nang"))),
              std::vector<QString>{"Sống ở Đà Nẵng"});
    // The question shares no word with "Likes green tea", so only the meaning can find it. That
    // needs a new embedding in place of the four bytes in the old file.
    EXPECT_EQ(MemoryStoreTest::contents(await(store->recall("which hot beverage?"))),
              std::vector<QString>{"Likes green tea"});
    // The script sets no `user_version`, which SQLite then reports as 0, so the 2 was written by
    // the upgrade.
    EXPECT_EQ(database().integer("PRAGMA user_version"), 2);
    EXPECT_EQ(database().integer("SELECT COUNT(*) FROM memories WHERE embedding IS NULL"), 1)
        << "the Vietnamese one";
}

TEST_F(MemoryStoreTest, theFilesAreThePersonsOwn) {
    // Qt keeps these rights as hexadecimal digits for owner, current user, group and others. The
    // folder starts out readable by all, and opening the store must narrow it.
    QFile::setPermissions(folder.path(), QFile::Permissions(0x7755));
    reopen();
    await(store->remember({.content = "private"}));
    auto rights = [&](const QString& name) {
        // The mask leaves out the owner digit and keeps user, group and others. So 0x700 is full
        // access for the user alone, and 0x600 is reading and writing.
        return int(QFileInfo(folder.path(name)).permissions()) & 0x777;
    };
    EXPECT_EQ(rights(""), 0x700);
    for (auto* name : {"memory.sqlite", "memory.sqlite-wal", "memory.sqlite-shm"})
        EXPECT_EQ(rights(name), 0x600) << name;
    // The checkpoint moves the log into the main file and empties it. The row can still be counted
    // afterwards, so nothing was lost.
    await(store->checkpointWAL());
    EXPECT_EQ(QFileInfo(folder.path("memory.sqlite-wal")).size(), 0);
    EXPECT_EQ(database().integer("SELECT COUNT(*) FROM memories"), 1);
}

TEST_F(MemoryStoreTest, whatIsErasedCannotBeReadInTheFiles) {
    // Searches the raw bytes of the main file and the log. SQLite can leave deleted text in free
    // space, and the log can hold older copies of a page, so a query that finds nothing would
    // prove too little.
    auto isInFiles = [&] {
        auto bytes =
            *Files::read(folder.path("memory.sqlite")) + *Files::read(folder.path("memory.sqlite-wal"));
        return bytes.contains("xylophone");
    };
    for (int i = 0; i < 50; ++i) await(store->remember({.content = "Fact number " + QString::number(i)}));
    auto plays = [&] {
        return await(store->remember({.content = "Plays the xylophone", .sourceThreadID = "t1"})).id;
    };
    auto id = plays();
    // Shows that the search can find the word at all; without this the checks after each erasure
    // would pass for nothing.
    EXPECT_TRUE(isInFiles());
    await(store->forget(id));
    EXPECT_FALSE(isInFiles()) << "that one alone";
    plays();
    await(store->forgetFromThread("t1"));
    EXPECT_FALSE(isInFiles()) << "with its conversation";
    plays();
    await(store->forgetEverything());
    EXPECT_FALSE(isInFiles()) << "all";
}

TEST_F(MemoryStoreTest, aDamagedFileCostsWhatCannotBeReadAndNoMore) {
    for (int i = 100; i < 500; ++i)
        await(store->remember({.content = "Fact number " + QString::number(i), .kind = Kind::profile}));
    // Brings all facts into the main file, where the search for the page looks and where the
    // damage is done.
    await(store->checkpointWAL());
    auto path = folder.path("memory.sqlite");
    // Closes the store before writing, so that it neither holds the file nor writes over the
    // damage. `ASSERT_TRUE` leaves only this lambda, not the test.
    auto overwrite = [&](qint64 at, qint64 length) {
        store.reset();
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(at));
        file.write(QByteArray(length, 'x'));
    };
    auto facts = [&] { return int(await(store->profile({}, 1000)).size()); };

    // One page among many.
    overwrite(Files::read(path)->indexOf("Fact number 300") / 4096 * 4096, 4096);
    reopen();
    // Some of the 400 facts were on that page, but fewer than 50 may be lost.
    EXPECT_GT(facts(), 350);
    EXPECT_LT(facts(), 400);
    // Searching must work after the repair too, not just listing.
    EXPECT_EQ(await(store->recall("number 499")).front().content, "Fact number 499");
    EXPECT_TRUE(QFileInfo::exists(path + ".damaged"));

    // The first 100 bytes of an SQLite file are its header. Without it no page can be read, so the
    // store starts empty and keeps the old file under a second name, leaving the first copy alone.
    overwrite(0, 100);
    reopen();
    EXPECT_EQ(facts(), 0) << "nothing says any more that it is a database";
    EXPECT_TRUE(QFileInfo::exists(path + ".damaged-2"));
    await(store->remember({.content = "Likes the sea"}));

    // The copies set aside still hold remembered facts, so forgetting everything has to delete
    // them as well.
    await(store->forgetEverything());
    EXPECT_EQ(QDir(folder.path()).entryList({"*.damaged*"}), QStringList())
        << "who deletes all means this too";
}

} // namespace orvane

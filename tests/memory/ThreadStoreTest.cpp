// Conversations: what is kept of them, and how a long one is summed up.
#include "memory/ThreadStore.h"

#include "base/Database.h"
#include "base/Text.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gmock/gmock.h>

namespace orvane {

using StoredMessage = ThreadStore::StoredMessage;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct ThreadStoreTest : testing::Test {
    TemporaryFolder folder;
    ManualClock clock;
    std::unique_ptr<ThreadStore> store = std::make_unique<ThreadStore>(folder.path(), clock);

    // The old store must be gone before a new one opens the same folder. Waiting for opened() lets
    // the work done at opening finish before the test looks.
    void reopen() {
        store.reset();
        store = std::make_unique<ThreadStore>(folder.path(), clock);
        await(store->opened());
    }
    QString newThread(const QString& title = {}) { return await(store->createThread(title, "Mail")).id; }
    StoredMessage say(const QString& thread, const QString& role, const QString& text, bool verified = true) {
        ThreadStore::NewMessage message{.role = role, .content = text, .verified = verified};
        return await(store->appendMessage(thread, message));
    }
    std::vector<QString> texts(const std::vector<StoredMessage>& messages) {
        std::vector<QString> texts;
        for (const auto& message : messages) texts.push_back(message.content);
        return texts;
    }
};

TEST_F(ThreadStoreTest, aThreadTakesItsTitleFromTheFirstVerifiedRequest) {
    auto id = newThread();
    say(id, "assistant", "Hello");
    say(id, "user", "unclear", false);
    clock.advance(1min);
    // Neither the assistant's words nor unverified text give a title. This is the first verified
    // request, and its runs of spaces and line breaks become single spaces.
    auto request = say(id, "user", "  book   a\ntable  ");
    say(id, "user", "something else");
    // Back to 30 s after the start, while the request was stored at 60 s; the thread keeps the
    // later time.
    clock.advance(-30s);
    say(id, "assistant", "Booked.");

    auto thread = *await(store->thread(id));
    EXPECT_EQ(thread.title, "book a table");
    EXPECT_EQ(thread.updatedAt, request.createdAt) << "the clock was set back, the thread was not";
    EXPECT_EQ(thread.messageCount, 5);
    EXPECT_THAT(texts(await(store->messages(id, 2))), ElementsAre("something else", "Booked."));
    EXPECT_EQ(ThreadStore::deriveTitle(QString(48, 'x')), QString(48, 'x'));
    // 48 characters are the most: 49 become 47 and an ellipsis, which is 48 again.
    EXPECT_EQ(ThreadStore::deriveTitle(QString(49, 'x')), QString(47, 'x') + "…");
}

TEST_F(ThreadStoreTest, messagesOutliveALostThread) {
    auto id = newThread();
    say(id, "user", "book a table");
    say(id, "assistant", "Booked.");
    await(store->close());
    {
        Database threads(folder.path("threads.sqlite"));
        // With foreign keys in force the delete could be refused or take the messages along, and
        // there would be nothing to rebuild the thread from.
        threads.run("PRAGMA foreign_keys = OFF");
        threads.run("DELETE FROM conversations");
    }
    reopen();
    // After reopening, the thread is there again, made from its messages, with a title taken from
    // the user's request.
    EXPECT_EQ(await(store->thread(id)).value_or(ThreadStore::Thread()).title, "book a table");
    EXPECT_THAT(await(store->messages(id, 9)), SizeIs(2));
    EXPECT_THAT(await(store->unconsolidatedVerifiedMessages(id)), IsEmpty()) << "what it taught is known";
}

TEST_F(ThreadStoreTest, threadsAreListedChangedAndDeleted) {
    auto first = newThread("first");
    clock.advance(1s);
    auto second = newThread("second");
    say(second, "user", "hello");
    await(store->updateThreadMeta(second, {.summary = "- User: hello", .isArchived = true}));
    // An update changes the fields it names and leaves the rest: this empty one must not clear the
    // summary or bring the thread out of the archive.
    await(store->updateThreadMeta(second, {}));
    EXPECT_THAT(await(store->listThreads(25, false)), SizeIs(1));
    auto all = await(store->listThreads(25, true));
    ASSERT_THAT(all, SizeIs(2));
    EXPECT_EQ(all.front().summary, "- User: hello");
    EXPECT_EQ(all.front().title, "second");

    EXPECT_THROW(say("no such thread", "user", "hello"), Error);
    await(store->deleteThread(second));
    EXPECT_THAT(await(store->messages(second, 10)), IsEmpty());
    await(store->deleteAll());
    EXPECT_THAT(await(store->listThreads(25, true)), IsEmpty());
}

TEST_F(ThreadStoreTest, theMarkOfWhatIsDistilledOnlyMovesOn) {
    auto id = newThread();
    say(id, "user", "one");
    auto second = say(id, "assistant", "two");
    say(id, "user", "doubtful", false);
    say(id, "user", "three");
    await(store->markConsolidated(id, second.id));
    // A mark lower than the one in place is ignored; otherwise "two" would lie beyond the mark
    // again.
    await(store->markConsolidated(id, second.id - 1));
    EXPECT_THAT(texts(await(store->unconsolidatedVerifiedMessages(id))), ElementsAre("three"));
}

// Format talk is here the assistant's remark about its own way of answering. The user's question
// about JSON and the answer that explains it stay.
TEST_F(ThreadStoreTest, openingDeletesFormatTalkAndTheOldestThreads) {
    auto id = newThread("kept");
    say(id, "user", "what time is it");
    say(id, "assistant", "I will mention json in my responses.");
    say(id, "user", "what is a JSON object");
    say(id, "assistant", "A single JSON object is a set of keys and values.");
    for (int i = 0; i < 200; ++i) {
        clock.advance(1s);
        newThread(QString::number(i));
    }
    // There are now 201 threads, and 200 are kept. The new time saves this one, which was made
    // first, so "0" is the oldest and goes, and "1" is then at the end of the list.
    await(store->updateThreadMeta(id, {.updatedAt = clock.now()}));
    reopen();
    EXPECT_THAT(texts(await(store->messages(id, 10))),
                ElementsAre("what time is it", "what is a JSON object",
                            "A single JSON object is a set of keys and values."));
    auto threads = await(store->listThreads(500, true));
    EXPECT_THAT(threads, SizeIs(200));
    EXPECT_EQ(threads.back().title, "1");
}

TEST_F(ThreadStoreTest, aClockThatWentBackDoesNotMakeTodaysConversationTheOldest) {
    for (int i = 0; i < 200; ++i) say(newThread(), "user", "earlier");
    // By its times, today's thread is now 20 years older than the 200 others, so an order by time
    // alone would delete it as the one too many.
    clock.setNow(clock.now().addYears(-20));
    auto today = newThread();
    say(today, "user", "now");
    reopen();
    EXPECT_THAT(texts(await(store->messages(today, 10))), ElementsAre("now"));
    EXPECT_THAT(await(store->listThreads(500, true)), SizeIs(200));
}

TEST_F(ThreadStoreTest, theSummaryKeepsItsNewestLines) {
    auto message = [](const QString& role, const QString& text, const QString& trace = {},
                      bool verified = true) {
        return StoredMessage{.role = role, .content = text, .toolTrace = trace, .verified = verified};
    };
    auto summary = [](const QString& existing, std::vector<StoredMessage> older, int most = 1200) {
        return ThreadStore::buildRollingSummary(existing, older, most);
    };
    // With no older messages the summary is returned as it is, even beyond the limit.
    EXPECT_EQ(summary("a\nb", {}, 1), "a\nb");
    auto once =
        summary("- User: hi", {message("user", "two\nwords"), message("assistant", "Fine.", "web_answer"),
                               message("assistant", "guessed", {}, false)});
    // Line breaks become spaces, the tool trace follows in brackets, and the unverified message is
    // left out.
    EXPECT_EQ(once, "- User: hi\n- User: two words\n- Orvane: Fine. [web_answer]");
    // The older messages of a long conversation, one more each time.
    std::vector<StoredMessage> older;
    QString rolling;
    for (auto* text : {"one", "two", "three", "four", "five\r\nsix"}) {
        older.push_back(message("user", text));
        // Every round passes all older messages again, so lines that are already summed up or
        // dropped must not be added once more. At a limit of 35, the last two lines take 12 + 1 +
        // 16 = 29 characters; "- User: three" would make it 43.
        rolling = summary(rolling, older, 35);
    }
    EXPECT_EQ(rolling, "- User: four\n- User: five six");
    // 10 + 1 + 9 characters fill the limit of 20 exactly, so "old line" has to go.
    EXPECT_EQ(summary("old line\nnewer line", {message("user", "x")}, 20), "newer line\n- User: x");
    auto one = summary("", {message("user", QString(500, 'x'))}, 50);
    EXPECT_EQ(Text::length(one), 50) << "one long line is cut, and does not empty the summary";
}

} // namespace orvane

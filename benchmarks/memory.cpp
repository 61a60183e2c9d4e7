// Measures what each request reads from memory: the few relevant memories among 5,000, beside the full-text query alone;
// and the newest turns of its conversation.
#include "base/Database.h"
#include "memory/ThreadStore.h"
#include "support/Comparison.h"
#include "support/SampleMemories.h"

#include <QTemporaryDir>

using namespace orvane;

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    QTemporaryDir folder;
    SystemClock clock;
    MemoryStore memory(folder.path(), clock);
    fillWithMemories(memory);

    Comparison bench("The memory");
    // The bare queries run on a worker and are waited for, so the reference includes the way to
    // another thread and back.
    Worker worker("bare");
    // A second connection to the file that the store has just filled, so both sides search the
    // same memories.
    Database database(folder.filePath("memory.sqlite"));
    auto bareQuery = [&](const QString& match) {
        // The text is copied into the returned function, which runs after this call has ended. The
        // database is only referred to and must outlive it.
        return [&database, match] {
            auto rows = database.query(
                "SELECT rowid FROM memories_fts WHERE memories_fts MATCH ? ORDER BY rank LIMIT 24", {match});
            // SQLite finds rows as they are asked for, so they are all fetched; otherwise part of
            // the query would not be measured.
            int count = 0;
            while (rows.next()) ++count;
            return count;
        };
    };
    // Each question stands beside its full-text query: the words joined by OR, without fillers
    // such as "when" and "the". Vietnamese words with accents also appear without them, as in
    // "nhật" and "nhat".
    const std::pair<QString, QString> questions[] = {
        {"When is the car service in October?", R"("car" OR "service" OR "october")"},
        {"sinh nhật Lan mua quà gì", R"("sinh" OR "nhật" OR "nhat" OR "lan" OR "mua" OR "quà" OR "qua")"},
    };
    for (const auto& [question, match] : questions) {
        bench.row(
            "recall: " + question, [&] { finished(memory.recall(question)); },
            [&, query = bareQuery(match)] { finished(worker.run(query)); },
            {.atMost = 3ms, .ratioAtMost = 4});
    }

    ThreadStore threads(folder.path(), clock);
    auto thread = finished(threads.createThread("", "Mail"));
    for (int i = 0; i < 200; ++i) {
        finished(threads.appendMessage(thread.id,
                                       {.role = i % 2 ? "assistant" : "user", .content = QString(300, 'x')}));
    }
    Database threadDatabase(folder.filePath("threads.sqlite"));
    bench.row(
        "opening a thread of 200 messages", [&] { finished(threads.messages(thread.id, 200)); },
        [&] {
            finished(worker.run([&] {
                // Reads the same 200 texts without sorting them or building messages. Taking each
                // text matters, as merely stepping over the rows would not copy it.
                auto rows = threadDatabase.query("SELECT content FROM messages");
                while (rows.next()) rows.text(0);
                return 0;
            }));
        },
        {.atMost = 5ms});
    return bench.exitCode();
}

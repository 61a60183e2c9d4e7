// Kills a process in the midst of writing memories and messages, again and again. Each time the sqlite3 program
// must find both files sound, and every row that was acknowledged must be there.
//     memory-kill 200          so many rounds
#include "memory/MemoryStore.h"
#include "memory/ThreadStore.h"
#include "support/Await.h"
#include "support/KilledWriter.h"
#include "support/TemporaryFolder.h"

#include <cstdio>

using namespace orvane;

static Task<> writeForEver(MemoryStore& memory, ThreadStore& threads) {
    auto earlier = co_await threads.listThreads(1, true);
    if (earlier.empty()) {
        auto thread = co_await threads.createThread("", "");
        earlier.push_back(thread);
    }
    // Not pruned, however many there are.
    MemoryStore::Memory entry{.content = "Likes the sea", .kind = MemoryStore::Kind::profile};
    ThreadStore::NewMessage message{.role = "user", .content = QString(300, 'x')};
    while (true) {
        auto remembered = co_await memory.remember(entry);
        std::printf("memories %lld\n", static_cast<long long>(remembered.id));
        auto appended = co_await threads.appendMessage(earlier.front().id, message);
        std::printf("messages %lld\n", static_cast<long long>(appended.id));
        std::fflush(stdout);
    }
}

static QByteArray sqlite(const QString& file, const QString& sql) {
    QProcess program;
    program.start("sqlite3", {file, sql});
    program.waitForFinished(-1);
    return program.readAllStandardOutput().trimmed() + program.readAllStandardError();
}

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    if (argc == 3) {
        SystemClock clock;
        MemoryStore memory(argv[2], clock);
        ThreadStore threads(argv[2], clock);
        await(writeForEver(memory, threads));
    }

    TemporaryFolder folder;
    const int rounds = argc > 1 ? atoi(argv[1]) : 200;
    // Ids count up from 1, so the last acknowledged one is also their number.
    std::map<QByteArray, qint64> acknowledged;
    for (int round = 1; round <= rounds; ++round) {
        for (const auto& line : linesUntilKilled({"write", folder.path()})) {
            auto words = line.split(' ');
            if (words.size() == 2) acknowledged[words[0]] = words[1].toLongLong();
        }
        for (const auto& [table, count] : acknowledged) {
            auto file = folder.path(table == "memories" ? "memory.sqlite" : "threads.sqlite");
            auto found = sqlite(file, "PRAGMA integrity_check; SELECT COUNT(*) >= " + QString::number(count)
                                          + " FROM " + table);
            if (found != "ok\n1") {
                std::printf("Round %d, %lld %s: %s\n", round, static_cast<long long>(count),
                            table.constData(), found.constData());
                return 1;
            }
        }
    }
    std::printf("%d times killed: all %lld memories and %lld messages are there.\n", rounds,
                static_cast<long long>(acknowledged["memories"]),
                static_cast<long long>(acknowledged["messages"]));
    return acknowledged.size() == 2 ? 0 : 1;
}

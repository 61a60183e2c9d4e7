// Whether the right memory comes back, judged by what people really keep and ask.
#include "memory/MemoryStore.h"

#include "base/Files.h"
#include "base/Text.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <map>

namespace orvane {

// The lines of a table in the data folder, each split at "|".
static std::vector<std::vector<QString>> table(const QString& name) {
    std::vector<std::vector<QString>> rows;
    for (const auto& line : QString::fromUtf8(*Files::read(TEST_DATA "/" + name)).split('\n')) {
        if (line.isEmpty() || line.startsWith('#')) continue;
        auto& row = rows.emplace_back();
        for (const auto& cell : line.split('|')) row.push_back(Text::trimmed(cell).replace("\\n", "\n"));
    }
    return rows;
}

TEST(Recall, bringsBackTheRightMemoryInTwoLanguages) {
    TemporaryFolder folder;
    ManualClock clock;
    MemoryStore store(folder.path(), clock);
    std::map<QString, qint64> byKey;
    for (const auto& row : table("memories.txt")) {
        auto entry = await(store.remember({.content = row[3], .subject = row[2], .kind = *memoryKind(row[1])}));
        byKey[row[0]] = entry.id;
        clock.advance(8h);
    }

    // From 1; 0 when the memory does not come back.
    auto place = [&](const QString& key, const QString& question, MemoryStore::Recall options) {
        auto found = await(store.recall(question, options));
        auto right = std::find_if(found.begin(), found.end(), [&](auto& one) { return one.id == byKey.at(key); });
        return right == found.end() ? 0 : int(right - found.begin()) + 1;
    };
    int found = 0, foundByMeaningAlone = 0;
    QString report;
    for (const auto& row : table("questions.txt")) {
        MemoryStore::Recall wordsOnly;
        wordsOnly.minSimilarity = 2;
        int byWords = place(row[0], row[1], wordsOnly);
        int both = place(row[0], row[1], {});
        bool isFound = both >= 1 && both <= 3;
        found += isFound;
        foundByMeaningAlone += isFound && byWords == 0;
        report += QString("%1 (words alone: %2) %3\n").arg(both).arg(byWords).arg(row[1]);
    }
    EXPECT_GE(found, 36) << qPrintable(report);
    EXPECT_GE(foundByMeaningAlone, 8) << qPrintable(report);
    std::printf("%s%d found, %d by meaning alone\n", qPrintable(report), found, foundByMeaningAlone);
}

} // namespace orvane

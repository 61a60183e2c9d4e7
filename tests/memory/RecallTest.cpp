// Whether the right memory comes back, judged by what people really keep and ask.
#include "memory/HybridRanker.h"
#include "memory/MemoryStore.h"
#include "memory/SentenceEmbedding.h"

#include "base/Files.h"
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
        for (const auto& cell : line.split('|')) row.push_back(cell.trimmed().replace("\\n", "\n"));
    }
    return rows;
}

// A table of questions over 200 memories that one person could have. It passes for the quality of recall as a
// whole; which questions miss may change.
TEST(Recall, bringsBackTheRightMemoryInTwoLanguages) {
    TemporaryFolder folder;
    ManualClock clock;
    MemoryStore store(folder.path(), clock);
    std::map<QString, qint64> byKey;
    for (const auto& row : table("memories.txt")) {
        auto entry =
            await(store.remember({.content = row[3], .subject = row[2], .kind = *memoryKind(row[1])}));
        byKey[row[0]] = entry.id;
        clock.advance(8h);
    }

    // From 1; 0 when the memory does not come back.
    auto place = [&](const QString& key, const QString& question, const MemoryStore::Recall& options) {
        auto found = await(store.recall(question, options));
        auto right =
            std::find_if(found.begin(), found.end(), [&](auto& one) { return one.id == byKey.at(key); });
        return right == found.end() ? 0 : int(right - found.begin()) + 1;
    };
    MemoryStore::Recall wordsAlone;
    wordsAlone.minSimilarity = 2;
    int found = 0, foundByMeaningAlone = 0;
    QString report = "place, by words alone, question:\n";
    for (const auto& row : table("questions.txt")) {
        int byWords = place(row[0], row[1], wordsAlone);
        int both = place(row[0], row[1], {});
        bool isFound = both >= 1 && both <= 3;
        found += isFound;
        foundByMeaningAlone += isFound && byWords == 0;
        report += QString("%1  %2  %3\n").arg(both).arg(byWords).arg(row[1]);
    }
    std::printf("%d of 40 found, %d of them by meaning alone\n", found, foundByMeaningAlone);
    EXPECT_GE(found, 36) << qPrintable(report);
    EXPECT_GE(foundByMeaningAlone, 8) << qPrintable(report);
}

// What the default of `minSimilarity` rests on.
TEST(SentenceEmbedding, tellsParaphrasesFromUnrelatedTexts) {
    auto pairs = table("paraphrases.txt");
    double limit = MemoryStore::Recall().minSimilarity;
    double related = 0, unrelated = 0;
    for (const auto& question : pairs) {
        for (const auto& statement : pairs) {
            double similarity = HybridRanker::cosineSimilarity(sentenceEmbedding(question[0]),
                                                               sentenceEmbedding(statement[1]));
            (&question == &statement ? related : unrelated) += similarity >= limit;
        }
    }
    related /= double(pairs.size());
    unrelated /= double(pairs.size() * (pairs.size() - 1));
    std::printf("at %.2f: %.0f %% of the paraphrases, %.1f %% of the unrelated pairs\n", limit, 100 * related,
                100 * unrelated);
    EXPECT_GE(related, 0.8);
    EXPECT_LE(unrelated, 0.06);
}

TEST(SentenceEmbedding, leavesVietnameseToItsWords) {
    for (auto* text :
         {"Đi chợ", "toi thich ca phe sua da", "so bao hanh tu lanh de o dau", "cho anh xem email moi"}) {
        EXPECT_TRUE(looksVietnamese(text)) << text;
    }
    for (auto* text : {"can I bring the cat?", "Pays the rent to Mr Phuc", "ten hot dogs", "", "2026"}) {
        EXPECT_FALSE(looksVietnamese(text)) << text;
    }
    EXPECT_TRUE(sentenceEmbedding("toi thich ca phe sua da").empty());
    EXPECT_TRUE(sentenceEmbedding("12 xqzzt").empty());
    EXPECT_FALSE(sentenceEmbedding("coffee").empty());
}

} // namespace orvane

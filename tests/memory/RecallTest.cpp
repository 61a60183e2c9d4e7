// Whether the right memory comes back, judged by what people really keep and ask.
#include "memory/HybridRanker.h"
#include "memory/MemoryStore.h"
#include "memory/PlainCommand.h"
#include "memory/SentenceEmbedding.h"

#include "base/Files.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {

// The lines of a table in the data folder, each split at "|".
static std::vector<std::vector<QString>> table(const QString& name) {
    std::vector<std::vector<QString>> rows;
    // The file must exist, as the result is dereferenced without a check.
    for (const auto& line : QString::fromUtf8(*Files::read(TEST_DATA "/" + name)).split('\n')) {
        if (line.isEmpty() || line.startsWith('#')) continue;
        auto& row = rows.emplace_back();
        // A line cannot contain a real line break, so a cell writes it as a backslash and "n",
        // which is turned into one here.
        for (const auto& cell : line.split('|')) row.push_back(cell.trimmed().replace("\\n", "\n"));
    }
    return rows;
}

struct Recall : testing::Test {
    TemporaryFolder folder;
    ManualClock clock;
    MemoryStore store{folder.path(), clock};

    using Entries = std::vector<MemoryStore::Entry>;

    // Each row gives kind, subject and content. Eight hours pass after each, so the memories
    // differ in age as they would in real use. The kind must be a known one, since it is
    // dereferenced.
    void rememberHalfAYear() {
        for (const auto& row : table("memories.txt")) {
            await(store.remember({.content = row[2], .subject = row[1], .kind = *memoryKind(row[0])}));
            clock.advance(8h);
        }
    }
    bool bringsBack(const QString& question, const QString& memory) {
        auto found = await(store.recall(question));
        return std::ranges::any_of(found, [&](const auto& one) { return one.content == memory; });
    }
};

// A table of questions over what one person could have told. It passes for the quality of recall as a whole; which
// questions miss may change.
TEST_F(Recall, bringsBackTheRightMemoryInTwoLanguages) {
    rememberHalfAYear();
    // The table gives only the beginning of the expected memory. `std::min` keeps the range valid
    // when fewer than `count` were found.
    auto isAmongFirst = [](const Entries& found, const QString& beginning, size_t count) {
        return std::any_of(found.begin(), found.begin() + ptrdiff_t(std::min(count, found.size())),
                           [&](const auto& one) { return one.content.startsWith(beginning); });
    };
    MemoryStore::Recall wordsAlone;
    // A cosine similarity cannot exceed 1, so a limit of 2 rules out matches by meaning and leaves
    // those by words.
    wordsAlone.minSimilarity = 2;
    auto questions = table("questions.txt");
    int found = 0, foundByMeaningAlone = 0, given = 0;
    QString missed;
    for (const auto& row : questions) {
        auto memories = await(store.recall(row[1]));
        given += int(memories.size());
        if (isAmongFirst(memories, row[0], 3)) {
            ++found;
            // The search by words gets four places where the full one gets three. A memory that
            // words alone bring to fourth place is therefore not credited to meaning.
            foundByMeaningAlone += !isAmongFirst(await(store.recall(row[1], wordsAlone)), row[0], 4);
        } else {
            missed += row[1] + "\n";
        }
    }
    double count = double(questions.size());
    std::printf("%d of %.0f found, %d of them by meaning alone; %.1f memories a question\n", found, count,
                foundByMeaningAlone, given / count);
    // With 100 questions, 85 must be found and 5 of them must need the meaning. The questions
    // missed are printed on failure.
    EXPECT_GE(found, 0.85 * count) << qPrintable(missed);
    EXPECT_GE(foundByMeaningAlone, 0.05 * count);
}

TEST_F(Recall, leavesPastSessionsOutOfPlainCommands) {
    rememberHalfAYear();
    for (const auto& row : table("commands.txt")) {
        auto found = await(store.recall(row[0], {.kind = MemoryStore::Kind::episode}));
        // The message is built only if the check fails, so `front()` is not called on an empty
        // result.
        EXPECT_TRUE(found.empty()) << qPrintable(row[0] + " brought back " + found.front().content);
    }
    // These look like commands or short questions, but what the person told before can matter to
    // them, so they must not count as plain.
    for (auto* request : {"open the report that we wrote for Priya", "mở lại bài hôm qua",
                          "order my usual drink", "when does the shop open?", "tặng gì cho vợ"}) {
        EXPECT_FALSE(isPlainCommand(request)) << request;
    }
}

TEST_F(Recall, tellsVietnameseWordsFromTheStopWordsThatTheyResemble) {
    // Without accents "lái" looks like "lại", "cửa" like "của" and "vé" like "về". If stop words
    // were compared in that form, the one word that matters in each question would be thrown away.
    const QString licence = "Bằng lái hết hạn tháng mười", remote = "Điều khiển cửa cuốn ở tủ giày",
                  tickets = "Hai vé xem kịch tối chủ nhật", home = "Sẽ lại về quê của vợ";
    for (const auto& content : {licence, remote, tickets, home})
        await(store.remember({.content = content, .kind = MemoryStore::Kind::fact}));
    EXPECT_TRUE(bringsBack("lái thì sao", licence));
    EXPECT_TRUE(bringsBack("cửa đâu rồi", remote));
    EXPECT_TRUE(bringsBack("còn vé không", tickets));
    EXPECT_TRUE(bringsBack("là của ai", home)) << "with no other words, these are looked for";
}

// What the default of `minSimilarity` rests on.
TEST(SentenceEmbedding, tellsParaphrasesFromUnrelatedTexts) {
    auto pairs = table("paraphrases.txt");
    // Taken from the store's own default, so changing that default is tested here.
    double limit = MemoryStore::Recall().minSimilarity;
    double related = 0, unrelated = 0;
    for (const auto& question : pairs) {
        // Pairs each question with each statement. Only those from the same row belong together,
        // which the comparison of addresses tells; both loops must therefore go by reference.
        for (const auto& statement : pairs) {
            double similarity = HybridRanker::cosineSimilarity(sentenceEmbedding(question[0]),
                                                               sentenceEmbedding(statement[1]));
            (&question == &statement ? related : unrelated) += similarity >= limit;
        }
    }
    related /= double(pairs.size());
    // With n rows there are n related pairs and n * (n - 1) unrelated ones: 50 rows give 50 and
    // 2450.
    unrelated /= double(pairs.size() * (pairs.size() - 1));
    std::printf("at %.2f: %.0f %% of the paraphrases, %.1f %% of the unrelated pairs\n", limit, 100 * related,
                100 * unrelated);
    EXPECT_GE(related, 0.8);
    EXPECT_LE(unrelated, 0.06);
}

TEST(SentenceEmbedding, leavesVietnameseToItsWords) {
    // Vietnamese typed without accents must be recognised too, while English that contains words
    // such as "can", "ten" or "hot" must not be taken for it.
    for (auto* text :
         {"Đi chợ", "toi thich ca phe sua da", "so bao hanh tu lanh de o dau", "cho anh xem email moi"}) {
        EXPECT_TRUE(looksVietnamese(text)) << text;
    }
    for (auto* text : {"can I bring the cat?", "Pays the rent to Mr Phuc", "ten hot dogs", "", "2026"}) {
        EXPECT_FALSE(looksVietnamese(text)) << text;
    }
    // An empty embedding means that there is nothing to compare by meaning. That holds for
    // Vietnamese and for text without a known word, so such memories are found by their words
    // alone.
    EXPECT_TRUE(sentenceEmbedding("toi thich ca phe sua da").empty());
    EXPECT_TRUE(sentenceEmbedding("12 xqzzt").empty());
    EXPECT_FALSE(sentenceEmbedding("coffee").empty());
}

} // namespace orvane

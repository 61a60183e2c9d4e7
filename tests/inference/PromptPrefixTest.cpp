#include "inference/PromptPrefix.h"

#include "base/Files.h"
#include "inference/ScriptedRuntime.h"
#include "inference/llama/LlamaRuntime.h"
#include "models/HubCache.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

using namespace orvane;
using Slot = PromptPrefix::Slot;

namespace {

struct Reader {
    explicit Reader(int capacity = 16384, bool forgets = false) {
        runtime.capacity = capacity;
        runtime.forgets = forgets;
    }
    int reused(Slot slot, const QString& system, const QString& rest) {
        return prefix.read(slot, model.prompt({Message::system(system), Message::user(rest)}), {}).reused;
    }

    ScriptedRuntime runtime;
    ScriptedModel model{runtime};
    PromptPrefix prefix{model};
};

} // namespace

TEST(PromptPrefix, readsOnlyWhatIsNew) {
    Reader reader;
    QString system(400, 's');
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, "one"), 0);
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, "one and two"), 403);
    EXPECT_EQ(reader.runtime.tokensRead, 404 + 9);
    // The same prompt once more needs its last token, which gives the reply's first one.
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, "one and two"), 411);

    // Slots keep to themselves, and `none` takes part in nothing.
    EXPECT_EQ(reader.reused(Slot::understanding, system, "one and two"), 0);
    EXPECT_EQ(reader.reused(Slot::none, system, "one and two"), 0);
    EXPECT_EQ(reader.reused(Slot::none, system, "one and two"), 0);
    EXPECT_EQ(reader.reused(Slot::understanding, system, "one and two"), 411);

    reader.prefix.clear();
    EXPECT_TRUE(reader.prefix.isEmpty());
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, "one"), 0);
}

TEST(PromptPrefix, aStrangePromptLeavesTheKeptOnesAlone) {
    Reader reader;
    QString system(400, 's');
    reader.reused(Slot::orchestrator, system, "one");
    // 255 tokens in common are too few, 256 are enough.
    EXPECT_EQ(reader.reused(Slot::orchestrator, QString(255, 's') + QString(300, 'x'), "letter"), 0);
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, "two"), 400);
    EXPECT_EQ(reader.reused(Slot::orchestrator, QString(256, 's') + QString(300, 'y'), "letter"), 256);
}

TEST(PromptPrefix, goesBackAsFarAsTheModelMust) {
    Reader reader(16384, true);
    QString system(400, 's');
    reader.reused(Slot::orchestrator, system, "one");
    // A new conversation shares a little more than the system text, but only its end was marked.
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, "or"), 400);
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, "or more"), 402);

    // Where other tools begin was not marked at first; it is from the second time on.
    EXPECT_EQ(reader.reused(Slot::orchestrator, system + QString(300, 'a'), "one"), 400);
    EXPECT_EQ(reader.reused(Slot::orchestrator, QString(300, 's') + QString(300, 'b'), "one"), 0);
    EXPECT_EQ(reader.reused(Slot::orchestrator, QString(300, 's') + QString(300, 'c'), "one"), 300);
}

// Requests begin alike, then have other tools, then other words.
TEST(PromptPrefix, spareRealModelsMostOfTheirPrompts) {
    for (const char* kind : {"plain", "window", "recurrent"}) {
        LlamaRuntime runtime;
        auto model = runtime.load({.weights = QString(TEST_MODELS "/%1.gguf").arg(kind)},
                                  {.capacity = 4096, .threads = 1}, {});
        PromptPrefix prefix(*model);
        auto reused = [&](const QString& tool, const QString& words) {
            auto system = QString("Be brief and polite. ").repeated(120) + tool.repeated(200);
            return prefix
                .read(Slot::orchestrator, model->prompt({Message::system(system), Message::user(words)}), {})
                .reused;
        };
        reused("open", "one");
        reused("click", "two");
        EXPECT_GT(reused("press", "three"), 550) << kind;
        EXPECT_GT(reused("press", "four"), 750) << kind;
        EXPECT_GT(reused("fill", "five"), 550) << kind;
    }
}

// After a start, the system text comes from the disk, and never from a file that was damaged.
TEST(PromptPrefix, remembersSystemTextsOnTheDisk) {
    for (const char* kind : {"plain", "window", "recurrent"}) {
        SCOPED_TRACE(kind);
        TemporaryFolder folder;
        ModelFiles files{.weights = QString(TEST_MODELS "/%1.gguf").arg(kind), .weightsSha256 = "1"};
        auto system = Message::system(QString("Be brief and polite. ").repeated(80));
        auto start = [&](const QString& words) {
            auto model = LlamaRuntime().load(files, {.capacity = 2048, .threads = 1}, {});
            PromptPrefix prefix(*model, folder.path("read"));
            auto [cache, reused] =
                prefix.read(Slot::orchestrator, model->prompt({system, Message::user(words)}), {});
            auto likely = cache.logits();
            return std::pair(reused, std::ranges::max_element(likely) - likely.begin());
        };
        auto [reused, word] = start("one");
        EXPECT_EQ(reused, 0);
        EXPECT_GT(start("two").first, 350);
        EXPECT_EQ(start("one").second, word);

        if (kind != std::string_view("window")) continue;
        auto kept = HubCache::filesIn(folder.path("read"));
        ASSERT_EQ(kept.size(), 1u);
        auto bytes = Files::read(folder.path("read/" + kept[0])).value();
        bytes[bytes.size() / 2] = char(bytes[bytes.size() / 2] ^ 1);
        Files::write(folder.path("read/" + kept[0]), bytes);
        EXPECT_EQ(start("two").first, 0);
        // It was read and written again.
        EXPECT_GT(start("two").first, 350);
        Files::write(folder.path("read/" + kept[0]), bytes.first(bytes.size() / 2));
        EXPECT_EQ(start("two").first, 0);
    }
}

TEST(PromptPrefix, fitsIntoTheModelsMemory) {
    Reader reader(1000);
    QString system(400, 's');
    reader.reused(Slot::understanding, system, "one");
    reader.reused(Slot::orchestrator, system, "two");
    // Both cannot stay beside this one.
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, QString(400, 'u')), 400);
    EXPECT_EQ(reader.reused(Slot::understanding, system, "one"), 0);

    // What nobody will go on from goes before what somebody will.
    reader.prefix.clear();
    reader.reused(Slot::orchestrator, system, "one");
    reader.reused(Slot::none, QString(400, 'n'), "once");
    EXPECT_EQ(reader.reused(Slot::understanding, QString(300, 'u'), "two"), 0);
    EXPECT_EQ(reader.reused(Slot::orchestrator, system, "three"), 400);
}

#include "inference/NativeProvider.h"

#include "base/Files.h"
#include "desktop/SimulatedMachine.h"
#include "inference/ScriptedRuntime.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDir>

#include <gtest/gtest.h>

#include <thread>

namespace orvane {

using Kind = ModelStatus::Phase::Kind;

struct NativeProviderTest : testing::Test {
    TemporaryFolder folder;
    ManualClock clock;
    Settings settings;
    SimulatedMemory memory;
    ModelCatalogue catalogue{settings, memory};
    // One that cannot see, the one that sees for it, and one that can do both.
    const QString blind = ModelCatalogue::lightText().id;
    const QString eyes = ModelCatalogue::separateVision().id;
    const QString seeing = ModelCatalogue::compactText().id;
    ModelManifest manifest{{{blind, "m/blind", "main", {{"weights.gguf", ""}}},
                            {eyes, "m/eyes", "main", {{"weights.gguf", ""}}},
                            {seeing, "m/seeing", "main", {{"weights.gguf", ""}}}}};
    HubClient hub{HubCache{folder.path("hub")}, clock, QUrl("http://127.0.0.1:1")};
    GatedHubDownloader downloader{NetworkGate::closed(), hub, clock, manifest};
    ModelStorage storage{hub.cache(), folder.path("speech"), OrvanePaths::below(folder.path("data")),
                         manifest};
    ModelStatus status{catalogue, downloader, storage, settings, clock, [] { return false; }};
    ScriptedRuntime runtime;
    std::vector<Kind> phases;
    Subscription watching = status.observe([this](const ModelStatus::State& state) {
        if (phases.empty() || phases.back() != state.phase.kind) phases.push_back(state.phase.kind);
    });
    std::optional<NativeProvider> provider;

    void SetUp() override {
        for (const char* name : {"blind", "eyes", "seeing"}) {
            auto repository = folder.path(QString("hub/models--m--%1").arg(name));
            QDir().mkpath(repository + "/refs");
            QDir().mkpath(repository + "/snapshots/c0ffee");
            Files::write(repository + "/refs/main", "c0ffee");
            Files::write(repository + "/snapshots/c0ffee/weights.gguf", "weights");
        }
        choose(blind);
        provider.emplace(
            NativeProvider::Services{runtime, catalogue, downloader, status, settings, clock, {}});
    }
    void TearDown() override {
        await(provider->waitUntilIdle(5s), clock);
        provider.reset();
        settle();
        EXPECT_EQ(runtime.models, 0);
    }
    void choose(const QString& model) {
        settings.set("orvane.model.chosen", model);
        status.refreshSelection();
    }

    RequestScope scope() { return RequestScope::background(clock); }
    Task<QString> ask(const QString& text = "hello") {
        return provider->generateComplete({.messages = {Message::user(text)}, .maxTokens = 50}, scope());
    }
};

TEST_F(NativeProviderTest, loadsOnceForAllWhoWait) {
    runtime.replies = {"one", "two", "three"};
    phases.clear();
    auto first = ask(), second = ask();
    EXPECT_EQ(await(std::move(first)), "one");
    EXPECT_EQ(await(std::move(second)), "two");
    EXPECT_EQ(runtime.loads, 1);
    EXPECT_EQ(phases, (std::vector{Kind::loading, Kind::ready}));

    // A model that cannot see has another one beside it for pictures.
    EXPECT_EQ(await(provider->describeImage("picture.png", "What is it?", scope())), "three");
    EXPECT_EQ(runtime.models, 2);
}

TEST_F(NativeProviderTest, oneModelServesWordsAndPictures) {
    choose(seeing);
    runtime.replies = {"a cat", "hello"};
    EXPECT_EQ(await(provider->describeImage("picture.png", "What is it?", scope())), "a cat");
    EXPECT_EQ(await(ask()), "hello");
    EXPECT_EQ(runtime.loads, 1);
    EXPECT_EQ(status.state().phase.kind, Kind::ready);
}

TEST_F(NativeProviderTest, changesToTheModelThatThePersonChose) {
    runtime.replies = {"one", "two"};
    await(ask());
    choose(seeing);
    EXPECT_EQ(await(ask()), "two");
    EXPECT_EQ(runtime.loads, 2);
    EXPECT_TRUE(runUntil([&] { return runtime.models == 1; }));
}

TEST_F(NativeProviderTest, keepsNoModelThatThePersonLeftWhileItLoaded) {
    runtime.replies = {"one", "two"};
    auto first = ask();
    ASSERT_EQ(status.state().phase.kind, Kind::loading);
    choose(seeing);
    EXPECT_EQ(status.state().phase.kind, Kind::downloaded);
    // Whoever waited for it still has his answer.
    EXPECT_EQ(await(std::move(first)), "one");
    EXPECT_EQ(status.state().phase.kind, Kind::downloaded);
    EXPECT_EQ(await(ask()), "two");
    EXPECT_EQ(status.state().phase.kind, Kind::ready);
    EXPECT_TRUE(runUntil([&] { return runtime.models == 1; }));
}

TEST_F(NativeProviderTest, triesAgainAfterAFailedLoad) {
    runtime.failure = "no such architecture";
    EXPECT_THROW(await(ask()), Error);
    EXPECT_EQ(status.state().phase.kind, Kind::failed);
    runtime.failure.reset();
    runtime.replies = {"fine"};
    EXPECT_EQ(await(ask()), "fine");
    EXPECT_EQ(status.state().phase.kind, Kind::ready);
}

TEST_F(NativeProviderTest, unloadsWhenTheWorkHasEnded) {
    runtime.replies = {"one", "two", "three"};
    await(ask());
    // Asked for in the middle of a reply.
    std::atomic<bool> reading = false, goOn = false;
    runtime.beforeReading = [&] {
        reading = true;
        while (!goOn) std::this_thread::yield();
    };
    auto reply = ask("and then?");
    ASSERT_TRUE(runUntil([&] { return reading.load(); }));
    await(provider->unload());
    EXPECT_EQ(status.state().phase.kind, Kind::ready);
    goOn = true;
    EXPECT_EQ(await(std::move(reply)), "two");
    EXPECT_TRUE(runUntil([&] { return status.state().phase.kind == Kind::downloaded; }));
    EXPECT_TRUE(runUntil([&] { return runtime.models == 0; }));

    // The same when a picture cannot be read.
    runtime.beforeReading = {};
    await(ask());
    auto look = provider->describeImage("", "What is it?", scope());
    await(provider->handleMemoryPressure(true));
    EXPECT_THROW(await(std::move(look)), Error);
    EXPECT_TRUE(runUntil([&] { return runtime.models == 0; }));
}

TEST_F(NativeProviderTest, remembersThatMemoryWasShortDuringALoad) {
    settings.set("orvane.model.preferStrongest", true);
    auto warm = provider->warmUp();
    ASSERT_EQ(status.state().phase.kind, Kind::loading);
    await(provider->handleMemoryPressure(true));
    EXPECT_FALSE(settings.boolean("orvane.model.preferStrongest"));
    // Nothing is there yet, and asking once more does not mean that all is done.
    await(provider->unload());
    await(std::move(warm));
    EXPECT_TRUE(runUntil([&] { return runtime.loads == 1 && runtime.models == 0; }));
    EXPECT_EQ(status.state().phase.kind, Kind::downloaded);
}

TEST_F(NativeProviderTest, aWarningCostsTheKeptPromptsAlone) {
    QString question(400, 'q');
    await(ask(question));
    int before = runtime.tokensRead;
    await(ask(question + "?"));
    EXPECT_LT(runtime.tokensRead - before, 10);
    await(provider->handleMemoryPressure(false));
    before = runtime.tokensRead;
    await(ask(question + "!"));
    EXPECT_GT(runtime.tokensRead - before, 400);
    EXPECT_EQ(runtime.loads, 1);
}

TEST_F(NativeProviderTest, stopsWhenNobodyReadsAnyMore) {
    runtime.replies = {QByteArray(100'000, 'x'), "next"};
    auto request = GenerateRequest{.messages = {Message::user("go")}, .maxTokens = 1'000'000};
    {
        auto events = provider->generate(request, scope());
        await(events.next());
    }
    EXPECT_EQ(await(ask()), "next");
}

} // namespace orvane

/*
 * Takes a NativeProvider through loading, answering, changing models and unloading, with a
 * scripted runtime in place of real models. The fixture lays out a model cache on the disk,
 * chooses the model that cannot see and only then makes the provider. Tests set the replies, ask,
 * and read the result from the runtime's counters and the phases of the status. Reading happens
 * away from the test's own thread, so hooks and tests share atomics, and what happens after a
 * reply is awaited with runUntil.
 */
#include "inference/NativeProvider.h"

#include "base/Files.h"
#include "desktop/SimulatedMachine.h"
#include "inference/Logits.h"
#include "inference/ScriptedRuntime.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QDir>

#include <gtest/gtest.h>

#include <thread>

namespace orvane {

using Kind = ModelStatus::Phase::Kind;

static Task<bool> refuse() { co_return false; }

// The order of the members matters: each is built from those above it and destroyed before them.
// The list of phases stands above the subscription that writes to it for the same reason.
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
    // The gate is closed, so a download that a test starts is refused and ends as airGapSealed.
    GatedHubDownloader downloader{NetworkGate::closed(), hub, clock, manifest};
    ModelStorage storage{hub.cache(), OrvanePaths::below(folder.path("data"))};
    ModelStatus status{catalogue, downloader, storage, clock, [] { return false; }};
    ScriptedRuntime runtime;
    std::vector<Kind> phases;
    Subscription watching = status.observe([this](const ModelStatus::State& state) {
        // Keeps changes of phase only: loading, loading, ready is recorded as loading, ready.
        if (phases.empty() || phases.back() != state.phase.kind) phases.push_back(state.phase.kind);
    });
    std::optional<NativeProvider> provider;

    void SetUp() override {
        for (const char* name : {"blind", "eyes", "seeing"}) {
            auto repository = folder.path(QString("hub/models--m--%1").arg(name));
            QDir().mkpath(repository + "/refs");
            QDir().mkpath(repository + "/snapshots/c0ffee");
            // The manifest asks for the revision "main". This file leads from that name to the
            // snapshot folder "c0ffee", where the weights lie.
            Files::write(repository + "/refs/main", "c0ffee");
            Files::write(repository + "/snapshots/c0ffee/weights.gguf", "weights");
        }
        choose(blind);
        provider.emplace(
            NativeProvider::Services{runtime, catalogue, downloader, status, settings, clock, {}});
    }
    // Work that still runs may hold a model, so the provider is idle before it goes, and what is
    // left over gets its turn before the count. A model that anything still holds fails the test.
    void TearDown() override {
        await(provider->waitUntilIdle(5s), clock);
        provider.reset();
        settle();
        EXPECT_EQ(runtime.models, 0);
    }
    // The status is refreshed at once, as tests look at its phase before the next request is made.
    void choose(const QString& model) {
        settings.set("orvane.model.chosen", model);
        status.refreshSelection();
    }

    RequestScope scope() { return RequestScope::background(clock); }
    // The request gets going before anybody awaits the task: tests expect the loading phase right
    // after this call.
    Task<QString> ask(const QString& text = "hello") {
        return provider->generateComplete({.messages = {Message::user(text)}, .maxTokens = 50}, scope());
    }
};

TEST_F(NativeProviderTest, loadsOnceForAllWhoWait) {
    runtime.replies = {"one", "two", "three"};
    phases.clear();
    // Both requests are under way before either is awaited, so the second one meets a load that
    // has already begun.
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
    // The old model may go a little later than the new one answers, so this waits for it instead
    // of counting at once.
    EXPECT_TRUE(runUntil([&] { return runtime.models == 1; }));
}

TEST_F(NativeProviderTest, keepsNoModelThatThePersonLeftWhileItLoaded) {
    runtime.replies = {"one", "two"};
    auto first = ask();
    ASSERT_EQ(status.state().phase.kind, Kind::loading);
    choose(seeing);
    // The phase now speaks of the new choice, which is on the disk but not loaded. When the old
    // load ends, it must not turn this into ready.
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

TEST_F(NativeProviderTest, tellsADamagedModelByNameAndChecksItsFiles) {
    runtime.replies = {"one"};
    await(ask());
    // Something has written over the weights, behind the back of size and time.
    auto weights = folder.path("hub/models--m--blind/snapshots/c0ffee/weights.gguf");
    auto time = QFileInfo(weights).lastModified();
    // The new content is seven bytes long like the old, and the time is put back below, so only
    // reading the bytes can show the change.
    Files::write(weights, "wEIGHTS");
    QFile file(weights);
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(time, QFile::FileModificationTime));
    file.close();
    // The model was loaded before its file changed. What gives the damage away is a reply made
    // from numbers that are none.
    runtime.nonsense = {std::numeric_limits<float>::quiet_NaN(), 0, ScriptedRuntime::tokenCount};
    try {
        await(ask());
        ADD_FAILURE() << "it answered";
    } catch (const DamagedModel& error) {
        EXPECT_EQ(error.description, "The model Qwen 3.5 4B is damaged.");
    }
    // The request fails before its cause is settled: the files are checked afterwards, and only
    // then does the status change.
    EXPECT_TRUE(runUntil([&] { return status.state().phase.kind == Kind::failed; }));
    EXPECT_EQ(status.state().lastErrorCategory, UserFacingError::Category::checksumMismatch);
    EXPECT_FALSE(downloader.isCached(blind)) << "the settings offer a new download";
}

// The graphics processor is gone, or has no room for what the model reads.
TEST_F(NativeProviderTest, aModelThatIsLostIsLoadedAgainForTheSameRequest) {
    runtime.replies = {"one", "two", "three"};
    await(ask());
    runtime.isLost = true;
    // The caller sees no error, and the lost attempt has used up no reply, or this would be
    // "three".
    EXPECT_EQ(await(ask()), "two");
    EXPECT_EQ(runtime.loads, 2);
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
    // This returns while the reply is still held up in the hook. The model must stay until that
    // reply is finished, so the phase remains ready and the unloading comes later.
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
    // A look that fails must let go of its model as a finished reply does, or the unloading that
    // was asked for would wait for ever.
    EXPECT_THROW(await(std::move(look)), Error);
    EXPECT_TRUE(runUntil([&] { return runtime.models == 0; }));
}

TEST_F(NativeProviderTest, givesUpALoadWhenMemoryIsShort) {
    settings.set("orvane.model.preferStrongest", true);
    auto warm = provider->warmUp();
    ASSERT_EQ(status.state().phase.kind, Kind::loading);
    // Unlike unload(), which lets a load finish first, a severe warning gives it up before the
    // runtime counts it. It also takes back the wish for the strongest model, and the warm-up ends
    // without an exception.
    await(provider->handleMemoryPressure(true));
    EXPECT_FALSE(settings.boolean("orvane.model.preferStrongest"));
    await(std::move(warm));
    EXPECT_EQ(runtime.loads, 0);
    EXPECT_EQ(status.state().lastErrorCategory, UserFacingError::Category::memoryPressure);
    runtime.replies = {"later"};
    EXPECT_EQ(await(ask()), "later");
}

TEST_F(NativeProviderTest, unloadsAfterALoadThatNobodyWantsAnyMore) {
    auto warm = provider->warmUp();
    await(provider->unload());
    // Nothing is there yet, and asking once more does not mean that all is done.
    await(provider->unload());
    await(std::move(warm));
    // The load still runs to its end, hence the count of one, and its model is dropped afterwards.
    EXPECT_TRUE(runUntil([&] { return runtime.loads == 1 && runtime.models == 0; }));
    EXPECT_EQ(status.state().phase.kind, Kind::downloaded);
}

// Only a person's yes to the download fetches anything.
TEST_F(NativeProviderTest, fetchesNoModelUnasked) {
    Files::remove(folder.path("hub"));
    int asked = 0;
    // This is no coroutine itself, so a question is counted when it is put, even if nobody awaits
    // the answer.
    auto count = [&asked](QString) -> Task<bool> {
        ++asked;
        return refuse();
    };
    GatedHubDownloader counting(NetworkGate{count}, hub, clock, manifest);
    NativeProvider careful({runtime, catalogue, counting, status, settings, clock});
    auto failure = [&](Task<QString> call) {
        try {
            await(std::move(call));
        } catch (const Error& error) {
            return error.description;
        }
        // A call that succeeds gives an empty text, which does not start with "no model" and so
        // fails the test.
        return QString();
    };
    EXPECT_TRUE(failure(careful.generateComplete({.messages = {Message::user("hi")}}, scope()))
                    .startsWith("no model"));
    bool isOffered = false;
    auto offer = status.pictureModelMissing.connect([&] { isOffered = true; });
    EXPECT_TRUE(failure(careful.describeImage("picture.png", "What is it?", scope())).startsWith("no model"));
    EXPECT_TRUE(isOffered);
    await(careful.warmUp());
    EXPECT_EQ(asked, 0);
    // The one that sees for it comes along.
    await(careful.download());
    EXPECT_GT(asked, 0);
}

TEST_F(NativeProviderTest, wordsDoNotWaitForAModelThatReadsPictures) {
    Files::remove(folder.path("hub/models--m--eyes"));
    // The model for words is on the disk and gets loaded, while the one for pictures meets the
    // closed gate. That error is kept in the status and does not come out of this call.
    await(provider->download());
    EXPECT_EQ(runtime.loads, 1);
    // The person is told, until they go on.
    EXPECT_EQ(status.state().lastErrorCategory, UserFacingError::Category::airGapSealed);
    runtime.replies = {"fine"};
    EXPECT_EQ(await(ask()), "fine");
    EXPECT_EQ(status.state().phase.kind, Kind::ready);
}

// The time in which a model loads and reads is nobody's fault.
TEST_F(NativeProviderTest, aRequestWaitsUntilItsReplyBegins) {
    runtime.replies = {QByteArray(100, 'x')};
    std::atomic<bool> reading = false, goOn = false;
    runtime.beforeReading = [&] {
        reading = true;
        while (!goOn) std::this_thread::yield();
    };
    auto request = scope();
    auto events = provider->generate({.messages = {Message::user("go")}, .maxTokens = 50}, request);
    // The request's time stands still from the start, through loading and reading, and runs again
    // once the reply begins, even before anybody takes an event.
    EXPECT_TRUE(request->waits.paused());
    ASSERT_TRUE(runUntil([&] { return reading.load(); }));
    EXPECT_TRUE(request->waits.paused());
    goOn = true;
    EXPECT_TRUE(runUntil([&] { return !request->waits.paused(); }));
    while (await(events.next())) continue;
}

TEST_F(NativeProviderTest, readsUsualBeginningsAheadUntilSomebodyAsks) {
    // The scripted model has about one token for each character, so such a prompt takes some 1505:
    // 1000 that all share, 500 of the letter's own and 5 for "time?".
    auto systemText = [](char letter) { return Message::system(QString(1000, 'i') + QString(500, letter)); };
    std::vector<GenerateRequest> usual;
    for (char letter : {'a', 'b'}) usual.push_back({.messages = {systemText(letter), Message::user("?")}});
    // Of which the template leaves nothing.
    usual.insert(usual.begin(), {.messages = {Message::system({}), Message::user({})}});
    runtime.stateKey = "model 1";
    provider.emplace(NativeProvider::Services{
        runtime, catalogue, downloader, status, settings, clock, {}, folder.path("beginnings")});
    std::atomic<int> reads = 0;
    runtime.beforeReading = [&] { ++reads; };
    provider->expect([usual] { return usual; });
    await(provider->warmUp());
    ASSERT_TRUE(runUntil([&] { return reads >= 3; }));
    await(provider->waitUntilIdle(5s), clock);

    auto newTokens = [&](char letter) {
        int before = runtime.tokensRead;
        runtime.replies = {"fine"};
        GenerateRequest request{.messages = {systemText(letter), Message::user("time?")}, .maxTokens = 10};
        EXPECT_EQ(await(provider->generateComplete(request, scope())), "fine");
        return runtime.tokensRead - before;
    };
    EXPECT_LT(newTokens('a'), 15);
    EXPECT_LT(newTokens('b'), 15);
    // The next step of a request is to find what the last one has read.
    provider->forgetPrefix();
    newTokens('b');
    ASSERT_TRUE(runUntil([&] { return clock.nextTimer().has_value(); }));
    EXPECT_EQ(clock.nextTimer(), 10s);
    // The next start finds them on the disk, and so does a request that nobody foresaw.
    provider->expect({});
    // Unloading takes the prompts in memory along, so what the next request need not read has come
    // from the folder.
    await(provider->unload());
    ASSERT_TRUE(runUntil([&] { return runtime.models == 0; }));
    EXPECT_LT(newTokens('b'), 15);
    // Nobody has read the text of 'c' before, but its first 1000 tokens are those of the others.
    // That leaves 500 and the question, about 505.
    EXPECT_LT(newTokens('c'), 515);
    // Of another model they are of no use.
    await(provider->unload());
    ASSERT_TRUE(runUntil([&] { return runtime.models == 0; }));
    runtime.stateKey = "model 2";
    // The files were kept under another key, so the whole prompt is read again.
    EXPECT_GT(newTokens('b'), 1500);
}

TEST_F(NativeProviderTest, aWarningCostsTheKeptPromptsAlone) {
    QString question(400, 'q');
    await(ask(question));
    int before = runtime.tokensRead;
    await(ask(question + "?"));
    EXPECT_LT(runtime.tokensRead - before, 10);
    // A mild warning drops what was read but not the model: the next question reads all of its 401
    // characters again, and the number of loads stays at one.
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
        // The stream ends with this block, long before its 100,000 characters are through. The
        // next request gets its answer only if the provider gives up the rest.
        auto events = provider->generate(request, scope());
        await(events.next());
    }
    EXPECT_EQ(await(ask()), "next");
}

} // namespace orvane

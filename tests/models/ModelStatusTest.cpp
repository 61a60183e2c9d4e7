#include "DownloadTest.h"

#include "desktop/SimulatedMachine.h"
#include "models/ModelStatus.h"

namespace orvane {

using Kind = ModelStatus::Phase::Kind;

struct ModelStatusTest : DownloadTest {
    Settings settings;
    SimulatedMemory memory;
    ModelCatalogue catalogue{settings, memory};
    std::optional<ModelStorage> storage;
    std::optional<ModelStatus> status;
    bool speechInstalled = false;

    void SetUp() override {
        DownloadTest::SetUp();
        storage.emplace(cache, folder.path("speech"), OrvanePaths::below(folder.path("orvane")), *manifest);
        status.emplace(catalogue, *downloader, *storage, clock, [this] { return speechInstalled; });
    }

    Kind phase() const { return status->state().phase.kind; }

    // As the provider loads a model.
    Task<> load() {
        status->loadingStarted();
        GatedHubDownloader::Request request{
            .id = id, .progress = [this](const DownloadProgress& progress) { status->report(progress); }};
        try {
            co_await downloader->download(request);
            status->loaded();
        } catch (...) {
            status->failed(std::current_exception());
        }
    }
    // As the person's first start goes.
    Task<> setUp(ModelStatus::Setup setup) {
        setup.speechProgress(0.5);
        setup.speechFinished();
        setup.stage(L10n::Key::stDownloadingModel);
        co_await load();
    }
    // Until the download has stalled with some of the file on the disk.
    void stall(Task<> work) {
        hub.stallsAfter = {1'000'000};
        spawn(std::move(work), "test");
        ASSERT_TRUE(runUntil([&] { return partialSize() == 1'000'000; }));
    }
};

TEST_F(ModelStatusTest, followsASetUpFromNothingToReady) {
    EXPECT_EQ(phase(), Kind::notDownloaded);
    EXPECT_EQ(status->state().gigabytes, 6.9);
    std::vector<Kind> phases;
    auto watching = status->observe([&](const ModelStatus::State& state) {
        if (phases.empty() || phases.back() != state.phase.kind) phases.push_back(state.phase.kind);
    });
    speechInstalled = true;
    await(setUp(status->beginSetupOperation(L10n::Key::stDownloadingSpeech)), clock);
    EXPECT_EQ(phases, (std::vector{Kind::notDownloaded, Kind::downloading, Kind::loading, Kind::ready}));
    EXPECT_TRUE(status->state().speechModelsReady);
    EXPECT_FALSE(status->state().isOperationActive);
    EXPECT_EQ(status->state().activeStageKey, std::nullopt);

    // What comes late, or from the vision model, changes nothing.
    status->report({.received = 5, .total = 10});
    EXPECT_EQ(phase(), Kind::ready);
    status->unloaded();
    EXPECT_EQ(phase(), Kind::downloaded);
}

TEST_F(ModelStatusTest, measuresTheLastSeconds) {
    status->loadingStarted();
    auto after = [&](Duration time, qint64 received) {
        clock.advance(time);
        status->report({.received = received, .total = 100'000});
        return status->state().bytesPerSecond;
    };
    EXPECT_EQ(after(0s, 1'000), std::nullopt);
    EXPECT_EQ(after(400ms, 2'000), std::nullopt);
    EXPECT_EQ(after(600ms, 3'000), 2'000);
    EXPECT_EQ(status->secondsLeft(), 48.5);
    // After a minute without anything it is measured afresh.
    after(60s, 4'000);
    EXPECT_EQ(after(1s, 9'000), 5'000);
}

TEST_F(ModelStatusTest, pausesAndCancelsForGood) {
    // Somebody else's download in the shared cache.
    auto others = folder.path("hub/models--some--body/blobs/x.incomplete");
    Files::write(others, "theirs");
    auto partial = blob("weights.gguf") + ".incomplete";

    stall(setUp(status->beginSetupOperation(L10n::Key::stDownloadingModel)));
    await(status->pauseActiveDownload());
    EXPECT_FALSE(downloader->isDownloading());
    EXPECT_TRUE(status->state().isDownloadPaused);
    EXPECT_EQ(phase(), Kind::downloading);
    EXPECT_TRUE(QFileInfo::exists(partial));

    status->resumeActiveDownload();
    hub.stallsAfter = {500'000};
    spawn(load(), "test");
    ASSERT_TRUE(runUntil([&] { return partialSize() == 1'500'000; }));
    await(status->cancelActiveDownload());
    EXPECT_FALSE(downloader->isDownloading());
    EXPECT_EQ(phase(), Kind::notDownloaded);
    EXPECT_FALSE(QFileInfo::exists(partial));
    EXPECT_TRUE(QFileInfo::exists(others));
}

TEST_F(ModelStatusTest, anOldSetUpDoesNotTouchTheNewOne) {
    std::optional old = status->beginSetupOperation(L10n::Key::stDownloadingSpeech);
    auto current = status->beginSetupOperation(L10n::Key::stDownloadingModel);
    EXPECT_TRUE(old->stop().stop_requested());
    old->speechProgress(0.7);
    old.reset();
    EXPECT_TRUE(status->state().isOperationActive);
    EXPECT_EQ(status->state().activeStageKey, L10n::Key::stDownloadingModel);
    EXPECT_EQ(status->state().speechProgress, 0);
    current.speechProgress(1.7);
    EXPECT_EQ(status->state().speechProgress, 1);
}

TEST_F(ModelStatusTest, tellsAFailureInThePersonsLanguage) {
    EXPECT_EQ(status->displayError(AppLanguage::en), std::nullopt);
    sealed = true;
    await(setUp(status->beginSetupOperation(L10n::Key::stDownloadingSpeech)), clock);
    EXPECT_EQ(phase(), Kind::failed);
    for (auto language : {AppLanguage::en, AppLanguage::vi}) {
        EXPECT_EQ(status->displayError(language), L10n::text(L10n::Key::errAirGapSealed, language));
    }
    status->refreshFromDisk();
    EXPECT_EQ(phase(), Kind::notDownloaded);
}

TEST_F(ModelStatusTest, onlyOurOwnModelsAreEverDeleted) {
    download();
    Files::write(folder.path("hub/models--some--body/blobs/x"), QByteArray(4'000'000, 'x'));
    Files::write(folder.path("hub/datasets--some--data/blobs/x"), "x");
    Files::write(folder.path("speech/openai_whisper-tiny/weights"), QByteArray(1'000, 'x'));
    QDir().mkpath(folder.path("hub/models--empty--model/blobs"));

    auto models = storage->summary().cachedModels;
    std::vector<std::pair<QString, bool>> listed;
    for (const auto& model : models) listed.push_back({model.id, model.isOurs});
    EXPECT_EQ(listed, (std::vector<std::pair<QString, bool>>{
                          {"some/body", false}, {"owner/model", true}, {"openai_whisper-tiny", true}}));
    // The snapshot's links do not count twice.
    EXPECT_LT(models[1].bytes, 3'006'000);

    EXPECT_FALSE(storage->remove(models[0].path));
    EXPECT_FALSE(storage->remove(folder.path("hub")));
    EXPECT_TRUE(storage->remove(models[2].path));
    storage->removeAll();
    EXPECT_FALSE(downloader->isCached(id));
    EXPECT_TRUE(QFileInfo::exists(folder.path("hub/models--some--body/blobs/x")));
}

} // namespace orvane

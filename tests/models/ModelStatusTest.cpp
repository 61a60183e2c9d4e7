/*
 * Follows a model from missing to ready, through downloads that are paused, cancelled, replaced or
 * refused, and checks which cached files may be deleted. The status learns of loading through
 * calls from outside, so the fixture plays the loader and passes on the progress of a downloader,
 * whose hub can be told to stall. Observers receive each new state. Speeds and remaining times are
 * computed from a clock that the tests move by hand.
 */
#include "DownloadTest.h"

#include "desktop/SimulatedMachine.h"
#include "models/ModelStatus.h"

namespace orvane {

using Kind = ModelStatus::Phase::Kind;

struct ModelStatusTest : DownloadTest {
    Settings settings;
    SimulatedMemory memory;
    ModelCatalogue catalogue{settings, memory};
    // Both are optional because they need what the base's SetUp prepares. The status is built from
    // the storage, so it comes second and is destroyed first.
    std::optional<ModelStorage> storage;
    std::optional<ModelStatus> status;
    // Read through a callback, so a test can change it after the status is built.
    bool speechInstalled = false;

    void SetUp() override {
        // Must come first: the downloader is dereferenced two lines below.
        DownloadTest::SetUp();
        storage.emplace(cache, OrvanePaths::below(folder.path("orvane")));
        status.emplace(catalogue, *downloader, *storage, clock, [this] { return speechInstalled; });
    }

    Kind phase() const { return status->state().phase.kind; }

    // As the provider loads a model.
    Task<> load() {
        // The status hears of the load before the first progress. Whatever ends the download
        // badly, a cancellation included, reaches it through the catch below.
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
        // The setup is passed by value and lives in the coroutine, so its operation ends with the
        // coroutine, whether the load succeeded or not.
        setup.speechProgress(0.5);
        setup.speechFinished();
        setup.stage(L10n::Key::stDownloadingModel);
        co_await load();
    }
    // Until the download has stalled with some of the file on the disk.
    void stall(Task<> work) {
        hub.stallsAfter = {1'000'000};
        // Spawned and not awaited, as a stalled download would never return. The wait is for bytes
        // on the disk, since bytes sent may not be written yet.
        spawn(std::move(work), "test");
        ASSERT_TRUE(runUntil([&] { return partialSize() == 1'000'000; }));
    }
};

TEST_F(ModelStatusTest, followsASetUpFromNothingToReady) {
    EXPECT_EQ(phase(), Kind::notDownloaded);
    EXPECT_EQ(status->state().gigabytes, 6.9);
    std::vector<Kind> phases;
    auto watching = status->observe([&](const ModelStatus::State& state) {
        // Progress reports repeat the same phase many times; only changes are kept.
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
    // Unloading frees the model but leaves its files, hence downloaded and not notDownloaded.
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
    // 400 ms are too short a span to give a speed.
    EXPECT_EQ(after(400ms, 2'000), std::nullopt);
    // From 1,000 to 3,000 bytes within one second makes 2,000 a second; the remaining 97,000 then
    // take 48.5 seconds.
    EXPECT_EQ(after(600ms, 3'000), 2'000);
    EXPECT_NEAR(*status->state().secondsLeft, 48.5, 0.01);
    // After a minute without anything it is measured afresh.
    after(60s, 4'000);
    // Only the last second counts: 9,000 less 4,000. With the samples from before the gap it would
    // be far slower.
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
    // A pause stops the transfer but keeps both the phase and the partial file, so that it can go
    // on from there.
    EXPECT_EQ(phase(), Kind::downloading);
    EXPECT_TRUE(QFileInfo::exists(partial));

    status->resumeActiveDownload();
    // The hub counts from where the request starts, so 1,500,000 bytes on the disk prove that the
    // first million was not fetched again.
    hub.stallsAfter = {500'000};
    spawn(load(), "test");
    ASSERT_TRUE(runUntil([&] { return partialSize() == 1'500'000; }));
    await(status->cancelActiveDownload());
    EXPECT_FALSE(downloader->isDownloading());
    EXPECT_EQ(phase(), Kind::notDownloaded);
    // Unlike a pause, cancelling deletes the partial file, but only that of this model.
    EXPECT_FALSE(QFileInfo::exists(partial));
    EXPECT_TRUE(QFileInfo::exists(others));
}

// One bar for all, and one time.
TEST_F(ModelStatusTest, speechAndLanguageAreOneDownload) {
    auto setup = status->beginSetupOperation(L10n::Key::stDownloadingSpeech, 2.3);
    std::vector<double> shown;
    auto watching = status->observe([&](const ModelStatus::State& state) {
        if (state.progress) shown.push_back(*state.progress);
    });
    for (double speech : {0.1, 0.5, 1.0}) {
        clock.advance(1s);
        setup.speechProgress(speech);
    }
    // The language model has 6.9 GB, so finished speech is 2.3 / 9.2 = 0.25 of the whole.
    EXPECT_NEAR(*status->state().progress, 0.25, 1e-9) << "2.3 of 9.2 GB";
    // Between the first and the last report speech went from 0.1 to 1.0, which is 0.9 * 0.25 =
    // 0.225 of the whole in 2 seconds. At that rate the other 0.75 takes about 6.7 seconds.
    EXPECT_NEAR(*status->state().secondsLeft, 0.75 * 2 / 0.225, 0.1);
    setup.speechFinished();
    status->loadingStarted();
    for (qint64 received : {0, 50, 90}) {
        clock.advance(1s);
        status->report({.received = received, .total = 100});
    }
    EXPECT_NEAR(*status->state().progress, 0.25 + 0.75 * 0.9, 1e-9);
    // The bar must not jump back when the language model starts at 0 after the speech is done.
    EXPECT_TRUE(std::ranges::is_sorted(shown));
}

TEST_F(ModelStatusTest, anotherModelEndsTheDownloadOfTheOneBefore) {
    stall(setUp(status->beginSetupOperation(L10n::Key::stDownloadingModel)));
    settings.set("orvane.model.chosen", ModelCatalogue::lightText().id);
    // The phase already belongs to the new model when this returns, while the old download may
    // take a little longer to stop.
    status->refreshSelection();
    EXPECT_EQ(phase(), Kind::notDownloaded);
    EXPECT_TRUE(runUntil([&] { return !downloader->isDownloading(); }));
    // Lets the end of the old load arrive, which must not show up as a failure of the new model.
    settle();
    EXPECT_EQ(phase(), Kind::notDownloaded);
    EXPECT_FALSE(status->state().isOperationActive);
    EXPECT_EQ(partialSize(), 1'000'000) << "should they turn back";
}

TEST_F(ModelStatusTest, anOldSetUpDoesNotTouchTheNewOne) {
    // Optional, so that the test can end the old setup while the new one is running.
    std::optional old = status->beginSetupOperation(L10n::Key::stDownloadingSpeech);
    auto current = status->beginSetupOperation(L10n::Key::stDownloadingModel);
    EXPECT_TRUE(old->stop().stop_requested());
    old->speechProgress(0.7);
    old.reset();
    // The end of the old setup must not end the operation that replaced it.
    EXPECT_TRUE(status->state().isOperationActive);
    EXPECT_EQ(status->state().activeStageKey, L10n::Key::stDownloadingModel);
    EXPECT_EQ(status->state().speechProgress, 0);
    current.speechProgress(1.7);
    // Progress above 1 is cut to 1.
    EXPECT_EQ(status->state().speechProgress, 1);
}

TEST_F(ModelStatusTest, tellsAFailureInThePersonsLanguage) {
    EXPECT_EQ(status->displayError(AppLanguage::en), std::nullopt);
    // The downloader now refuses to fetch, which ends the load with an error.
    sealed = true;
    await(setUp(status->beginSetupOperation(L10n::Key::stDownloadingSpeech)), clock);
    EXPECT_EQ(phase(), Kind::failed);
    // The error is put into words only when asked for, so one failure can be told in either
    // language.
    for (auto language : {AppLanguage::en, AppLanguage::vi}) {
        EXPECT_EQ(status->displayError(language), L10n::text(L10n::Key::errAirGapSealed, language));
    }
    status->refreshFromDisk();
    EXPECT_EQ(phase(), Kind::notDownloaded);
}

TEST_F(ModelStatusTest, onlyWhatWeFetchedIsEverDeleted) {
    auto repository = cache.repositoryFolder("owner/model");
    // Other programs use the same repository: one had a file that the model needs, and another version.
    auto theirs = repository + "/blobs/" + hub.sha256("mmproj-weights.gguf");
    // Written before the download, so the file is already there when the model needs it and never
    // becomes ours.
    Files::write(theirs, hub.files["mmproj-weights.gguf"]);
    Files::write(repository + "/blobs/other", "another version");
    Files::write(folder.path("hub/models--some--body/blobs/x"), QByteArray(4'000'000, 'x'));
    Files::write(folder.path("hub/datasets--some--data/blobs/x"), "x");
    QDir().mkpath(folder.path("hub/models--empty--model/blobs"));
    download();
    // A second model of ours shares the weights.
    const QString second = "owner/second";
    // Two ids now point at one repository and both need weights.gguf, which may go only with the
    // last of them.
    manifest.emplace(std::vector<ModelManifest::Entry>{
        {id, "owner/model", "main", {{"weights.gguf", ""}, {"mmproj-*.gguf", ""}}},
        {second, "owner/model", "main", {{"weights.gguf", ""}}}});
    await(downloader->download({.id = second, .useLatest = true}), clock);

    auto listed = [&] {
        std::vector<std::pair<QString, bool>> listed;
        for (const auto& model : storage->summary().cachedModels) listed.push_back({model.id, model.isOurs});
        return listed;
    };
    using List = std::vector<std::pair<QString, bool>>;
    // The repository's own name stands for what others keep in it. The folder without blobs is not
    // listed.
    EXPECT_EQ(listed(), (List{{"some/body", false}, {id, true}, {second, true}, {"owner/model", false}}));

    EXPECT_FALSE(storage->remove("some/body"));
    EXPECT_FALSE(storage->remove("owner/model"));
    EXPECT_TRUE(storage->remove(id));
    EXPECT_TRUE(QFileInfo::exists(blob("weights.gguf"))) << "the second one still needs it";
    storage->removeAll();
    EXPECT_FALSE(QFileInfo::exists(blob("weights.gguf")));
    EXPECT_FALSE(downloader->isCached(id));
    EXPECT_TRUE(QFileInfo::exists(theirs));
    EXPECT_TRUE(QFileInfo::exists(repository + "/blobs/other"));
    EXPECT_TRUE(QFileInfo::exists(folder.path("hub/models--some--body/blobs/x")));

    // Nothing is left where nobody else has been.
    Files::remove(repository);
    download();
    storage->removeAll();
    EXPECT_FALSE(QFileInfo::exists(repository));

    // One that another program has linked to, or put in the place of ours, is theirs.
    download();
    auto snapshot = repository + "/snapshots/fedc";
    // A snapshot that we did not make now refers to our blob. QFileInfo follows links, so the
    // check below shows that the blob itself is still there.
    ASSERT_TRUE(QDir().mkpath(snapshot)
                && QFile::link("../../blobs/" + hub.sha256("weights.gguf"), snapshot + "/x"));
    Files::remove(theirs);
    // Same name and same contents as the file we fetched, yet written by somebody else since.
    Files::write(theirs, hub.files["mmproj-weights.gguf"]);
    storage->removeAll();
    EXPECT_TRUE(QFileInfo::exists(snapshot + "/x"));
    EXPECT_TRUE(QFileInfo::exists(theirs));
}

} // namespace orvane

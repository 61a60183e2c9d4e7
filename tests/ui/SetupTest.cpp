/*
 * Walks through the setup of a simulated Orvane: where it begins, what each page offers and when
 * it ends. SetupModel keeps the number of the current step in the settings and moves with next()
 * and back(), and leaving a page also ends what that page had started. Permissions are looked at
 * again as the desktop's clock moves on, so tests advance it by a second to have a change noticed.
 * The page for the models is drawn from a state built by hand, without a SetupModel.
 */
#include "FormText.h"
#include "PersonsOrvane.h"
#include "support/Print.h"
#include "ui/setup/ModelStep.h"
#include "ui/setup/SetupModel.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

using Key = L10n::Key;
using Status = Permissions::Status;
using Step = SetupStep;

constexpr auto stepSetting = "orvane.setup.step";

struct SetupTest : testing::Test, PersonsOrvane {
    int runtimesNeeded = 0, refocused = 0, finished = 0;
    // Every call of onCameraTest in order, true for on and false for off, so that a second
    // switching off would show.
    std::vector<bool> camera;
    std::optional<SetupModel> setup;

    // Without a step the setup goes on from the stored one. The callbacks are set after
    // construction, so what the constructor does is not counted.
    void open(std::optional<SetupStep> step = {}) {
        setup.emplace(core, step);
        setup->onNeedsRuntime = [this] { ++runtimesNeeded; };
        setup->onRefocus = [this] { ++refocused; };
        setup->onFinish = [this] { ++finished; };
        setup->tryOut()->onCameraTest = [this](bool needed) { camera.push_back(needed); };
    }
    void second() {
        desktop.clock.advance(1s);
        settle();
    }
    void hear(Duration length, float loudness) {
        // Delivers the sound in pieces and moves the clock along with them, as a real microphone
        // would.
        inPieces(desktop.clock, sound(length, loudness),
                 [this](const Samples& piece) { desktop.microphone.hear(piece); });
        settle();
    }
};

TEST_F(SetupTest, GoesOnWhereThePersonLeftOff) {
    struct Case {
        JsonValue kept;
        Step begins;
    };
    open();
    EXPECT_EQ(setup->step(), Step::language);
    // Just opening the setup does not count as having begun it.
    EXPECT_FALSE(SetupModel::isBegun(core.settings));
    // Step 3 and the last one, 6, are taken as stored. Numbers outside the range, such as 9 and
    // -1, and a value that is not a number lead back to the first page.
    for (const Case& row : {Case{3, Step::you}, Case{9, Step::language}, Case{-1, Step::language},
                            Case{"you", Step::language}, Case{6, Step::done}}) {
        core.settings.set(stepSetting, row.kept);
        open();
        EXPECT_EQ(setup->step(), row.begins);
    }

    // A given step goes before the stored one, which is still 6 here. From the model page at 4 the
    // moves lead to 5, 6 and back to 5, and each of the three asks for the runtime.
    open(Step::model);
    setup->next();
    setup->next();
    setup->back();
    EXPECT_EQ(core.settings.integer(stepSetting), 5);
    EXPECT_EQ(runtimesNeeded, 3);
    setup->next();
    EXPECT_EQ(setup->wayOn(), "Start");
    // On the last page there is nowhere further to go: next() reports the end, stays on the page
    // and clears the progress, so that the setup does not resume.
    setup->next();
    EXPECT_EQ(finished, 1);
    EXPECT_EQ(setup->step(), Step::done);
    EXPECT_FALSE(SetupModel::isBegun(core.settings));
}

TEST_F(SetupTest, ComesBackOnceWhenSomethingWasAllowedAndCoversNothingElse) {
    auto& statuses = desktop.permissions.statuses;
    statuses[SystemPermission::microphone] = statuses[SystemPermission::camera] = Status::denied;
    statuses[SystemPermission::contacts] = Status::notDetermined;
    // The answer the person will give when asked for contacts. A refusal also changes a status,
    // but must not bring the window back.
    desktop.permissions.answer = Status::denied;
    open(Step::permissions);
    EXPECT_EQ(setup->wayOn(), "Later");
    setup->permissions()->onAct({.key = Key::stPermissionsFooter, .item = "contacts"});
    settle();
    second();
    EXPECT_EQ(statuses[SystemPermission::contacts], Status::denied);
    EXPECT_EQ(refocused, 0);

    // Both are allowed within the same second, which makes one return, and the further second adds
    // none. The way on becomes "Continue" although contacts stay denied.
    statuses[SystemPermission::microphone] = statuses[SystemPermission::camera] = Status::granted;
    second();
    second();
    EXPECT_EQ(refocused, 1);
    EXPECT_EQ(setup->wayOn(), "Continue");
    // Losing a permission is a change too, but no reason to come to the front.
    statuses[SystemPermission::camera] = Status::denied;
    second();
    EXPECT_EQ(refocused, 1);
}

TEST(SetupForms, TheModelPageSaysWhatIsMissingAndWhyItCannotBegin) {
    using Kind = ModelStatus::Phase::Kind;
    constexpr qint64 gibibyte = 1 << 30;
    struct Case {
        ModelStep::State now;
        // The last row; the card above it when there is nothing to do.
        QString action;
    };
    // Speech models count as ready exactly when nothing is missing, which keeps the two fields in
    // agreement.
    auto state = [](Kind kind, double missing) {
        ModelStep::State now;
        now.models = {.phase = {kind}, .modelId = "owner/Some-Model", .gigabytes = 6.9};
        now.models.speechModelsReady = missing == 0;
        now.missingGigabytes = missing;
        return now;
    };
    // Takes the state by value, so each case changes a copy and "none" stays as it was for the
    // next.
    auto with = [](ModelStep::State now, auto change) {
        change(now);
        return now;
    };
    auto none = state(Kind::notDownloaded, 7.5);
    // With 7.5 GB missing the limit is 9.5 GiB, written as 19 / 2 to stay in whole numbers.
    // Exactly that much allows the download; one byte less disables it, and the text rounds up to
    // 10 GB. The seal disables the button as well, while being offline merely adds a remark and
    // leaves it usable.
    for (const Case& row : {
             Case{none, "7.5 GB to download (Download)"},
             Case{with(none, [](auto& now) { now.freeSpace = gibibyte * 19 / 2; }),
                  "7.5 GB to download (Download)"},
             Case{with(none, [](auto& now) { now.freeSpace = gibibyte * 19 / 2 - 1; }),
                  "7.5 GB to download | This needs 10 GB of free space. (Download: not now)"},
             // Only the speech models: the disk need not take the large one again.
             Case{with(state(Kind::ready, 0.6), [](auto& now) { now.freeSpace = gibibyte * 3; }),
                  "0.6 GB to download (Download)"},
             Case{with(none, [](auto& now) { now.network = NetworkState::sealed; }),
                  "7.5 GB to download | Sealed mode is on, so Orvane stays offline. (Download: not now)"},
             Case{with(none, [](auto& now) { now.network = NetworkState::offline; }),
                  "7.5 GB to download | This computer is offline now. (Download)"},
             Case{with(state(Kind::failed, 3), [](auto& now) { now.failure = "Too slow."; }),
                  "3.0 GB to download | Failed: Too slow. (bad) (Download)"},
             // The disk and the network have no part in why a downloaded model does not load.
             Case{with(state(Kind::failed, 0),
                       [](auto& now) {
                           now.failure = "The file is damaged.";
                           now.freeSpace = 0;
                           now.network = NetworkState::sealed;
                       }),
                  "State | Failed: The file is damaged. (bad) (Try again)"},
             Case{with(none,
                       [](auto& now) { now.models.isOperationActive = now.models.speechDownloading = true; }),
                  "Downloading. You can go on meanwhile. (Pause) (Cancel the download)"},
             Case{state(Kind::downloading, 3),
                  "Downloading. You can go on meanwhile. (Pause) (Cancel the download)"},
             Case{with(state(Kind::downloading, 3), [](auto& now) { now.models.isDownloadPaused = true; }),
                  "Paused, 0% (Resume) (Cancel the download)"},
             Case{state(Kind::ready, 0), "Speech recognition | Ready (good)"},
         }) {
        EXPECT_EQ(drawn(ModelStep::draw(row.now, AppLanguage::en)).last(), row.action);
    }
}

TEST_F(SetupTest, TheMeterMovesBeforeTheFirstWordAndTheNameIsHeard) {
    using Voice = TryOut::Voice;
    // Nothing is fetched. Whoever talks with a key tries their voice all the same.
    core.kernel->airGap().set(AirGap::Mode::sealed);
    core.settings.set("orvane.voice.pushToTalkOnly", true);
    requests.begin();
    settle();
    open(Step::tryIt);
    auto& tryOut = *setup->tryOut();
    // Nothing has been handed over to listen with yet; listenWith() below moves it on to Waiting.
    EXPECT_EQ(tryOut.voice(), Voice::Starting);
    tryOut.listenWith(requests);
    EXPECT_EQ(tryOut.voice(), Voice::Waiting);
    ASSERT_TRUE(desktop.microphone.running);
    // Quiet sound without a word in it must already move the meter, so that a person sees the
    // microphone works.
    hear(500ms, 0.05f);
    EXPECT_GT(tryOut.level(), 0.1);

    recogniser.understands("Orvane.");
    hear(1s, 0.3f);
    // The silence lets the utterance end, after which the recogniser's text can be taken as heard.
    hear(800ms, 0);
    EXPECT_TRUE(runUntil([&] { return tryOut.voice() == Voice::Heard; }));
    // Muting hides the result for as long as it lasts; Heard comes back afterwards and is kept
    // when the page is left.
    requests.setMicMuted(true);
    EXPECT_EQ(tryOut.voice(), Voice::NoMicrophone);
    requests.setMicMuted(false);
    requests.isListening.set(false);
    setup->next();
    EXPECT_FALSE(desktop.microphone.running);
    EXPECT_EQ(tryOut.voice(), Voice::Heard);
    // tryOut refers into the setup and must not be used after this.
    setup.reset();
}

TEST_F(SetupTest, TheThumbIsTriedOnceAndTheCameraGoesOffWithThePage) {
    using Thumb = TryOut::Thumb;
    open(Step::tryIt);
    auto& tryOut = *setup->tryOut();
    EXPECT_EQ(tryOut.thumb(), Thumb::Untried);
    tryOut.startCameraTest();
    tryOut.setHandSeen(true);
    EXPECT_EQ(tryOut.thumb(), Thumb::Holding);
    // Leaving in the middle of the test switches the camera off and forgets the half-made attempt.
    setup->back();
    EXPECT_EQ(camera, (std::vector{true, false}));
    setup->next();
    EXPECT_EQ(tryOut.thumb(), Thumb::Untried);

    tryOut.startCameraTest();
    // Seeing the thumb ends the test by itself, so the camera is off before the page is left.
    // Going on and back then adds no fifth call, and the result stays.
    tryOut.seeThumb();
    EXPECT_EQ(camera, (std::vector{true, false, true, false}));
    setup->next();
    setup->back();
    EXPECT_EQ(tryOut.thumb(), Thumb::Seen);
    EXPECT_EQ(camera.size(), 4u);
    // Unplugged.
    desktop.permissions.statuses[SystemPermission::camera] = Status::denied;
    // The loss is noticed when the clock moves on, and it replaces even a thumb already seen.
    second();
    EXPECT_EQ(tryOut.thumb(), Thumb::NoCamera);
}

} // namespace
} // namespace orvane

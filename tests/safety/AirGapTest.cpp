/*
 * Switches the air gap between open and sealed and checks what the network gate, the settings and
 * the ledger make of it. The mode is kept in the settings and so outlives the AirGap object, while
 * the reported network state combines it with the simulated route. Settings that cannot be parsed
 * count as sealed. A further test works out which models have to be on disk before sealing makes
 * sense.
 */
#include "safety/AirGap.h"
#include "desktop/SimulatedDesktop.h"
#include "models/GatedHubDownloader.h"
#include "models/ModelCatalogue.h"
#include "safety/SafeHouse.h"

namespace orvane {

TEST(AirGap, SealedNothingGoesOnlineAndEveryAttemptIsWrittenDown) {
    SafeHouse house;
    SimulatedDesktop desktop;
    std::optional<AirGap> airGap;
    airGap.emplace(house.settings, desktop.networkRoute, &*house.ledger);
    auto gate = airGap->gate();
    std::vector<NetworkState> seen;
    auto watching = airGap->observe([&](const NetworkState& state) { seen.push_back(state); });

    EXPECT_TRUE(await(gate.permits("web search")));
    airGap->set(AirGap::Mode::sealed);
    // Setting the same mode again changes nothing: observers hear of one change and the ledger
    // gets one entry.
    airGap->set(AirGap::Mode::sealed);
    EXPECT_FALSE(await(gate.permits("download model x")));
    EXPECT_EQ(airGap->networkState(), NetworkState::sealed);

    // The next launch, before and after the switch exists.
    airGap.reset();
    // The gate outlives the AirGap it came from and refuses while there is none. This refusal
    // leaves no entry in the ledger, as the list below shows.
    EXPECT_FALSE(await(gate.permits("web search")));
    airGap.emplace(house.settings, desktop.networkRoute, &*house.ledger);
    EXPECT_TRUE(airGap->isSealed());
    airGap->set(AirGap::Mode::open);
    // The observer belonged to the first AirGap, so it does not hear that the second one was
    // opened.
    EXPECT_EQ(seen, (std::vector{NetworkState::sealed}));

    QStringList written;
    for (const auto& entry : await(house.ledger->entries())) {
        written += entry.subject + " " + entry.action + " " + JsonValue(entry.detail).auditDescription() + " "
                   + rawValue(entry.outcome);
    }
    EXPECT_EQ(written, (QStringList{R"(airgap sealed {"mode":"sealed"} succeeded)",
                                    R"(airgap blocked_network {"purpose":"download model x"} blocked)",
                                    R"(airgap opened {"mode":"open"} succeeded)"}));
}

TEST(AirGap, StaysSealedWhenTheSettingsCannotBeRead) {
    TemporaryFolder folder;
    auto file = folder.path("settings.json");
    // The doubled comma makes this invalid JSON.
    Files::write(file, R"({"orvane.airgap.mode": "sealed",, "orvane.shell.developer": true})");
    SimulatedDesktop desktop;
    {
        Settings settings(file);
        EXPECT_TRUE(AirGap::storedModeIsSealed(settings));
        EXPECT_TRUE(QFileInfo::exists(settings.damagedFile().value_or("")));
        EXPECT_TRUE(AirGap(settings, desktop.networkRoute, nullptr).isSealed());
    }
    // Reading the file a second time reports no damage, but the seal has to remain. Otherwise a
    // restart alone would put the computer back online.
    Settings settings(file);
    EXPECT_FALSE(settings.damagedFile());
    AirGap airGap(settings, desktop.networkRoute, nullptr);
    EXPECT_TRUE(airGap.isSealed()) << "until the person opens it";
    airGap.set(AirGap::Mode::open);
    EXPECT_FALSE(AirGap::storedModeIsSealed(settings));
}

TEST(AirGap, SealingIsForThoseWhoHaveEveryModel) {
    TemporaryFolder folder;
    SimulatedDesktop desktop;
    Settings settings;
    ModelCatalogue catalogue(settings, desktop.memory);
    HubClient hub({folder.path()}, desktop.clock);
    // The gate is closed, so whether a model is present has to be judged from the files on disk.
    GatedHubDownloader models(NetworkGate::closed(), hub, desktop.clock);
    bool hasSpeech = true;
    auto present = [&] { return AirGap::modelsArePresent(catalogue, models, [&] { return hasSpeech; }); };
    auto fetch = [&](const QString& id) {
        const auto& entry = *models.manifest().entry(id);
        auto snapshot = hub.cache().repositoryFolder(entry.repository) + "/snapshots/" + entry.revision + "/";
        // A name in the manifest may hold a wildcard. Putting x in its place gives a file name
        // that the pattern matches.
        for (const auto& file : entry.files)
            Files::write(snapshot + QString(file.name).replace("*", "x"), "x");
    };
    EXPECT_FALSE(present());
    // A small computer has no room for a model that reads pictures.
    desktop.memory.physical = 8LL << 30;
    fetch(catalogue.text());
    EXPECT_TRUE(present());
    // The catalogue looks at the memory anew on each call, so more memory asks for more than what
    // was fetched for 8 GiB.
    desktop.memory.physical = 16LL << 30;
    EXPECT_FALSE(present());
    fetch(catalogue.text());
    // If the text model reads pictures itself, nothing more is needed. Otherwise the vision model
    // must be there too.
    EXPECT_EQ(present(), ModelCatalogue::handlesVision(catalogue.text()));
    fetch(catalogue.vision());
    EXPECT_TRUE(present());
    hasSpeech = false;
    EXPECT_FALSE(present());
}

TEST(AirGap, AMissingRouteIsNoRefusal) {
    Settings settings;
    // The stored mode is compared exactly, and with a capital letter it does not count as sealed.
    settings.set("orvane.airgap.mode", "Sealed");
    SimulatedDesktop desktop;
    AirGap airGap(settings, desktop.networkRoute, nullptr);
    EXPECT_EQ(airGap.networkState(), NetworkState::online);
    desktop.networkRoute.set(false);
    EXPECT_EQ(airGap.networkState(), NetworkState::offline);
    // Being offline is a state of the route and not a decision of the person, so the gate still
    // permits the request.
    EXPECT_TRUE(airGap.permits("web search"));
}

} // namespace orvane

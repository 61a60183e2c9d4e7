/*
 * Drives a SettingsModel over a whole Orvane with a simulated desktop, the way a person would use
 * the settings window. A test prepares the kernel, opens a pane, sends acts by key and then looks
 * at the kernel, the stored settings or the desktop for the effect. act() and press() let queued
 * work settle, while longer work is awaited with runUntil() or shows(). Time passes for the
 * desktop when a test advances its clock. Acts that need consent change nothing until the form's
 * question is answered.
 */
#include "FormText.h"
#include "PersonsOrvane.h"
#include "base/Files.h"
#include "foundation/MusicSite.h"
#include "models/OwnFiles.h"
#include "screen/BadgeWatch.h"
#include "support/Print.h"
#include "system/ShellPolicy.h"
#include "ui/settings/SettingsModel.h"
#include "web/SearchProvider.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>

namespace orvane {
namespace {

using Key = L10n::Key;

// Every switch is pressed as a person does, and must change what it says it changes.
struct SettingsPanesTest : testing::Test, PersonsOrvane {
    // Raised by the callbacks that open() hands over. open() does not set them back, so they add
    // up over a test that opens several panes.
    int quits = 0, orbChanges = 0, loads = 0, timesAsked = 0;
    // Until then they are still choosing where to save.
    std::optional<Completion<>> decision;
    // Optional so that open() can replace the model within a test. As a member of the derived
    // struct it is destroyed before the PersonsOrvane base, and so before the core, client and
    // replies it works with.
    std::optional<SettingsModel> settings;

    // Destroys any earlier model and builds a new one, so that the pane reads everything afresh.
    // Call it after preparing what the pane is to show.
    void open(SettingsPane pane) {
        settings.emplace(SettingsServices{.core = core,
                                          .client = client,
                                          .replies = &replies,
                                          .requests = &requests,
                                          .askWhereToSave = [this](QString name) { return saveTo(name); },
                                          .onQuit = [this] { ++quits; },
                                          .onOrbChanged = [this] { ++orbChanges; },
                                          .onLoadModels = [this] { ++loads; }},
                         pane);
        settle();
    }
    // The name is taken by value because it is used after the wait, when a caller's string could
    // be gone. Without a decision it answers at once.
    Task<std::optional<QString>> saveTo(QString name) {
        ++timesAsked;
        // Waits on a copy, since a test may replace the member in the meantime. Calling finish()
        // on the member still wakes the waiter.
        auto decided = decision;
        if (decided) co_await outcome(*decided);
        co_return folder.path("home/" + name);
    }

    template <class... Value>
    void act(Key key, Value... value) {
        // Without an argument the braces stay empty and the act carries no value.
        settings->act({.key = key, .value = {value...}});
        settle();
    }
    // For buttons that belong to one row: the item tells which entry is meant.
    void press(Key key, const QString& item) {
        settings->act({.key = key, .item = item});
        settle();
    }
    // Reads each row as "text or title|detail" through the same role map the form gives its view,
    // so a test can match a title together with its detail, as in "Coffee|Black".
    QStringList rows() {
        QStringList rows;
        auto* form = settings->form();
        for (int i = 0; i < form->rowCount(); ++i) {
            auto entry = form->data(form->index(i), Qt::UserRole).toMap();
            rows += entry["text"].toString() + entry["title"].toString() + "|" + entry["detail"].toString();
        }
        return rows;
    }
    // Waits for a text that should come. To check that something is gone, filter rows() directly,
    // as a wait for a text that never comes just runs out.
    bool shows(const QString& text) {
        return runUntil([&] { return !rows().filter(text).empty(); });
    }
};

TEST_F(SettingsPanesTest, General) {
    auto& kernel = *core.kernel;
    kernel.people().learn("chị Lan", "Lan Phương", "Messages");
    kernel.people().learn("Bình", "Bình\nPhạm", "Mail");
    kernel.routines().save("morning", {"open mail"});
    // Both alarms ring at the same moment, so deleting by time would take both; the item has to
    // carry an alarm's own id.
    auto soon = desktop.clock.now().addSecs(3600);
    kernel.alarms().set(soon, "gym");
    kernel.alarms().set(soon, "medicine");
    open(SettingsPane::general);

    press(Key::stPeople, "chị Lan\nLan Phương\nMessages");
    EXPECT_EQ(kernel.people().aliases().get().size(), 1u);
    // The name itself holds a line break, so the item has four parts. The first is what is said,
    // the last is the app, and all between them is the name.
    press(Key::stPeople, "Bình\nBình\nPhạm\nMail");
    press(Key::stRoutines, "morning");
    press(Key::stAlarms, AlarmClock::idText(kernel.alarms().alarms().get()[0]));
    EXPECT_TRUE(kernel.people().aliases().get().empty());
    EXPECT_TRUE(kernel.routines().routines().get().empty());
    // The other one of the same minute still rings.
    EXPECT_EQ(kernel.alarms().alarms().get().size(), 1u);

    act(Key::stSignatureFromContacts);
    EXPECT_TRUE(shows("Nothing about you was found in Contacts."));
    desktop.contacts.own = ContactCard{.name = "An Nguyễn", .phones = {"0901", "0902"}};
    // Typed before the card is taken over: the name was empty and is filled from Contacts, but the
    // phone a person wrote stays.
    act(Key::stSignaturePhone, QString("0123"));
    act(Key::stSignatureFromContacts);
    EXPECT_EQ(core.settings.text("orvane.letter.name"), "An Nguyễn");
    EXPECT_TRUE(rows().filter("Nothing about you").empty());
    EXPECT_EQ(core.settings.text("orvane.letter.phone"), "0123");

    BadgeWatch badges(desktop.badges, core.settings);
    int risen = 0;
    auto watching = badges.risen.connect([&](const QString&, int) { ++risen; });
    // The badge rises to 1 before the switch is turned on and to 2 after it, and just one of the
    // two may be reported.
    desktop.badges.set("Mail", 1);
    act(Key::stNotifyBadges, true);
    desktop.badges.set("Mail", 2);
    EXPECT_EQ(risen, 1);

    act(Key::stOpenAtLogin, true);
    EXPECT_EQ(desktop.loginItem.state, LoginItem::Status::on);

    act(Key::stOrb, QString("never"));
    EXPECT_EQ(core.settings.text("orvane.orb.mode"), "never");
    EXPECT_EQ(orbChanges, 1);

    act(Key::stLanguage, QString("vi"));
    // The open pane has to redraw itself in the new language, without being opened again.
    EXPECT_EQ(kernel.languageMode().language(), AppLanguage::vi);
    EXPECT_TRUE(shows("Mở khi đăng nhập"));
}

TEST_F(SettingsPanesTest, Voice) {
    // Nothing is fetched.
    core.kernel->airGap().set(AirGap::Mode::sealed);
    requests.begin();
    open(SettingsPane::voice);
    settle();
    // An ASSERT, as the next line looks into the running microphone and must not do so when there
    // is none.
    ASSERT_TRUE(desktop.microphone.running);
    EXPECT_TRUE(desktop.microphone.running->voiceProcessing);

    act(Key::stMicOn, false);
    EXPECT_FALSE(desktop.microphone.running);
    // Changed while the microphone is off, so the new value has to be picked up when it starts
    // again.
    act(Key::stVoiceProcessing, false);
    act(Key::stMicOn, true);
    ASSERT_TRUE(desktop.microphone.running);
    EXPECT_FALSE(desktop.microphone.running->voiceProcessing);
    // With push-to-talk alone nothing listens between key presses, so the microphone stops at
    // once.
    act(Key::stPushToTalkOnly, true);
    EXPECT_FALSE(desktop.microphone.running);

    desktop.speechOutput.installed.push_back({.id = "us2", .name = "Other", .language = "en-US"});
    // The preview needs the desktop's clock to move on before speech has begun.
    auto listen = [&] {
        act(Key::stVoicePreview);
        desktop.clock.advance(100ms);
        settle();
    };
    listen();
    act(Key::stSpeechRate, 1.25);
    act(Key::stVoiceFor, QString("us2"));
    listen();
    ASSERT_EQ(desktop.speechOutput.begun.size(), 2u);
    EXPECT_EQ(desktop.speechOutput.begun[1].voice, "us2");
    // Compares the two previews with each other, not with 1.25, so the test does not depend on the
    // scale of the speech output.
    EXPECT_GT(desktop.speechOutput.begun[1].rate, desktop.speechOutput.begun[0].rate);
    replies.stop();

    act(Key::stReadAnswers, false);
    EXPECT_TRUE(client.isMuted.get());

    // It is not there yet: what listens goes on, and it can be fetched.
    act(Key::stHearing, QString("openai_whisper-large-v3-v20240930_turbo"));
    EXPECT_FALSE(core.speech.isInstalled());
    EXPECT_TRUE(shows("State"));
    // The pane does not fetch by itself: it calls onLoadModels, which is what gets counted here.
    act(Key::stModelDownload);
    EXPECT_EQ(loads, 1);
}

TEST_F(SettingsPanesTest, Safety) {
    open(SettingsPane::safety);
    // Turning the tools on asks first, and the policy stays standard until the answer is yes.
    // Turning them off further down takes effect without a question.
    act(Key::stDeveloperTools, true);
    EXPECT_EQ(ShellPolicy::configured(core.settings), ShellPolicy::standard());
    EXPECT_EQ(settings->form()->question()["title"], "Turn on developer tools?");
    settings->form()->answer(false);
    settle();
    EXPECT_TRUE(settings->form()->question().isEmpty());
    act(Key::stDeveloperTools, true);
    settings->form()->answer(true);
    settle();
    EXPECT_EQ(ShellPolicy::configured(core.settings), ShellPolicy::developer());
    act(Key::stDeveloperTools, false);
    EXPECT_EQ(ShellPolicy::configured(core.settings), ShellPolicy::standard());

    act(Key::stExport);
    // The time in the name comes from the desktop's clock, which is why it can be written out
    // here. Its colons are replaced by hyphens.
    ASSERT_TRUE(shows("Saved: orvane-audit-2026-03-02T09-00-00Z.markdown"));
    QFileInfo report(folder.path("home/orvane-audit-2026-03-02T09-00-00Z.markdown"));
    EXPECT_GT(report.size(), 0);
    // Qt gives each class of user its own hex digit, so 0x0077 covers all rights of the group and
    // of others. The report may be open to its owner alone.
    EXPECT_EQ(report.permissions() & 0x0077, 0);

    // The vault has to be on the local file first, or there would be nothing to restore.
    await(core.vault.useLocalFileVaultFallback());
    act(Key::stVaultRestoreKeychain);
    EXPECT_TRUE(
        runUntil([&] { return core.vault.status().backend == SecretVault::StorageBackend::keychain; }));
}

TEST_F(SettingsPanesTest, Privacy) {
    auto& kernel = *core.kernel;
    auto& memory = kernel.memory();
    // Kept for its id and for lastUsedAt as it was before any button was pressed.
    auto known = await(memory.upsertProfile({.content = "Black", .subject = "Coffee"})).entry;
    await(memory.remember({.content = "Wrote to Lan", .subject = "Letter"}));
    auto item = QString::number(known.id);
    // Reads from memory afresh on each call. front() is enough, as this is the sole profile entry.
    auto now = [&] { return await(memory.profile({}, 50)).front(); };
    open(SettingsPane::privacy);
    ASSERT_TRUE(shows("Coffee|Black"));

    press(Key::stProfilePin, item);
    EXPECT_TRUE(runUntil([&] { return now().pinned; }));
    // Pinning is not a use, so the time of the last use must not move.
    EXPECT_EQ(now().lastUsedAt, known.lastUsedAt);
    press(Key::stProfileEdit, item);
    // Sent without settling, so the save without a text right behind it arrives while the first
    // may still be at work. That second save must not wipe the entry. The spaces around the text
    // are trimmed.
    settings->act({.key = Key::stProfileSave, .item = item, .value = QString(" With milk ")});
    press(Key::stProfileSave, item);
    EXPECT_TRUE(shows("Coffee|With milk"));

    act(Key::stAutoLearnMemory, false);
    EXPECT_FALSE(kernel.conversations().learns());
    act(Key::stSearchAddress, QString("https://search.example/?q={query}"));
    // A bare host is enough for music, while the search address shows where the query goes.
    act(Key::stMusicAddress, QString("music.example"));
    EXPECT_TRUE(SearchProvider::configured(core.settings));
    EXPECT_TRUE(MusicSite::isConfigured(core.settings));
    act(Key::stSealed, true);
    EXPECT_TRUE(kernel.airGap().isSealed());

    act(Key::stClearMemory);
    // Clearing takes both kinds of memory, the profile and the episodes, so both are read back
    // below.
    settings->form()->answer(true);
    EXPECT_TRUE(shows("All memories are deleted."));
    EXPECT_TRUE(await(memory.profile({}, 50)).empty());
    EXPECT_TRUE(await(memory.episodes(50)).empty());
}

TEST_F(SettingsPanesTest, Permissions) {
    using Status = Permissions::Status;
    // Not yet decided, so pressing the button leads to the system's question, which the simulated
    // desktop answers with a yes.
    desktop.permissions.statuses[SystemPermission::camera] = Status::notDetermined;
    open(SettingsPane::permissions);
    press(Key::stPermissionsFooter, "camera");
    EXPECT_EQ(desktop.permissions.status(SystemPermission::camera), Status::granted);
    // What is missing from now on shows by itself.
    auto& microphone = desktop.permissions.statuses[SystemPermission::microphone];
    // The same notice has two causes: permission denied, or permission granted and a microphone
    // that reports an error.
    for (auto [allowed, error] : {std::pair(Status::denied, ""), {Status::granted, "Unplugged"}}) {
        // Back to a working microphone first. The notice has to go away before the second cause is
        // tried, or it could be left over from the first.
        microphone = Status::granted;
        desktop.microphone.error = "";
        desktop.clock.advance(1s);
        EXPECT_TRUE(runUntil([&] { return rows().filter("Connect a microphone").empty(); }));
        microphone = allowed;
        desktop.microphone.error = error;
        desktop.clock.advance(1s);
        EXPECT_TRUE(shows("Connect a microphone"));
    }

    act(Key::stKeychainUseLocal);
    EXPECT_TRUE(
        runUntil([&] { return core.vault.status().backend == SecretVault::StorageBackend::localFileVault; }));
}

TEST_F(SettingsPanesTest, Model) {
    // Room for every model.
    desktop.memory.physical = *(desktop.memory.available = 64LL << 30);
    open(SettingsPane::model);
    auto inUse = [&] { return core.models.state().modelId; };
    auto offered = core.catalogue.offered();
    // With a single model the strongest and the light one could not differ below.
    ASSERT_GT(offered.size(), 1u);
    for (const auto& choice : offered) {
        act(Key::stModelChoose, choice.id);
        EXPECT_EQ(inUse(), choice.id);
    }
    act(Key::stModelChoose, QString());
    act(Key::stModelStrongest, true);
    auto strongest = inUse();
    // The two preferences exclude each other: turning on the light one has to store false for the
    // strongest.
    act(Key::stModelLight, true);
    EXPECT_NE(inUse(), strongest);
    EXPECT_FALSE(*core.settings.boolean("orvane.model.preferStrongest"));
    // The choice arrives as text and is stored as a whole number.
    act(Key::stModelUnload, QString("60"));
    EXPECT_EQ(core.settings.integer("orvane.model.unloadAfterMinutes"), 60);
    act(Key::stModelReusePrefix, false);
    EXPECT_EQ(core.settings.boolean("orvane.model.reusePrefix"), false);

    // The one in memory stays.
    Files::write(cache.repositoryFolder(core.manifest.repository(inUse())) + "/blobs/weights", "x");
    // Files must be recorded as Orvane's own, or the pane offers no Delete button for them.
    OwnFiles(cache.repositoryFolder(core.manifest.repository(inUse()))).add("blobs/weights", inUse());
    OwnFiles(cache.repositoryFolder("ggerganov/whisper.cpp"))
        .add("snapshots/commit/ggml-small.bin", SpeechEngine::forRequests[0]);
    // Marks the model in use as loaded, which is what keeps its files from being deleted. The pane
    // is opened again to read the files added since.
    core.models.loaded();
    open(SettingsPane::model);
    ASSERT_TRUE(shows("1 bytes"));
    // Looks at the first button of the row with this title. It throws when there is no such row,
    // so that an absent model cannot pass for one that may not be deleted.
    auto canDelete = [&](const QString& name) {
        auto* form = settings->form();
        for (int i = 0; i < form->rowCount(); ++i) {
            auto entry = form->data(form->index(i), Qt::UserRole).toMap();
            if (entry["title"] == name) return entry["buttons"].toList()[0].toMap()["enabled"].toBool();
        }
        throw Error("No such model: " + name);
    };
    EXPECT_FALSE(canDelete(ModelCatalogue::name(inUse())));
    EXPECT_TRUE(canDelete("Speech recognition · Fast"));

    press(Key::stStorageDelete, SpeechEngine::forRequests[0]);
    EXPECT_TRUE(runUntil([&] { return !core.speech.isInstalled(); }));
}

TEST_F(SettingsPanesTest, About) {
    // The folder belongs to somebody other than the person running the test, and must still be
    // hidden in the report.
    Files::write(core.paths.logsRoot + "/requests.jsonl", "{\"path\": \"/home/anna/notes.md\"}\n");
    open(SettingsPane::about);
    act(Key::stExportDiagnostics);
    ASSERT_TRUE(shows("Saved: Orvane Diagnostics"));
    act(Key::stProblemReport);
    ASSERT_TRUE(shows("Saved: Orvane Report"));
    // The archive is searched as raw bytes, which works because its entries are not compressed. An
    // unreadable file becomes an empty text and fails the checks below.
    auto report = Files::read(folder.path("home/Orvane Report 2026-03-02T09-00-00Z.zip")).value_or("");
    for (auto* part : {"/diagnostics.txt", "/audit.markdown", "/requests.jsonl", "\"~/notes.md\""})
        EXPECT_TRUE(report.contains(part)) << part;
    EXPECT_FALSE(report.contains("anna"));

    // Answered with no: nothing may be reset and Orvane must not quit.
    act(Key::stResetAll);
    settings->form()->answer(false);
    settle();
    EXPECT_EQ(quits, 0);
    core.settings.set("orvane.letter.name", "An");
    // This key does not begin with "orvane." like the other one, so a reset that goes by that
    // prefix alone would leave it behind.
    core.settings.set("OrvaneVoiceProcessing", false);
    desktop.loginItem.state = LoginItem::Status::on;
    act(Key::stResetAll);
    settings->form()->answer(true);
    EXPECT_TRUE(runUntil([&] { return quits == 1; }));
    for (auto* key : {"orvane.letter.name", "OrvaneVoiceProcessing"}) EXPECT_FALSE(core.settings.value(key));
    EXPECT_EQ(desktop.loginItem.state, LoginItem::Status::off);
    // The data folder is emptied, but downloaded models stay, so they need not be fetched again.
    EXPECT_TRUE(QDir(core.paths.dataRoot).isEmpty());
    EXPECT_TRUE(core.speech.isInstalled());
}

// The person presses twice, and has gone on before they say where to save it.
TEST_F(SettingsPanesTest, AReportIsWrittenOnceAndToItsEnd) {
    auto files = [&] { return QDir(folder.path("home")).entryList({"*.zip", "*.markdown"}); };
    for (auto [pane, key] :
         {std::pair(SettingsPane::about, Key::stProblemReport), {SettingsPane::safety, Key::stExport}}) {
        // Made anew in each round: the previous one is finished and would let saveTo() through at
        // once.
        decision.emplace();
        timesAsked = 0;
        // Files of the previous round stay in the folder, so growth is what counts.
        auto before = files().size();
        open(pane);
        // No settling between the presses, so the second comes while the first is still waiting
        // for a place to save.
        for (int press = 0; press < 2; ++press) settings->act({.key = key});
        settle();
        EXPECT_EQ(timesAsked, 1);
        // Leaving the pane must not cancel the report that waits; it is written once the decision
        // falls.
        settings->show(SettingsPane::general);
        decision->finish();
        EXPECT_TRUE(runUntil([&] { return files().size() > before; }));
        settle();
    }
}

} // namespace
} // namespace orvane

/*
 * Puts together the settings panes as finished forms. Helpers fill a pane's State with sample
 * values, and settingsScenes() has the pane draw it into a Form, which is stored with a name.
 * Several states are drawn, changed and drawn again, so a later scene inherits whatever the
 * earlier one left in place, and the order of the statements matters. Texts are fixed once a form
 * is drawn, so the list must be made anew for each language.
 */
#include "SettingsScenes.h"

#include "ui/settings/AboutSettingsPane.h"
#include "ui/settings/GeneralSettingsPane.h"
#include "ui/settings/GesturesSettingsPane.h"
#include "ui/settings/ModelSettingsPane.h"
#include "ui/settings/PermissionsSettingsPane.h"
#include "ui/settings/PrivacySettingsPane.h"
#include "ui/settings/SafetySettingsPane.h"
#include "ui/settings/VoiceSettingsPane.h"

namespace orvane {

namespace {

using Kind = ModelStatus::Phase::Kind;

// A fixed local time, so that the dates in the forms do not change with the day on which the
// pictures are drawn.
const QDateTime morning(QDate(2026, 3, 3), QTime(6, 30));

GeneralSettingsPane::State general(bool vietnamese) {
    // Picks one of two texts. The user's own words are not in the translation tables of the
    // program, so both versions stand here side by side.
    auto tell = [&](const char* english, const char* native) {
        return QString(vietnamese ? native : english);
    };
    // localNow lies 36,000 seconds, or ten hours, before the first alarm: 20:30 on the evening
    // before. Both alarms are therefore still to come, one the next morning and one three days
    // later.
    return {.signature = {.name = "Nguyễn Thị Minh Anh", .phone = ""},
            .aliases = {{tell("my sister", "chị tôi"), "Nguyễn Hồng Hạnh", "Thunderbird"},
                        {"Lan", "Trần Phương Lan", "messages.example.org"}},
            .routines = {{tell("morning report", "báo cáo sáng"),
                          {tell("open the mail", "mở thư"), tell("read what is new", "đọc thư mới"),
                           tell("write a summary into notes.md", "ghi tóm tắt vào notes.md")}}},
            .alarms = {{.at = morning, .label = tell("gym", "tập thể dục")},
                       {.at = morning.addDays(3), .label = ""}},
            .localNow = morning.addSecs(-36'000),
            .login = LoginItem::Status::on,
            .orb = GeneralSettingsPane::Orb()};
}

VoiceSettingsPane::State voice(AppLanguage language) {
    VoiceSettingsPane::State now{
        .voices = {{"a", "English America", "en-US"}, {"b", "English Britain", "en-GB"}},
        .voice = "a",
        .hasNaturalVoice = false,
        .talkKey = "Ctrl+Alt+M",
        .speechModel = "openai_whisper-small"};
    // Replaces the whole list but keeps the id "a", so the chosen voice above still names an
    // entry.
    if (language == AppLanguage::vi) now.voices = {{"a", "Miền Bắc", "vi"}};
    return now;
}

// A profile of two memories, one pinned and one not, and a single episode. The ids 1 to 3 differ
// across both lists, and the edit scene in settingsScenes() relies on the second memory having id
// 2.
PrivacySettingsPane::State privacy(bool vietnamese) {
    using Category = MemoryStore::ProfileCategory;
    auto tell = [&](const char* english, const char* native) {
        return QString(vietnamese ? native : english);
    };
    PrivacySettingsPane::State now{.searchAddress = "",
                                   .musicAddress = "https://music.example/search?q={query}"};
    now.memories.hasConversation = true;
    now.memories.profile = {
        {.id = 1,
         .subject = tell("Name", "Tên"),
         .content = "Minh Anh",
         .category = Category::identity,
         .pinned = true},
        {.id = 2,
         .subject = tell("Coffee", "Cà phê"),
         .content = tell("Drinks it black and without sugar, never after four in the afternoon",
                         "Uống đen không đường, không bao giờ uống sau bốn giờ chiều"),
         .category = Category::preference}};
    now.memories.episodes = {{.id = 3,
                              .content = tell("Wrote to Hạnh that Saturday begins an hour later.",
                                              "Viết cho chị Hạnh rằng thứ Bảy bắt đầu muộn một tiếng."),
                              .createdAt = morning}};
    return now;
}

// A computer on which the compact model is ready. Phase, download list and wished model share one
// catalogue entry, so they cannot contradict each other; the scenes for downloading and for lack
// of space start from this state.
ModelSettingsPane::State model() {
    ModelSettingsPane::State now;
    const auto& choice = ModelCatalogue::compactText();
    now.model.models = {.phase = {Kind::ready}, .modelId = choice.id, .gigabytes = choice.gigabytes};
    now.offered = ModelCatalogue::offered(16);
    now.downloaded = {choice.id};
    now.wanted = choice.id;
    // 120 GiB in bytes. The cast comes before the shift because the result does not fit into 32
    // bits.
    now.freeSpace = qint64(120) << 30;
    // The last entry is neither the chosen model nor one of the speech engine's, and is the only
    // one with false, so the list shows both kinds of row.
    now.storage = {.cachedModels = {{choice.id, 4'100'000'000, true},
                                    {SpeechEngine::forRequests[0], 488'000'000, true},
                                    {SpeechEngine::wakeModel, 78'000'000, true},
                                    {"somebody/else-7B", 8'200'000'000, false}},
                   .memoryBytes = 420'000,
                   .logsBytes = 1'900'000};
    return now;
}

} // namespace

// Returns the scenes in the order in which they are drawn. A name must be unique here, since the
// file name is made from it and a second picture would overwrite the first.
std::vector<SettingsScene> settingsScenes(AppLanguage language) {
    bool vietnamese = language == AppLanguage::vi;
    std::vector<SettingsScene> scenes;
    // Takes the form by value and moves it into the list, so changing a State afterwards does not
    // touch a scene already added.
    auto add = [&](const char* name, SettingsPane pane, Form form) {
        scenes.push_back({name, pane, std::move(form)});
    };

    add("general", SettingsPane::general, GeneralSettingsPane::draw(general(vietnamese), language));
    // A default State, to show the pane before the person has entered anything.
    add("general-empty", SettingsPane::general, GeneralSettingsPane::draw({}, language));

    auto spoken = voice(language);
    add("voice", SettingsPane::voice, VoiceSettingsPane::draw(spoken, language));
    // Takes away what the pane had a moment ago. The chosen voice stays "a" although no voice is
    // left, so this also draws a choice that the list does not hold.
    spoken.voices.clear();
    spoken.hearsNothing = spoken.cannotProcess = true;
    spoken.talkKey.clear();
    spoken.isSpeechModelThere = false;
    add("voice-missing", SettingsPane::voice, VoiceSettingsPane::draw(spoken, language));

    GesturesSettingsPane::State hand{.isOn = true,
                                     .cameras = {{"a", "Integrated Camera"}, {"b", "Pixel 8", true}},
                                     .shortcutInForce = "⌥⇧P"};
    add("gestures", SettingsPane::gestures, GesturesSettingsPane::draw(hand, language));
    // Assigns a whole new State instead of changing single fields, so isOn and the cameras fall
    // back to their defaults. The chosen camera "c" is neither of the two listed before.
    hand = {.camera = Permissions::Status::denied, .chosenCamera = "c", .shortcutInForce = "⌃⌥P"};
    add("gestures-missing", SettingsPane::gestures, GesturesSettingsPane::draw(hand, language));

    SafetySettingsPane::State safety;
    safety.log = {.kind = SafetySettingsPane::LogState::Kind::checked, .entries = 1284};
    safety.exported = "orvane-audit-2026-03-05T14-07-09Z.markdown";
    add("safety", SettingsPane::safety, SafetySettingsPane::draw(safety, language));
    // The log still counts as checked with 1284 entries, but now the check has found a break at
    // 42. The next scene keeps all this and adds the question on top.
    safety.log.brokenAt = 42;
    safety.log.earlierChanged = true;
    safety.log.held = 3;
    safety.vault = SecretVault::StorageBackend::localFileVault;
    add("safety-broken", SettingsPane::safety, SafetySettingsPane::draw(safety, language));
    safety.confirmsDeveloperTools = true;
    add("safety-question", SettingsPane::safety, SafetySettingsPane::draw(safety, language));

    auto remembers = privacy(vietnamese);
    add("privacy", SettingsPane::privacy, PrivacySettingsPane::draw(remembers, language));
    remembers.hasModels = false;
    remembers.searchAddress = "https://search.example/?q={query}";
    // edited holds the id of a memory, not its place: id 2 is profile[1], whose content fills the
    // edit field. Both must point at the same memory or the wrong text would be edited.
    remembers.memories.edited = 2;
    remembers.memories.editedText = remembers.memories.profile[1].content;
    add("privacy-edit", SettingsPane::privacy, PrivacySettingsPane::draw(remembers, language));

    PermissionsSettingsPane::State allowed{.browser = "Firefox ESR"};
    allowed.vault.state = SecretVault::State::open;
    // Walks through the full list of permissions, so one added later is drawn as granted here, and
    // as denied below, with no change to this code.
    for (auto permission : allSystemPermissions)
        allowed.permissions[permission] = Permissions::Status::granted;
    add("permissions", SettingsPane::permissions, PermissionsSettingsPane::draw(allowed, language));
    for (auto permission : allSystemPermissions)
        allowed.permissions[permission] = Permissions::Status::denied;
    // The vault has a state of its own beside the permissions, so it is changed separately to
    // match.
    allowed.vault.state = SecretVault::State::needsPermission;
    add("permissions-missing", SettingsPane::permissions, PermissionsSettingsPane::draw(allowed, language));

    auto ready = model();
    add("model", SettingsPane::model, ModelSettingsPane::draw(ready, language));
    // The numbers fit together: 3 << 29 is 1.5 GiB of 4 GiB, about 0.37, and the remaining 2.5 GiB
    // at 4,000,000 bytes a second take 671 seconds. Change one and the others should follow, or
    // the picture contradicts itself.
    ready.model.models.phase = {Kind::downloading, 0.37, qint64(3) << 29, qint64(4) << 30};
    ready.model.models.bytesPerSecond = 4e6;
    ready.model.models.secondsLeft = 671;
    add("model-download", SettingsPane::model, ModelSettingsPane::draw(ready, language));
    // A new phase without a fraction or byte counts. The rate and the seconds left stay set from
    // the download scene.
    ready.model.models.phase = {Kind::notDownloaded};
    ready.freeSpace = qint64(3) << 30;
    // front() needs at least one offered model, which ModelCatalogue::offered() has to supply.
    ready.chosen = ready.offered.front().id;
    add("model-no-space", SettingsPane::model, ModelSettingsPane::draw(ready, language));

    AboutSettingsPane::State about{
        .version = "0.1",
        .computer = "AMD Ryzen 7 5800U with Radeon Graphics · 16 GB",
        .update = UpdateChecker::CheckResult{.kind = UpdateChecker::CheckResult::Kind::updateAvailable,
                                             .release = {.version = "0.2"}}};
    add("about", SettingsPane::about, AboutSettingsPane::draw(about, language));
    // Only the question is added, so the available update stays in the picture behind it.
    about.confirmsReset = true;
    add("about-reset", SettingsPane::about, AboutSettingsPane::draw(about, language));
    return scenes;
}

} // namespace orvane

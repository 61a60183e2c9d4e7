/*
 * Draws settings forms from states built by hand and compares them, line by line, with the text
 * that drawn() makes of a Form. In that text angle brackets hold the chosen option, round brackets
 * a button, and ": not now" marks a button that cannot be pressed. The pane tests call static draw
 * functions with a state and a language, so no running Orvane is needed. One test feeds two forms
 * to a FormModel and watches its row signals and the acts it sends. The tests at the end check how
 * Diagnostics hides home folders and sums up recent requests.
 */
#include "FormText.h"
#include "phantom/GestureShortcut.h"
#include "support/Print.h"
#include "ui/settings/Diagnostics.h"
#include "ui/settings/FormModel.h"
#include "ui/settings/GeneralSettingsPane.h"
#include "ui/settings/ModelSettingsPane.h"
#include "ui/settings/PermissionsSettingsPane.h"
#include "ui/settings/PrivacySettingsPane.h"
#include "ui/settings/SafetySettingsPane.h"

#include <QGuiApplication>
#include <QStyleHints>

#include <gtest/gtest.h>

namespace orvane {
namespace {

constexpr auto english = AppLanguage::en, vietnamese = AppLanguage::vi;

// All of these lines stand in the form.
void expectLines(const Form& form, const QStringList& expected) {
    // Only membership is checked: order and further lines do not matter. A row that must be absent
    // therefore needs a check of its own.
    auto lines = drawn(form);
    for (const auto& line : expected)
        EXPECT_TRUE(lines.contains(line)) << qPrintable(line + "\n is not in\n" + lines.join('\n'));
}

TEST(SettingsForms, GeneralShowsTheOrbAsItIsStored) {
    // An empty "after" means that no "Hide after" line may be drawn at all.
    struct Case {
        JsonObject stored;
        QString mode, after;
    };
    // Two seconds is not accepted and reads as 20, while 7.5 is kept and joins the choices as "7
    // seconds", cut and not rounded. The older-looking pair of keys has an order: "visible" set to
    // false means Never by itself, but a stored mode wins over it, as the last row shows with
    // "always".
    for (const Case& row :
         {Case{{}, "Always, <While in use>, Never", "10 seconds, <20 seconds>, 30 seconds, 60 seconds"},
          Case{{{"orvane.orb.idleSeconds", 2}},
               "Always, <While in use>, Never",
               "10 seconds, <20 seconds>, 30 seconds, 60 seconds"},
          Case{{{"orvane.orb.idleSeconds", 7.5}},
               "Always, <While in use>, Never",
               "<7 seconds>, 10 seconds, 20 seconds, 30 seconds, 60 seconds"},
          Case{{{"orvane.orb.visible", false}}, "Always, While in use, <Never>", ""},
          Case{{{"orvane.orb.visible", false}, {"orvane.orb.mode", "always"}},
               "<Always>, While in use, Never",
               ""}}) {
        // Made anew for each row, so that a key set by one row does not reach the next.
        Settings settings;
        for (const auto& [key, value] : row.stored) settings.set(key, value);
        GeneralSettingsPane::State now;
        now.orb = GeneralSettingsPane::storedOrb(settings);
        auto form = GeneralSettingsPane::draw(now, english);
        expectLines(form, {"Show the orb " + row.mode});
        // value(0) gives an empty string when the filter finds nothing, so this one comparison
        // covers both the line that must match and the line that must not exist.
        EXPECT_EQ(drawn(form).filter("Hide after").value(0),
                  row.after.isEmpty() ? "" : "Hide after " + row.after);
    }
}

TEST(SettingsForms, SafetyTellsTheTruthAboutTheLog) {
    using Log = SafetySettingsPane::LogState;
    // canCheck is false just for the first row, where the log is still being checked and neither
    // button may be pressed.
    struct Case {
        Log log;
        QString entries;
        bool canCheck = true;
    };
    // A default LogState is the one still checking. Damage takes the place of "unchanged", while
    // entries held for the keyring and a changed earlier log are added as parts of their own. So
    // 50 entries broken at 42 with 2 held give three parts. After a failure the message stands
    // where the count was, and Check can be pressed again.
    for (const Case& row :
         {Case{{}, "Entries | Checking (neutral)", false},
          Case{{.kind = Log::Kind::checked}, "Entries | 0 · unchanged (good)"},
          Case{{.kind = Log::Kind::checked, .entries = 50, .brokenAt = 42, .held = 2},
               "Entries | 50 · damaged from entry 42 (bad) | Waiting for the keyring: 2 (attention)"},
          Case{{.kind = Log::Kind::checked, .entries = 3, .earlierChanged = true},
               "Entries | 3 · unchanged (good) | An earlier log was changed (bad)"},
          Case{{.kind = Log::Kind::failed, .held = 1, .message = "No key."},
               "Entries | No key. (attention) | Waiting for the keyring: 1 (attention)"}}) {
        SafetySettingsPane::State now{.log = row.log};
        expectLines(
            SafetySettingsPane::draw(now, english),
            {row.entries, row.canCheck ? "(Check) (Export…)" : "(Check: not now) (Export…: not now)"});
    }
    // Without a ledger the buttons are gone altogether, not merely disabled. The filter leaves its
    // bracket open so that it would also catch a disabled "(Kiểm tra: …)".
    SafetySettingsPane::State none{.hasLedger = false};
    auto form = SafetySettingsPane::draw(none, vietnamese);
    expectLines(form, {"Số mục | Không mở được nhật ký hoạt động (bad)"});
    EXPECT_TRUE(drawn(form).filter("(Kiểm tra").empty());
}

TEST(SettingsForms, AnUnknownKeyForGesturesCountsAsTheUsualOne) {
    Settings settings;
    // "none" is a value in its own right and must come back as it is, not fall back to the usual
    // key. The first element is spelled std::pair because the list's type is deduced from it; the
    // braces after it follow that type.
    for (auto [stored, meant] : {std::pair{"⌘G", "⌥⇧P"}, {"⌃⌥G", "⌃⌥G"}, {"none", "none"}}) {
        settings.set(GestureShortcut::setting, stored);
        EXPECT_EQ(GestureShortcut::stored(settings), meant);
    }
}

TEST(SettingsForms, SealingNeedsTheModelsAndOpeningDoesNot) {
    struct Case {
        NetworkState network;
        bool hasModels;
        QString toggle, footer;
    };
    // The last two rows differ in the network alone. Without models an open Orvane cannot be
    // sealed, but a sealed one keeps a working switch, or nobody could get out of sealed mode
    // again.
    for (const Case& row :
         {Case{NetworkState::online, true, "Sealed mode [off]", "~ Orvane goes online only"},
          Case{NetworkState::offline, true, "Sealed mode [off]", "~ This computer is offline now."},
          Case{NetworkState::online, false, "Sealed mode [off] not now", "~ Download the models first."},
          Case{NetworkState::sealed, false, "Sealed mode [on]", "~ Orvane does not go online."}}) {
        auto lines =
            drawn(PrivacySettingsPane::draw({.network = row.network, .hasModels = row.hasModels}, english));
        EXPECT_EQ(lines[1], row.toggle);
        EXPECT_TRUE(lines[2].startsWith(row.footer)) << qPrintable(lines[2]);
    }
}

TEST(SettingsForms, APermissionIsAllowedAskedForOrExplained) {
    using Status = Permissions::Status;
    const Words words{english};
    // Wraps the single row in whatever drawn() accepts, so each case below compares one whole
    // line, buttons included.
    auto row = [&](SystemPermission permission, Status status) {
        return drawn(permissionRow(permission, status, words));
    };
    EXPECT_EQ(row(SystemPermission::microphone, Status::granted),
              "Microphone {Required} | To hear you | Allowed (good)");
    EXPECT_EQ(row(SystemPermission::camera, Status::notDetermined),
              "Camera {Optional} | For hand gestures and the thumbs-up (Allow)");
    // A denied calendar is explained by the package it needs. That text replaces the purpose of
    // the permission, and no Allow button is offered, unlike the undecided camera above.
    EXPECT_EQ(row(SystemPermission::calendars, Status::denied),
              "Calendar {Optional} | Install the package evolution-data-server. | Not available (attention)");
    // Access that begins at the browser's next start is not shown as allowed yet: the row asks for
    // the restart and has no button.
    expectLines(PermissionsSettingsPane::draw(
                    {.browser = "Chromium", .tabs = BrowserTabs::Access::fromNextStart}, english),
                {"Tabs in Chromium {Optional} | To find, open and close tabs for you | Restart your browser "
                 "(attention)"});
}

// Gives a state whose wanted model is also the current one. Memory, free space, the seal and the
// stored files keep their defaults until the caller sets them.
ModelSettingsPane::State modelOf(double gigabytes, ModelStatus::Phase phase) {
    ModelSettingsPane::State now;
    now.model.models = {.phase = std::move(phase), .modelId = "owner/Some-Model", .gigabytes = gigabytes};
    now.wanted = "owner/Some-Model";
    return now;
}

TEST(SettingsForms, AModelIsOnlyOfferedWhereItFits) {
    using Kind = ModelStatus::Phase::Kind;
    // A model of 6 GB asks for 8 GB of free space, so 7.9 is refused and the reason stands above
    // the disabled button. Physical memory is rounded to whole gigabytes, 16.5 to 17, while free
    // space keeps one decimal.
    auto now = modelOf(6, {Kind::notDownloaded});
    now.physicalGiB = 16.5;
    now.freeSpace = qint64(7.9 * (1 << 30));
    expectLines(ModelSettingsPane::draw(now, english),
                {"In use | Some-Model", "Memory | 17 GB, 8.0 GB free", "Free space | 7.9 GB",
                 "~ This needs 8 GB of free space.",
                 "State | Not downloaded (attention) (Download: not now)"});
    // Exactly 8 GiB is enough, so the bound is inclusive. The cast comes before the shift because
    // 8 << 30 does not fit in an int.
    now.freeSpace = qint64(8) << 30;
    now.physicalGiB = 8;
    // Infinity stands for an unknown amount: the memory line then leaves out its "free" part
    // instead of printing a number.
    now.availableGiB = std::numeric_limits<double>::infinity();
    expectLines(ModelSettingsPane::draw(now, english), {"In use {Light} | Some-Model", "Memory | 8 GB",
                                                        "State | Not downloaded (attention) (Download)"});

    // Space still suffices here, so the seal alone disables the button and gives the reason.
    now.isSealed = true;
    expectLines(ModelSettingsPane::draw(now, english),
                {"~ Sealed mode is on, so Orvane stays offline.",
                 "State | Not downloaded (attention) (Download: not now)"});
    // One that is there needs neither the network nor the space.
    now.model.models.phase = {Kind::failed};
    now.downloaded = {"owner/Some-Model"};
    now.freeSpace = 0;
    // No failure text was set, hence the two spaces after "Failed:".
    expectLines(ModelSettingsPane::draw(now, english), {"State | Failed:  (bad) (Try again)"});

    // The one in memory stays, and the one on its way; what other programs fetched is theirs.
    for (auto kind : {Kind::ready, Kind::downloading}) {
        now = modelOf(6, {kind});
        // The flag at the end of each entry decides whether there is a Delete button at all; being
        // in use merely disables it. Titles drop the owner before the slash, and 1000 bytes
        // already count as 1.0 kB.
        now.storage = {{{"owner/Some-Model", 1000, true}, {"x/Other", 10, true}, {"x/Theirs", 1, false}}};
        expectLines(ModelSettingsPane::draw(now, english), {"Some-Model | 1.0 kB (Delete: not now)",
                                                            "Other | 10 bytes (Delete)", "Theirs | 1 bytes"});
    }
}

TEST(SettingsForms, ADownloadTellsHowFarItIs) {
    using Kind = ModelStatus::Phase::Kind;
    ModelStateRow row;
    // The phase holds the progress, then the bytes done and the bytes in total. 0.999 must read
    // 99%, since 100% would claim an end that has not come. 1 << 30 of 2 << 30 bytes reads 1.0 /
    // 2.0 GB.
    row.models.phase = {Kind::downloading, 0.999, qint64(1) << 30, qint64(2) << 30};
    row.models.bytesPerSecond = 1 << 20;
    row.models.secondsLeft = 3600;
    auto line = [&](AppLanguage language) { return drawn(row.draw(Words{language}, true)); };
    EXPECT_EQ(line(english),
              "State | 1.0 / 2.0 GB · 1.0 MB/s · 60 min 0 s left | Downloading, 99% (attention) "
              "(Pause) (Cancel)");
    // 3600 seconds were still told as "60 min 0 s"; 3661 are told in hours and minutes, without
    // the second. A pause keeps the percentage, turns the tone neutral and puts Resume in place of
    // Pause. Vietnamese also takes a decimal comma.
    row.models.secondsLeft = 3661;
    row.models.isDownloadPaused = true;
    EXPECT_EQ(line(vietnamese),
              "Trạng thái | 1,0 / 2,0 GB · 1,0 MB/s · còn 1 giờ 1 phút | Đã tạm dừng, 99% (neutral) "
              "(Tiếp tục) (Hủy)");
    row.models.phase = {Kind::failed};
    // A long reason is cut to its first 100 characters, so that it cannot push the rest out of the
    // row.
    row.failure = QString(150, 'x');
    EXPECT_EQ(line(english), "State | Failed: " + QString(100, 'x') + " (bad) (Try again)");
    // Speech comes first, and is a small part of all.
    row.models = {.phase = {Kind::notDownloaded}, .speechDownloading = true, .speechProgress = 0.5};
    // The phase still says notDownloaded, yet the row tells of a download because speech is on its
    // way. It shows the overall 0.04 as 4%, not the 50% of speech alone.
    row.models.progress = 0.04;
    EXPECT_EQ(line(english), "State | Downloading, 4% (attention) (Pause) (Cancel)");
    // Converting a NaN to an integer is undefined in C++, so it has to become 0% before that.
    row.models.progress = std::numeric_limits<double>::quiet_NaN();
    EXPECT_EQ(line(english), "State | Downloading, 0% (attention) (Pause) (Cancel)");
}

// Whoever writes in a field keeps it while rows come and go around it.
TEST(SettingsForms, AnotherFormLeavesWhatIsTheSameInPlace) {
    // Builds a form of three sections. FormModel counts one row ahead of the rows of each section,
    // so the field is row 1 and the people begin at row 3.
    auto form = [](QStringList people, const QString& name) {
        const Words words{english};
        Form::Section list;
        for (const auto& person : people)
            list.rows.push_back({.item = person,
                                 .title = person,
                                 .buttons = {words.trash(L10n::Key::stPeople, L10n::Key::stPeople)}});
        return Form{{{.rows = {words.row(L10n::Key::stSignatureName, Form::Field{name})}},
                     list,
                     {.rows = {words.toggle(L10n::Key::stOpenAtLogin, false)}}}};
    };
    FormModel model;
    model.setForm(form({"An", "Bình", "Chi"}, "A"));
    std::vector<std::pair<int, int>> removed;
    int inserted = 0, changed = 0;
    // Connected after the first setForm, so the rows that one brings in are not counted.
    QObject::connect(&model, &FormModel::rowsRemoved, [&](auto&, int first, int last) {
        removed.push_back({first, last});
    });
    QObject::connect(&model, &FormModel::rowsInserted, [&] { ++inserted; });
    QObject::connect(&model, &FormModel::dataChanged, [&] { ++changed; });
    model.setForm(form({"An", "Chi"}, "Ab"));
    // An, Bình and Chi lay at rows 3, 4 and 5, so Bình alone leaves from row 4. Had the list been
    // rebuilt, rows would have been inserted too and the field would lose its focus.
    EXPECT_EQ(removed, (std::vector<std::pair<int, int>>{{4, 4}}));
    EXPECT_EQ(inserted, 0);
    // Only the field.
    EXPECT_EQ(changed, 1);

    std::vector<Act> acts;
    model.onAct = [&](const Act& act) { acts.push_back(act); };
    model.change(1, "Abc");
    // Chi has moved up from row 5 to row 4, so the act must carry the item that lies there now.
    model.press(4, 0);
    ASSERT_EQ(acts.size(), 2u);
    EXPECT_EQ(acts[0].text(), "Abc");
    EXPECT_EQ(acts[1].item, "Chi");

    // Who clicks twice deletes one: by then another row lies under the pointer.
    auto* hints = QGuiApplication::styleHints();
    int interval = hints->mouseDoubleClickInterval();
    // With an interval of a minute the next press surely counts as the second half of a double
    // click, however slowly the test runs. It must send no act, though it meets another row. The
    // hints belong to the whole application, so the old interval is put back afterwards.
    hints->setMouseDoubleClickInterval(60'000);
    model.press(3, 0);
    EXPECT_EQ(acts.size(), 2u);
    hints->setMouseDoubleClickInterval(interval);
}

TEST(Diagnostics, NamesNobody) {
    struct Case {
        QString text, home, redacted;
    };
    // Homes of other people are hidden as well as one's own, so /home/ben becomes "~" too. A home
    // outside /home is matched up to the closing quote in JSON. A home of "/" must not turn every
    // slash into "~", and "/home/" without a name stays as it is.
    for (const Case& row : {Case{"open /home/an/a.txt and /home/ben/x", "/home/an", "open ~/a.txt and ~/x"},
                            // Not "~na".
                            Case{"/home/anna/x", "/home/an", "~/x"},
                            Case{R"({"path":"/srv/homes/an"})", "/srv/homes/an", R"({"path":"~"})"},
                            Case{"/usr/share /home/", "/", "/usr/share /home/"}}) {
        EXPECT_EQ(Diagnostics::redact(row.text, row.home), row.redacted);
    }
}

TEST(Diagnostics, TellsTheLastRequests) {
    RequestTrace::Record record;
    record.started = QDateTime(QDate(2026, 5, 4), QTime(9, 12, 45), Qt::UTC);
    record.channel = "typed";
    record.outcome = "answered";
    record.seconds = 3.5;
    record.phases = {{"understand", 1.0}, {"act", 2.5}};
    record.models = {{"understand", 0.9, 1200, 40}};
    // The first tool leaves succeeded at its default, false, and so gets the cross. Times are
    // rounded to one decimal: 0.31 gives 0.3 and 0.02 gives 0.0.
    record.tools = {{.name = "click_element", .seconds = 0.31},
                    {.name = "read_file", .seconds = 0.02, .succeeded = true}};
    record.notes = {"slow"};
    // Of 25 records 20 are kept; an empty line and the heading make it 22. With no records those
    // two lines still come, as the last check shows.
    auto lines = Diagnostics::requests(std::vector(25, record), 20);
    EXPECT_EQ(lines.size(), 22u);
    EXPECT_EQ(lines.back(),
              "2026-05-04T09:12:45Z typed answered 3.5 s | act 2.5 s, understand 1.0 s | models: "
              "understand 0.9 s (1200→40) | tools: click_element ✗ 0.3 s, read_file 0.0 s | slow");
    EXPECT_EQ(Diagnostics::requests({}, 20), (std::vector<QString>{"", "last requests (newest last):"}));
}

} // namespace
} // namespace orvane

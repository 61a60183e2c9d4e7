/*
 * Checks the alarm clock and the tools through which the model sets, moves and cancels alarms. The
 * fixture keeps the alarms in a file of a temporary folder and runs them on a clock that the tests
 * move by hand, so restarts, sleep and wrong clocks can be played through without waiting. What
 * rings or was missed is collected by label, while the tools also keep a backup reminder for each
 * alarm when they may. The later tests call the tools by name and compare their replies with the
 * alarms and reminders that are left.
 */
#include "calendar/AlarmTools.h"

#include "base/Files.h"
#include "support/TemporaryFolder.h"
#include "system/ToolBench.h"
#include "tools/EarlierRuns.h"

#include <algorithm>

namespace orvane {

// Nine in the morning of a Monday, UTC.
struct AlarmClockTest : ToolBench {
    AlarmClockTest() { launch(); }

    // Also after a crash: nothing is told to the old one.
    void launch() {
        // Takes the place of the former clock and reads the same file, so calling launch again is
        // a restart: what the new one knows comes from the disk.
        alarms.emplace(file, computer, desktop.clock);
        // The value is empty while nothing rings. Skipping that records each start of ringing, and
        // an alarm that rings again is listed again.
        watching = alarms->ringing().observe([this](const auto& alarm) {
            if (alarm) rung.push_back(alarm->label);
        });
        hearing =
            alarms->missed.connect([this](const AlarmClock::Alarm& one) { missed.push_back(one.label); });
        // Comes last: alarms that were missed are announced from here on, and an observer
        // connected later would not hear of them.
        alarms->begin();
    }
    // Counts from the test's own clock. Dividing by 1s gives plain seconds, so 60min becomes 3600,
    // and negative minutes lead into the past.
    QDateTime in(std::chrono::minutes minutes) const { return desktop.clock.now().addSecs(minutes / 1s); }
    bool isHeard() const { return !desktop.alertSounds.playing().empty(); }
    // Makes the tools anew for each call and runs the one with this name. The name must exist,
    // because the result of the search is used directly.
    QString use(const char* name, JsonObject arguments = {}) {
        auto tools = AlarmTools::all(*alarms, {writer, desktop.clock, language});
        return call(*std::ranges::find(tools, name, &Tool::name), std::move(arguments));
    }

    // The order matters: `file` is made from `folder`, and `language` from `settings` and
    // `notifications`. The subscriptions come after `alarms`, so they are gone before it is.
    TemporaryFolder folder;
    QString file = folder.path("alarms.json");
    std::vector<QString> rung, missed;
    std::optional<AlarmClock> alarms;
    Subscription watching, hearing;
    // The calendar's own list and not a copy: tests see what the tools store there and can add
    // reminders of their own.
    std::vector<ReminderRecord>& reminders = desktop.calendar.allReminders;
    Settings settings;
    NotificationCenter notifications;
    LanguageMode language{settings, notifications};
    CalendarWriter writer{computer, desktop.clock};
};

TEST_F(AlarmClockTest, ringsUntilItIsAnswered) {
    alarms->set(in(60min), "gym");
    desktop.clock.advance(59min);
    EXPECT_FALSE(isHeard());
    desktop.clock.advance(1min);
    EXPECT_TRUE(isHeard());
    alarms->snooze();
    EXPECT_FALSE(isHeard());
    // A snooze without a length lasts five minutes.
    desktop.clock.advance(5min);
    EXPECT_TRUE(isHeard());
    EXPECT_EQ(alarms->ringing().get()->snoozed, 1);
    alarms->stop();
    EXPECT_FALSE(isHeard());
    // Once answered, it leaves no timer behind that could ring again.
    EXPECT_FALSE(desktop.clock.nextTimer());

    alarms->set(in(1min), "nobody is there");
    // It starts after one minute, and within the next eleven it has given up by itself.
    desktop.clock.advance(12min);
    EXPECT_FALSE(isHeard());
    EXPECT_EQ(rung, (std::vector<QString>{"gym", "gym", "nobody is there"}));
}

TEST_F(AlarmClockTest, ringsOnceWhateverHappensToTheComputer) {
    // Somebody sets the clock.
    alarms->set(in(60min), "jump");
    // The jump leads ten minutes past the alarm. One more minute is enough for it to be noticed,
    // late but once.
    desktop.clock.setNow(in(70min));
    desktop.clock.advance(1min);
    EXPECT_TRUE(isHeard());
    alarms->stop();

    // It sleeps, and its timers with it.
    alarms->set(in(60min), "sleep");
    desktop.clock.setNow(in(90min));
    // The clock is not advanced here, so waking up alone has to make it look at the time. Thirty
    // minutes late, it still rings.
    desktop.power.woke.send();
    EXPECT_TRUE(isHeard());

    // The process is killed while it rings.
    launch();
    // That it was ringing is known from the file, so a restart goes on with it. This is why
    // “sleep” is listed twice below.
    EXPECT_TRUE(isHeard());
    alarms->stop();
    launch();
    desktop.clock.advance(2h);
    EXPECT_EQ(rung, (std::vector<QString>{"jump", "sleep", "sleep"}));

    alarms->set(in(60min), "too late");
    // The alarm is now two hours late, too much to ring. Thirty minutes was not, so the limit lies
    // between the two.
    desktop.clock.setNow(in(3 * 60min));
    desktop.clock.advance(1min);
    EXPECT_EQ(rung.size(), 3u);
}

TEST_F(AlarmClockTest, tellsOnceWhatItMissedUnlessTheClockWasWrong) {
    // Due at 14:00, as the test starts at 9:00. At 16:00 it is reported as missed and leaves the
    // visible list, but it is still kept: when the clock goes back to 9:00 and five hours pass, it
    // rings after all.
    alarms->set(in(5 * 60min), "medicine");
    // The computer keeps local time, and is taken for being ahead until a time server has been asked.
    desktop.clock.setNow(in(7 * 60min));
    launch();
    EXPECT_EQ(missed, std::vector<QString>{"medicine"});
    EXPECT_TRUE(alarms->alarms().get().empty());
    launch();
    desktop.clock.setNow(in(-7 * 60min));
    desktop.clock.advance(5h);
    EXPECT_EQ(rung, std::vector<QString>{"medicine"});
    alarms->stop();

    alarms->set(in(60min), "gym");
    // After almost three days there is no wrong clock left to hope for. It is reported by the
    // first launch and not by the second, and the file is empty of it.
    desktop.clock.setNow(in(3 * 24 * 60min));
    launch();
    launch();
    EXPECT_EQ(missed, (std::vector<QString>{"medicine", "gym"}));
    EXPECT_FALSE(desktop.clock.nextTimer()) << "it waits for what never comes";
    EXPECT_EQ(*Files::read(file), "[]\n");
}

TEST_F(AlarmClockTest, ringsOneAfterTheOther) {
    alarms->set(in(10min), "first");
    alarms->set(in(10min), "second");
    desktop.clock.advance(10min);
    EXPECT_EQ(rung, std::vector<QString>{"first"});
    alarms->stop();
    // Two alarms for the same minute do not sound together; the second gets its turn just after
    // the first was stopped.
    desktop.clock.advance(1s);
    EXPECT_EQ(rung, (std::vector<QString>{"first", "second"}));

    // The third argument lists the alarms that the new one replaces. The one that rings is among
    // them, so it falls silent.
    alarms->set(in(60min), "second", {*alarms->ringing().get()});
    EXPECT_FALSE(isHeard()) << "it was moved";
}

TEST_F(AlarmClockTest, oneBadEntryCostsThatEntryAlone) {
    alarms->set(in(60min), "good");
    auto text = *Files::read(file);
    // Puts an entry that is valid JSON but no alarm before the good one, so parsing succeeds and
    // the entry itself has to be refused.
    Files::write(file, text.replace("[\n", "[\n {\"id\": 5},\n"));
    launch();
    EXPECT_EQ(alarms->alarms().get().size(), 1u);
    EXPECT_TRUE(Files::read(file + ".damaged"));
    // Another start must find the good alarm again, so it was not lost while the damaged file was
    // set aside.
    launch();
    EXPECT_EQ(alarms->alarms().get().size(), 1u);
}

TEST(AlarmReply, hearsWhatThePersonTellsARingingAlarm) {
    using Reply = AlarmClock::Reply;
    // “báo” alone stops while “báo lại 5 phút nhé” snoozes, so the longer phrase must win. “tắt
    // wifi” starts like a stop but is about something else, and must not silence the alarm.
    const std::pair<const char*, std::optional<Reply>> said[] = {{"dừng lại", Reply::stop},
                                                                 {"Tắt báo thức đi", Reply::stop},
                                                                 {"ok", Reply::stop},
                                                                 {"báo", Reply::stop},
                                                                 {"turn it off please", Reply::stop},
                                                                 {"báo lại 5 phút nhé", Reply::snooze},
                                                                 {"snooze 10 minutes", Reply::snooze},
                                                                 {"ngủ thêm", Reply::snooze},
                                                                 {"what time is it", {}},
                                                                 {"", {}},
                                                                 {"tắt wifi", {}}};
    for (const auto& [text, reply] : said) EXPECT_EQ(AlarmClock::reply(text), reply) << text;
}

// ---- The tools

TEST_F(AlarmClockTest, anAlarmCanBeReplacedAfterTheNewOneIsSet) {
    use("set_alarm", {{"when", "2026-03-03 06:30"}, {"label", "eggs"}});
    scope->part<EarlierRuns>().requests.emplace_back();
    EXPECT_TRUE(use("set_alarm", {{"when", "2026-03-03 06:40"}}).contains("replace_when"));
    // The new time was already asked for, without a label. Asking again with a label and
    // replace_when must not add a second alarm: 06:30 goes, and one alarm named “eggs” with one
    // reminder is left.
    use("set_alarm", {{"when", "2026-03-03 06:40"}, {"label", "eggs"}, {"replace_when", "2026-03-03 06:30"}});
    ASSERT_EQ(alarms->alarms().get().size(), 1u);
    EXPECT_EQ(alarms->alarms().get()[0].label, "eggs");
    EXPECT_EQ(reminders.size(), 1u);

    auto tools = AlarmTools::all(*alarms, {writer, desktop.clock, language});
    auto prepared = await(std::ranges::find(tools, "cancel_alarm", &Tool::name)->prepare({}, scope));
    EXPECT_EQ(prepared.arguments["summary"], "Cancel alarm: 06:40, Tuesday 3 March 2026 — eggs")
        << "its backup goes with it";
}

TEST_F(AlarmClockTest, setsAnAlarmWithABackupAndSaysSoOnlyWhenItIsStored) {
    JsonObject call{{"when", "2026-03-03 06:30"}, {"label", "Uống thuốc"}};
    EXPECT_EQ(use("set_alarm", call),
              "ALARM SET for 06:30, Tuesday 3 March 2026. A reminder for the same "
              "time is in Reminders too. It rings while "
              "Orvane runs and the computer is awake; tell the person that, and that "
              "“stop”, “dừng lại” or the window's button stops it. It does not repeat.");
    ASSERT_EQ(reminders.size(), 1u);
    EXPECT_EQ(reminders[0].title, "⏰ Uống thuốc");
    // The same call again is recognised: it adds neither an alarm nor a second reminder.
    auto again = use("set_alarm", call);
    EXPECT_TRUE(again.startsWith("ALARM ALREADY EXISTS")) << again.toStdString();
    EXPECT_TRUE(again.contains("already kept without duplicating"));

    Files::remove(file);
    // A folder with something in it stands where the file should be, so nothing can be stored. The
    // tool then has to admit it, and neither an alarm nor a reminder may stay behind for 07:00.
    Files::makeFolder(file + "/in-the-way");
    EXPECT_TRUE(use("set_alarm", {{"when", "2026-03-03 07:00"}}).startsWith("Failed: Not set"));
    EXPECT_EQ(alarms->alarms().get().size(), 1u);
    EXPECT_EQ(reminders.size(), 1u);
}

TEST_F(AlarmClockTest, movesTheAlarmThatIsMeantAndNoOther) {
    use("set_alarm", {{"when", "2026-03-03 06:30"}, {"label", "gym"}});
    use("set_alarm", {{"when", "2026-03-03 21:00"}, {"label", "uống thuốc"}});
    scope->context.begin("đổi báo thức 6h30 sang 7h");
    // No label is given. The new alarm takes “gym” over from the one it replaces, and the summary
    // shows both halves of the move before it happens.
    JsonObject wanted{{"when", "2026-03-03 07:00"}, {"replace_when", "2026-03-03 06:30"}};
    auto setting = AlarmTools::all(*alarms, {writer, desktop.clock, language}).front();
    EXPECT_EQ(await(setting.prepare(wanted, scope)).arguments["summary"],
              "07:00, Tuesday 3 March 2026 — gym\nCancel alarm: 06:30, Tuesday 3 March 2026 — gym");
    auto moved = use("set_alarm", wanted);
    EXPECT_TRUE(moved.contains("Replaced 1 prior alarm(s) and 1 backup reminder(s).")) << moved.toStdString();
    auto all = alarms->alarms().get();
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[0].label, "gym") << "it is still for the same thing";

    // One more for the same thing takes nothing away, and the model sees both.
    scope->context.begin("no, gym at 7:10");
    JsonObject another{{"when", "2026-03-03 07:10"}, {"label", "gym"}};
    EXPECT_TRUE(use("set_alarm", another)
                    .contains("Also still set: 07:00, Tuesday 3 March 2026 (gym); 21:00, Tuesday 3 March"));
    // With several alarms and none named, nothing is cancelled; the reply tells how to ask for all
    // of them.
    EXPECT_TRUE(use("cancel_alarm").contains("label: \"all\""));
    use("cancel_alarm", {{"when", "2026-03-03 07:10"}});

    // Two different ones at the same time: nobody knows which.
    scope->context.begin("an alarm at 7 to call Lan");
    use("set_alarm", {{"when", "2026-03-03 07:00"}, {"label", "call Lan"}});
    EXPECT_EQ(alarms->alarms().get().size(), 3u);
    scope->context.begin("đổi báo thức 7h sang 8h");
    // At 07:00 there are now “gym” and “call Lan”. The refusal comes before anything is set, so
    // there are still three alarms; with the label, the same move goes through.
    auto refused = use("set_alarm", {{"when", "2026-03-03 08:00"}, {"replace_when", "2026-03-03 07:00"}});
    EXPECT_TRUE(refused.startsWith("Refused: Not set: there are several")) << refused.toStdString();
    EXPECT_EQ(alarms->alarms().get().size(), 3u);
    JsonObject named{{"when", "2026-03-03 08:00"}, {"replace_when", "2026-03-03 07:00"}, {"label", "gym"}};
    EXPECT_TRUE(use("set_alarm", named).contains("Replaced 1 prior"));
}

TEST_F(AlarmClockTest, anAlarmWithoutANameIsTheOneThatRingsOrTheOnlyOne) {
    alarms->set(in(10min), "tea");
    alarms->set(in(60min), "gym");
    alarms->set(in(90min), "");
    // “alarm” as a label names no alarm in particular, so with three of them the tool asks which.
    EXPECT_TRUE(use("cancel_alarm", {{"label", "alarm"}}).contains("several alarms"));
    desktop.clock.advance(10min);
    // Now “tea” rings, and a cancel without any name means the one that is heard. The other two
    // stay.
    EXPECT_TRUE(use("cancel_alarm").startsWith("Cancelled 1 alarm."));
    EXPECT_FALSE(isHeard());
    EXPECT_EQ(alarms->alarms().get().size(), 2u);
    use("cancel_alarm", {{"label", "gym"}});
    // “báo thức” is just the word for an alarm, and only the one without a label is left, so it is
    // clear which is meant.
    EXPECT_TRUE(use("cancel_alarm", {{"label", "báo thức"}}).startsWith("Cancelled 1 alarm."));
}

TEST_F(AlarmClockTest, anHourThatHasPassedMayBeTomorrows) {
    scope->context.begin("báo thức 6h");
    // It is nine o'clock already. The tool does not move the alarm to the next day on its own; it
    // offers that time and leaves the choice open.
    EXPECT_TRUE(
        use("set_alarm", {{"when", "2026-03-02 06:00"}}).endsWith("Perhaps they mean 2026-03-03 06:00."));
}

TEST_F(AlarmClockTest, cancelsWhatThePersonApprovedAndNoOthersBackup) {
    use("set_alarm", {{"when", "2026-03-03 06:30"}, {"label", "gym"}});
    use("set_alarm", {{"when", "2026-03-03 06:30"}, {"label", "tea"}});
    // The person's own reminder, which only looks like a backup because of its ⏰. It is due at
    // 10:00, which the time given further down hits exactly.
    reminders.push_back({.id = "mine", .title = "⏰ buy a clock", .due = in(60min)});
    auto unclear = use("cancel_alarm", {{"id", ""}, {"when", ""}, {"label", ""}});
    EXPECT_TRUE(unclear.contains("| gym\n") && unclear.contains("| tea\n")) << unclear.toStdString();
    // Both alarms are for 06:30, so their backups differ by title alone. Going by the time would
    // take the one for “tea” as well; of three reminders, two must remain.
    EXPECT_EQ(use("cancel_alarm", {{"label", "báo thức gym"}, {"only_one", true}}),
              "Cancelled 1 alarm and removed 1 backup reminder from Reminders. Remaining active alarms: 1.");
    EXPECT_EQ(reminders.size(), 2u);
    EXPECT_EQ(use("cancel_alarm", {{"when", "2026-03-03 06:30"}}),
              "Cancelled 1 alarm. Removed 1 backup reminder from Reminders.");
    EXPECT_TRUE(use("cancel_alarm", {{"when", "2026-03-02 10:00"}}).startsWith("Refused: No alarm"))
        << "a time alone does not take a reminder";
    // A label that fits the title does take such a reminder, even without an alarm behind it.
    EXPECT_EQ(use("cancel_alarm", {{"label", "clock"}}), "Removed 1 backup ⏰ reminder from Reminders.");
    EXPECT_TRUE(reminders.empty());
}

TEST_F(AlarmClockTest, othersWordsSetNoAlarmByThemselves) {
    auto tool = AlarmTools::all(*alarms, {writer, desktop.clock, language})[0];
    EXPECT_EQ(tool.effectiveTier(scope), SecurityTier::safe);
    // The same tool needs a higher tier once the context is marked, so the tier has to be asked
    // for at each use and not kept from before.
    scope->context.markTainted();
    EXPECT_EQ(tool.effectiveTier(scope), SecurityTier::sensitive);
}

TEST_F(AlarmClockTest, worksWithoutReminders) {
    // Without access to reminders the alarm is set all the same. The reply goes straight on to
    // “It”, with no word of a backup that does not exist.
    desktop.permissions.statuses[SystemPermission::reminders] = Permissions::Status::notDetermined;
    EXPECT_TRUE(use("set_alarm", {{"when", "2026-03-03 06:30"}})
                    .startsWith("ALARM SET for 06:30, Tuesday 3 March 2026. It"));
    EXPECT_EQ(use("cancel_alarm", {{"when", "2026-03-03 06:30"}}), "Cancelled 1 alarm.");
    EXPECT_TRUE(desktop.permissions.requested.empty()) << "nobody is asked because of an alarm";
}

} // namespace orvane

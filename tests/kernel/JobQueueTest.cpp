/*
 * Drives a job queue on a hand-moved clock and checks what it starts, reports as missed, keeps on
 * disk and offers to the model as tools. Jobs enter through `add` or the scheduling tool, and
 * leave by way of the callback given to `begin`, which may refuse them, or through the `missed`
 * signal. The queue under test is rebuilt on the same file to play a restart, so whatever must
 * outlast it has to come from that file. Time passes only where a test sets or advances the clock.
 */
#include "kernel/JobQueue.h"

#include "base/Files.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {

struct JobQueueTest : testing::Test {
    TemporaryFolder folder;
    ManualClock clock;
    Settings settings;
    NotificationCenter notifications;
    LanguageMode language{settings, notifications};
    QString file = folder.path("jobs.json");
    std::optional<JobQueue> jobs;
    std::vector<QString> started;
    bool busy = false;

    JobQueueTest() { launch(); }
    // `emplace` destroys the earlier queue and builds another on the same file and clock, while
    // `started` lives on across launches. Connections made to the `missed` signal of the earlier
    // queue do not carry over.
    void launch() {
        jobs.emplace(file, clock);
        // The return value tells the queue whether the job was taken. A refused job is not
        // recorded in `started`, so a test sees a job there only once it was accepted.
        jobs->begin([this](const JobQueue::Job& job) {
            if (!busy) started.push_back(job.request);
            return !busy;
        });
    }
    Tool tool(const char* name) {
        auto tools = jobs->all(language);
        return *std::ranges::find(tools, name, &Tool::name);
    }
    ToolResult run(const char* name, JsonObject arguments) {
        return await(tool(name).run(arguments, RequestScope::background(clock)));
    }
};

TEST_F(JobQueueTest, runsEachJobAtItsTimeAlsoAfterARestart) {
    jobs->add("second", clock.now().addSecs(7200));
    jobs->add("first", clock.now().addSecs(3600));
    // After 3600 s only "first" is due. "second" has 3600 s to go and crosses the relaunch, so the
    // next advance of the same length can start it only from the file.
    clock.advance(3600s);
    EXPECT_EQ(started, std::vector<QString>{"first"});
    launch();
    clock.advance(3600s);
    EXPECT_EQ(started, (std::vector<QString>{"first", "second"}));
    EXPECT_FALSE(clock.nextTimer());
}

TEST_F(JobQueueTest, followsAClockThatIsSet) {
    jobs->add("in an hour", clock.now().addSecs(3600));
    // The clock is set straight to the due time, and one further minute must be enough for the
    // queue to notice.
    clock.setNow(clock.now().addSecs(3600));
    clock.advance(1min);
    EXPECT_EQ(started.size(), 1u);

    jobs->add("at noon", clock.now().addSecs(60));
    // The job is due 60 s from now and the clock goes back an hour. After 59 minutes it is still
    // two minutes early; two more bring it exactly to its time.
    clock.setNow(clock.now().addSecs(-3600));
    clock.advance(59min);
    EXPECT_EQ(started.size(), 1u);
    clock.advance(2min);
    EXPECT_EQ(started.size(), 2u);
}

TEST_F(JobQueueTest, aDueJobWaitsForABusyAssistantButNotForever) {
    QString missed;
    auto watching = jobs->missed.connect([&](const JobQueue::Job& job) { missed = job.request; });
    busy = true;
    jobs->add("patient", clock.now().addSecs(60));
    // The job falls due after one minute and is refused for the next nine. Once the callback
    // accepts again, 15 s must suffice for another try.
    clock.advance(10min);
    busy = false;
    clock.advance(15s);
    EXPECT_EQ(started, std::vector<QString>{"patient"});

    busy = true;
    jobs->add("late", clock.now().addSecs(60));
    // Due after one minute, the job is 2 h 1 min late at the end of this step, which is more than
    // the queue waits for a busy callback.
    clock.advance(2h + 2min);
    EXPECT_EQ(missed, "late");
}

TEST_F(JobQueueTest, whatOnlyAWrongClockMissedIsStillDone) {
    int missed = 0;
    jobs->add("water the plants", clock.now().addSecs(5 * 3600));
    // A job due in 5 h is found 3 h late and counted as missed. With the clock put back it stands
    // one minute after the start, so advancing 5 h passes the due time and the job runs after all.
    clock.setNow(clock.now().addSecs(8 * 3600));
    auto watching = jobs->missed.connect([&](const JobQueue::Job&) { ++missed; });
    clock.advance(1min);
    EXPECT_EQ(missed, 1);
    clock.setNow(clock.now().addSecs(-8 * 3600));
    clock.advance(5h);
    EXPECT_EQ(started, std::vector<QString>{"water the plants"});

    // An empty battery takes the clock years back: what was missed yesterday stays so.
    jobs->add("call mum", clock.now().addSecs(60));
    clock.setNow(clock.now().addDays(1));
    clock.advance(1min);
    clock.setNow(clock.now().addYears(-5));
    clock.advance(1min);
    EXPECT_TRUE(jobs->waiting().empty());
    EXPECT_EQ(missed, 2);
}

TEST_F(JobQueueTest, nothingBeginsWhileOrvaneQuits) {
    jobs->add("due", clock.now().addSecs(60));
    jobs->end();
    jobs->begin([this](const JobQueue::Job& job) { return started.push_back(job.request), true; });
    clock.advance(3h);
    EXPECT_TRUE(started.empty());
    EXPECT_EQ(jobs->waiting().size(), 1u) << "it is not lost either";
}

TEST_F(JobQueueTest, forgetsWhatWasDoneMoreThanAWeekAgo) {
    // Counts the finished jobs that are still on record as well as the waiting ones.
    auto kept = [&] { return jobs->jobs().get().size(); };
    jobs->add("done", clock.now().addSecs(60));
    clock.advance(6 * 24h);
    jobs->add("later", clock.now().addDays(30));
    EXPECT_EQ(kept(), 2u);
    // Now the job was done almost eight days ago. The count of 2 afterwards means "later" and
    // "later still"; with "done" still kept it would be 3.
    clock.advance(2 * 24h);
    jobs->add("later still", clock.now().addDays(30));
    EXPECT_EQ(kept(), 2u);
}

TEST_F(JobQueueTest, oneBadJobCostsThatJobAndNotTheQueue) {
    jobs->add("good", clock.now().addSecs(60));
    auto text = *Files::read(file);
    // The inserted record has neither a request nor a time. The replacement relies on the file
    // having a line break right after its opening bracket.
    Files::write(file, text.replace("[\n", "[\n {\"id\": 5, \"state\": \"paused\"},\n"));
    // The second launch reads what the first one left behind, so the good job must survive the
    // repair too.
    for (int launches = 0; launches < 2; ++launches) {
        launch();
        EXPECT_EQ(jobs->waiting().size(), 1u);
    }
    EXPECT_TRUE(Files::read(file + ".damaged"));
}

TEST_F(JobQueueTest, theModelSchedulesFindsAndCancels) {
    auto result = run("schedule_request", {{"request", "nhắn cho chị Lan"}, {"when", "2026-03-03 08:00"}});
    EXPECT_EQ(
        result.output,
        "SCHEDULED for 08:00, Tuesday 3 March 2026: \"nhắn cho chị Lan\". At that time Orvane will do it; "
        "anything to be sent will be shown to the person for their thumbs-up then. Tell them so.");
    // The person approves it in their own language, and only what lies ahead.
    auto prepared = [&](const char* when) {
        JsonObject arguments{{"request", "gọi mẹ"}, {"when", when}};
        return await(tool("schedule_request").prepare(arguments, RequestScope::background(clock)));
    };
    language.set(AppLanguage::vi);
    EXPECT_EQ(prepared("2026-03-03T08:00:00Z").arguments["summary"].stringValue(),
              "08:00, Thứ Ba 03/03/2026 — gọi mẹ");
    EXPECT_EQ(
        prepared("2026-03-01 08:00").refusal,
        "2026-03-01 08:00 has already passed (now is 2026-03-02 09:00). Work out the date again from Now, "
        "then call again.");
    EXPECT_TRUE(prepared("tomorrow").refusal->startsWith("\"tomorrow\" is not a time like"));
    EXPECT_FALSE(run("schedule_request", {{"request", "x"}, {"when", "tomorrow"}}).succeeded());
    auto scope = RequestScope::background(clock);
    // The person's words mean nine in the evening tomorrow, but the call says 09:00. The tool
    // compares the two and refuses, naming 21:00 instead.
    scope->context.begin("9h tối mai gọi mẹ");
    auto held =
        await(tool("schedule_request").prepare({{"request", "gọi mẹ"}, {"when", "2026-03-03 09:00"}}, scope));
    EXPECT_TRUE(held.refusal.value_or("").contains("Call again with 2026-03-03 21:00"));
    EXPECT_TRUE(
        run("list_scheduled_jobs", {}).output.contains("08:00, Tuesday 3 March 2026 — nhắn cho chị Lan"));
    // "an" is only a part of "Lan" and "lanh" goes beyond it, so neither cancels anything. The
    // whole word does.
    EXPECT_FALSE(run("cancel_scheduled_job", {{"query", "an"}}).succeeded());
    EXPECT_FALSE(run("cancel_scheduled_job", {{"query", "lanh"}}).succeeded());
    EXPECT_EQ(run("cancel_scheduled_job", {{"query", "Lan"}}).output,
              "Cancelled scheduled job(s): nhắn cho chị Lan");

    // What could not be saved is not called scheduled.
    Files::remove(file);
    // A folder with something in it takes the place of the file, so that the queue cannot write
    // there.
    Files::makeFolder(file + "/in-the-way");
    EXPECT_FALSE(run("schedule_request", {{"request", "x"}, {"when", "2026-03-03 08:00"}}).succeeded());
    EXPECT_TRUE(jobs->waiting().empty());
}

} // namespace orvane

// How waiting, stopping and being late look in code.
#include "base/Deadline.h"
#include "base/EventStream.h"
#include "base/Worker.h"

#include "support/Await.h"

#include <gtest/gtest.h>

#include <future>

namespace orvane {

// The clock is held by reference while the coroutine sleeps, so it has to outlive the task; the
// token is a copy. A stop leaves the sleep as Cancelled and no answer is given.
static Task<int> answerAfter(Clock& clock, Duration time, int answer, std::stop_token stop) {
    co_await clock.sleep(time, stop);
    co_return answer;
}

TEST(Worker, runsInOrderAndGivesResultsAndErrorsBack) {
    Worker worker("test");
    QString order;
    auto first = worker.run([&] { order += "a"; });
    auto second = worker.run([&]() -> int {
        order += "b";
        throw Error("no");
    });
    // The reading is a job too, so it comes after the other two on the worker and needs no lock.
    // It also shows that the worker goes on after a job has thrown.
    EXPECT_EQ(await(worker.run([&] { return order; })), "ab");
    await(std::move(first));
    // The error waits in the task until somebody awaits it.
    EXPECT_THROW(await(std::move(second)), Error);
}

TEST(Worker, aStopFreesTheCallerAtOnce) {
    Worker worker("test");
    std::promise<void> release;
    // Keeps the worker busy, so that the next job is still waiting when it is stopped.
    worker.post([&] { release.get_future().wait(); });
    std::stop_source stop;
    bool ran = false;
    auto task = worker.run([&] { ran = true; }, stop.get_token());
    stop.request_stop();
    EXPECT_THROW(await(std::move(task)), Cancelled);
    // The caller is already free while the worker still hangs. The release has to come before
    // drain, which would otherwise wait for the blocked job.
    release.set_value();
    worker.drain();
    EXPECT_FALSE(ran);
}

TEST(Clock, sleepsUntilItIsMovedOrStopped) {
    ManualClock clock;
    auto before = clock.now();
    // Given the clock, await moves it on, so five seconds pass without real waiting.
    EXPECT_EQ(await(answerAfter(clock, 5s, 7, {}), clock), 7);
    EXPECT_EQ(before.msecsTo(clock.now()), 5000);

    std::stop_source stop;
    auto task = answerAfter(clock, 5s, 7, stop.get_token());
    stop.request_stop();
    EXPECT_THROW(await(std::move(task)), Cancelled);
    // A stopped sleep takes its timer with it.
    EXPECT_FALSE(clock.nextTimer());
}

struct DeadlineTest : testing::Test {
    ManualClock clock;
    bool stopped = false;

    Task<int> run(Duration limit, Duration work, std::stop_token stop = {}, Pauses* pauses = nullptr) {
        return Deadline::run(
            clock, limit, stop, [this, work](std::stop_token token) { return worker(work, token); }, pauses);
    }
    Task<int> worker(Duration work, std::stop_token stop) {
        try {
            co_await clock.sleep(work, stop);
        } catch (const Cancelled&) {
            // Notes the stop for the tests and throws on, so that the task still ends as
            // cancelled.
            stopped = true;
            throw;
        }
        co_return 1;
    }
};

TEST_F(DeadlineTest, theFirstEventDecides) {
    EXPECT_EQ(await(run(2s, 1s), clock), 1);
    EXPECT_FALSE(stopped);
    EXPECT_THROW(await(run(1s, 2s), clock), DeadlineExceeded);
    // The caller hears of the deadline before the work has to have noticed its stop; settling lets
    // the work get that far.
    settle();
    EXPECT_TRUE(stopped);
    EXPECT_THROW(await(run(0s, 1s), clock), DeadlineExceeded);
    std::stop_source stop;
    // The clock is not moved here, so neither the work nor the limit can come first.
    auto task = run(5s, 3s, stop.get_token());
    stop.request_stop();
    EXPECT_THROW(await(std::move(task)), Cancelled);
}

TEST_F(DeadlineTest, pausesDoNotCount) {
    struct AskingThePerson : Pauses {
        ManualClock& clock;
        explicit AskingThePerson(ManualClock& clock) : clock(clock) {}
        // The pause fills the first ten seconds of the clock, and its total stays at 10 s from
        // then on.
        Duration total() const override { return std::min<Duration>(clock.steady(), 10s); }
        bool paused() const override { return clock.steady() < 10s; }
        Task<> resumed(std::stop_token stop) override { return clock.sleep(10s - clock.steady(), stop); }
    } pauses(clock);
    // Of the 11 s of work 10 s are pause, so 1 s counts against the limit of 2 s. The clock then
    // stands past the pause, and in the next run all 3 s count.
    EXPECT_EQ(await(run(2s, 11s, {}, &pauses), clock), 1);
    EXPECT_THROW(await(run(2s, 3s, {}, &pauses), clock), DeadlineExceeded);
}

static Task<QString> readAll(EventStream<int> stream) {
    QString all;
    try {
        while (auto event = co_await stream.next()) all += QString::number(*event);
    } catch (const Error& error) {
        // The error joins the numbers in one string, so a single comparison checks the values,
        // their order and the end.
        all += error.description;
    }
    co_return all;
}

TEST(EventStream, deliversEverythingInOrderAcrossThreads) {
    auto [stream, sink] = makeEventStream<int>();
    Worker worker("writer");
    worker.post([sink = sink] {
        for (int i = 0; i < 5; ++i) sink.send(i);
        sink.fail(std::make_exception_ptr(Error("!")));
        // Comes after the failure, which ends the stream, so the reader never gets the 9.
        sink.send(9);
    });
    EXPECT_EQ(await(readAll(std::move(stream))), "01234!");
}

TEST(EventStream, aReaderThatLetsGoStopsTheWriter) {
    auto [stream, sink] = makeEventStream<int>();
    EXPECT_FALSE(sink.stop().stop_requested());
    stream.close();
    EXPECT_TRUE(sink.stop().stop_requested());
}

} // namespace orvane

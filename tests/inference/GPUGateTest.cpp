/*
 * Checks that a gate lets one piece of work through at a time, in order of arrival, and passes on
 * after a stop or a failure. The log tells the story: a small letter when work begins, its capital
 * when it ends, "-" for one that was stopped and "!" for one that failed.
 */
#include "inference/GPUGate.h"

#include "support/Await.h"

#include <gtest/gtest.h>

using namespace orvane;

namespace {

struct Line {
    GPUGate gate;
    QString log;
    std::map<char, Completion<>> work;

    Task<> workOf(char name) {
        log += name;
        // The map makes the completion on first use; the work then rests here until the test
        // finishes or fails it.
        co_await work[name];
        log += QChar(name).toUpper();
    }
    Task<> come(char name, std::stop_token stop = {}) {
        auto task = [this, name] { return workOf(name); };
        try {
            co_await gate.locked(stop, task);
        } catch (const Cancelled&) {
            log += '-';
        } catch (const Error&) {
            log += '!';
        }
    }
};

} // namespace

TEST(GPUGate, servesOneAtATimeInOrder) {
    Line line;
    std::stop_source stop;
    spawn(line.come('a'), "a");
    spawn(line.come('b', stop.get_token()), "b");
    spawn(line.come('c'), "c");
    spawn(line.come('d'), "d");
    settle();
    EXPECT_EQ(line.log, "a");
    EXPECT_TRUE(GPUGate::isAnyBusy());

    // Who is stopped leaves the line and never works; who fails still hands on.
    stop.request_stop();
    settle();
    EXPECT_EQ(line.log, "a-");
    line.work['a'].fail(std::make_exception_ptr(Error("broken")));
    settle();
    EXPECT_EQ(line.log, "a-!c");

    // Asked for while c works and d still waits, yet it must not be ready before both are done.
    auto idle = line.gate.idle({});
    line.work['c'].finish();
    settle();
    EXPECT_EQ(line.log, "a-!cCd");
    // Between c and d the gate passes straight on.
    EXPECT_TRUE(line.gate.isBusy());
    line.work['d'].finish();
    await(std::move(idle));
    EXPECT_EQ(line.log, "a-!cCdD");
    EXPECT_FALSE(line.gate.isBusy());
    EXPECT_FALSE(GPUGate::isAnyBusy());

    // A stop before the beginning changes nothing.
    spawn(line.come('e', stop.get_token()), "e");
    EXPECT_FALSE(line.gate.isBusy());
}

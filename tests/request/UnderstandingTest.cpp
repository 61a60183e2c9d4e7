/*
 * Checks that onlyAsks holds for tasks that want nothing but an answer and fails once something is
 * to be done as well, in English or Vietnamese.
 */
#include "request/Understanding.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(UnderstandingTest, AQuestionWithAnOrderBehindItAsksForMore) {
    auto onlyAsks = [](const char* task) { return Understanding{.task = task, .wasRead = true}.onlyAsks(); };
    for (auto task : {"What is the total?", "Is it open? How long?", "Tell the person the time",
                      "Mấy giờ rồi?", "What does Eve write, and is it urgent?"})
        EXPECT_TRUE(onlyAsks(task)) << task;
    // The form does not settle it: "Could you mute it?" is a question by its grammar and still an
    // order.
    for (auto task : {"What is the total? Put it in too.", "Is it there? If not, write it down",
                      "Could you mute it?", "Tell what is open and close it", "Hết bao nhiêu? Ghi vào luôn"})
        EXPECT_FALSE(onlyAsks(task)) << task;
}

} // namespace orvane

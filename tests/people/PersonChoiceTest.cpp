/*
 * Checks how a question about which person is meant ends: with a pick, a refusal, a cancellation
 * or no way to ask. The fixture plays the screen: present adds each question to a list and dismiss
 * takes it out by its id, so an empty list shows that the question was also cleared away. Answers
 * are given from the callback passed to await, while ask is still pending.
 */
#include "people/PersonChoice.h"

#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

struct PersonChoiceTest : testing::Test {
    PersonChoiceTest() {
        choice.present = [this](const auto& question) { shown.push_back(question); };
        choice.dismiss = [this](const QUuid& id) {
            std::erase_if(shown, [&](const auto& question) { return question.id == id; });
        };
    }
    Task<PersonChoice::Answer> ask() {
        return choice.ask("Lan", "Messages", PersonChoice::candidates("Lan", {"Lan", "Minh", "Lan"}), scope);
    }

    ManualClock clock;
    PersonChoice choice{clock};
    std::vector<PersonChoice::Question> shown;
    std::stop_source stop;
    RequestScope scope = RequestScope::background(clock, stop.get_token());
};

TEST_F(PersonChoiceTest, givesWhatThePersonPicked) {
    auto answer = await(ask(), [&] {
        ASSERT_EQ(shown.size(), 1u);
        EXPECT_TRUE(scope->waits.paused()) << "the person takes the time that they need";
        // The id joins name, flag and index, so the second of two people called Lan ends in 1.
        EXPECT_EQ(shown[0].candidates[3].id(), "Lan|false|1");
        choice.choose(shown[0].id, shown[0].candidates[3]);
    });
    EXPECT_EQ(answer.chosen, (PersonCandidate{"Lan", false, 1}));
    EXPECT_TRUE(shown.empty());
    EXPECT_FALSE(scope->waits.paused());
}

TEST_F(PersonChoiceTest, endsAsDeclinedInEveryOtherCase) {
    auto other = [&] { choice.choose(shown[0].id, {"Somebody else"}); };
    auto late = [&] { clock.advance(120s); };
    auto stopped = [&] { choice.declineAll(); };
    for (std::function<void()> end :
         {std::function<void()>(other), std::function<void()>(late), std::function<void()>(stopped)}) {
        EXPECT_EQ(await(ask(), end), PersonChoice::Answer());
        EXPECT_TRUE(shown.empty());
    }
    // Comes last, because a stop source stays stopped and so does the scope made from it.
    EXPECT_THROW(await(ask(), [&] { stop.request_stop(); }), Cancelled);
    EXPECT_TRUE(shown.empty());
}

TEST_F(PersonChoiceTest, saysWhenNobodyCanBeAsked) {
    choice.present = nullptr;
    EXPECT_TRUE(await(ask()).unavailable);
}

} // namespace orvane

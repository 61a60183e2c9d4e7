#include "ui/alarm/AlarmModel.h"
#include "ui/choosers/PersonChooserModel.h"

#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(PersonChooserModel, showsTheQuestionAndHandsOnTheAnswer) {
    ManualClock clock;
    PersonChoice choice(clock);
    PersonChooserModel chooser(clock);
    choice.present = [&](const auto& question) { chooser.show(question, AppLanguage::vi); };
    choice.dismiss = [&](const QUuid& id) {
        if (chooser.question() == id) chooser.close();
    };
    chooser.onChoose = [&](const QUuid& id, const PersonCandidate& candidate) {
        choice.choose(id, candidate);
    };
    chooser.onCancel = [&](const QUuid& id) { choice.decline(id); };
    auto ask = [&] {
        return choice.ask("Lan", "Messages", PersonChoice::candidates("Lan", {"Lan Anh", "Lan"}),
                          RequestScope::background(clock));
    };

    auto answer = await(ask(), [&] {
        EXPECT_EQ(chooser.summary(), "3 người khớp với “Lan” trong Messages");
        chooser.pick();
        ASSERT_TRUE(chooser.isOpen()) << "nothing was selected";
        clock.advance(119'800ms);
        EXPECT_EQ(chooser.secondsLeft(), 1);
        EXPECT_NEAR(chooser.fractionLeft(), 0, 0.01);
        chooser.select(2);
        chooser.pick();
    });
    EXPECT_EQ(answer.chosen, (PersonCandidate{"Lan"}));
    EXPECT_FALSE(chooser.isOpen());
    EXPECT_FALSE(await(ask(), [&] { chooser.cancel(); }).chosen);
    EXPECT_FALSE(clock.nextTimer()) << "it rests while it is closed";
}

TEST(AlarmModel, showsTheTimeOnThePersonsClock) {
    ManualClock clock(QDateTime(QDate(2026, 3, 2), QTime(0, 5), Qt::UTC), QTimeZone("Asia/Ho_Chi_Minh"));
    AlarmModel model(clock);
    model.show({.at = clock.now()}, AppLanguage::vi);
    EXPECT_EQ(model.time(), "07:05");
    EXPECT_EQ(model.label(), "Báo thức");
    model.show({.at = clock.now(), .label = "gym"}, AppLanguage::en);
    EXPECT_EQ(model.label(), "gym");
    EXPECT_EQ(model.announcement(), "Alarm: gym");
    model.close();
    EXPECT_FALSE(model.isOpen());
}

} // namespace orvane

/*
 * Checks the models behind two alerts, the question of which person is meant and the ringing
 * alarm. In the first test PersonChoice puts its question to the chooser through callbacks, and
 * the answer goes back under the question's id, which closes the chooser. The second drives the
 * chooser alone with several questions open. Time comes from a ManualClock, so it moves only when
 * a test moves it.
 */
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
    choice.dismiss = [&](const QUuid& id) { chooser.close(id); };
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
        // Picking with nothing selected must leave the question open.
        chooser.pick();
        ASSERT_TRUE(chooser.isOpen()) << "nothing was selected";
        // With the time almost gone the countdown still reads 1, not 0, while the share left is
        // already close to nothing.
        clock.advance(119'800ms);
        EXPECT_EQ(chooser.secondsLeft(), 1);
        EXPECT_NEAR(chooser.fractionLeft(), 0, 0.01);
        chooser.select(2);
        chooser.pick();
    });
    EXPECT_EQ(answer.chosen, (PersonCandidate{"Lan"}));
    EXPECT_FALSE(chooser.isOpen());
    // Cancelling ends the wait as well, with an answer that has no one chosen.
    EXPECT_FALSE(await(ask(), [&] { chooser.cancel(); }).chosen);
    EXPECT_FALSE(clock.nextTimer()) << "it rests while it is closed";
}

TEST(PersonChooserModel, aSecondQuestionCoversTheFirstUntilItIsAnswered) {
    ManualClock clock;
    PersonChooserModel chooser(clock);
    std::vector<QString> answers;
    chooser.onChoose = [&](const QUuid& id, const PersonCandidate& candidate) {
        answers.push_back(candidate.name);
        chooser.close(id);
    };
    auto ask = [&](const QString& asked) {
        PersonChoice::Question question{.id = QUuid::createUuid(),
                                        .asked = asked,
                                        .candidates = {{asked + " A"}, {asked + " B"}},
                                        .expiresAt = clock.now().addSecs(120)};
        chooser.show(question, AppLanguage::en);
        return question.id;
    };
    auto lan = ask("Lan");
    // This selection belongs to Lan's question. It must not carry over to Minh's, where -1 means
    // nothing is selected.
    chooser.select(1);
    auto minh = ask("Minh");
    EXPECT_EQ(chooser.question(), minh);
    EXPECT_EQ(chooser.selected(), -1);
    auto hanh = ask("Hạnh");
    // Minh's question is covered by Hạnh's at this point. Closing it leaves the one in front
    // alone, and once Hạnh's is answered Lan's comes back, not Minh's.
    chooser.close(minh);
    EXPECT_EQ(chooser.question(), hanh);
    chooser.pick(0);
    EXPECT_EQ(chooser.question(), lan);
    chooser.pick(1);
    EXPECT_FALSE(chooser.isOpen());
    EXPECT_EQ(answers, (std::vector<QString>{"Hạnh A", "Lan B"}));
}

TEST(AlarmModel, showsTheTimeOnThePersonsClock) {
    // 00:05 UTC is 07:05 in a zone seven hours ahead. The alarm without a label shows a default
    // one in the person's language.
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

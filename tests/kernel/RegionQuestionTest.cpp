// A question about a region of the screen that the person framed with the hand.
#include "kernel/KernelHouse.h"

#include <QDir>

namespace orvane {

struct RegionQuestionTest : testing::Test, KernelHouse {
    // Dragged from the lower right to the upper left: x runs from 310.4 to 10.4 and y from 60.6 to
    // 20.6. The rectangle is 300 by 40 points all the same.
    PhantomSelection region{.originScreen = {310.4, 60.6},
                            .currentScreen = {10.4, 20.6},
                            .displayID = "built-in",
                            .displayBounds = {0, 0, 1440, 900}};
    std::vector<TaskOrigin> origins;
    Subscription listening = kernel->events.connect(
        [this](const AgentEvent::Event&, const TaskOrigin& origin) { origins.push_back(origin); });

    // Tied to the instruction for describing a picture, so this reply goes to that request and not
    // to the one that answers the question.
    void sees(ScriptedProvider::Reply reply) {
        reply.when = "Transcribe and describe everything visible";
        model.add(std::move(reply));
    }
    // The second question is put while the first is still running and must be refused, without
    // disturbing the first.
    std::vector<QString> askAbout(const PhantomSelection& about) {
        events.clear();
        EXPECT_TRUE(kernel->ask("what does it cost?", about));
        EXPECT_FALSE(kernel->ask("and this?", about)) << "one at a time";
        EXPECT_TRUE(runUntil([&] { return !kernel->isBusy(); }));
        return events;
    }
    QStringList picturesLeft() { return QDir(paths.dataRoot + "/phantom_captures").entryList(QDir::Files); }
    // Other subjects in the ledger are left out, so an empty list means only that nothing was
    // noted about the region.
    std::vector<QString> ledgerActions() {
        std::vector<QString> actions;
        for (const auto& entry : await(kernel->ledger()->entries())) {
            if (entry.subject == "phantom") actions.push_back(entry.action);
        }
        return actions;
    }
};

TEST_F(RegionQuestionTest, isAnsweredFromThePictureAndNotInTheChat) {
    sees({.text = "A ticket. Total: 42 EUR."});
    says(answerOf("It costs 42 euros."));
    auto told = askAbout(region);
    EXPECT_EQ(told.back(), "answers: It costs 42 euros.");
    for (const auto& origin : origins) EXPECT_EQ(origin, TaskOrigin(region));

    // The model was given these pixels, and what stood in them.
    ASSERT_EQ(desktop.screenPictures.asked.size(), 1u);
    EXPECT_EQ(desktop.screenPictures.asked[0].part, region.rect());
    // 300 by 40 points at two pixels per point.
    EXPECT_EQ(desktop.screenPictures.asked[0].pixels, QSize(600, 80));
    auto goal = model.requests().back().messages.back().content;
    EXPECT_TRUE(
        goal.contains("The user marked out part of their screen and asked: what does it cost?\n\nThis "
                      "is what that part of the screen contains:\nA ticket. Total: 42 EUR."))
        << goal.toStdString();

    EXPECT_EQ(ledgerActions(), std::vector<QString>{"screen_capture"});
    // The picture is needed only until it was described; after the answer no file may be left.
    EXPECT_EQ(picturesLeft(), QStringList());
    EXPECT_TRUE(kernel->conversations().activeThread().get().isEmpty()) << "it belongs to no conversation";
}

TEST_F(RegionQuestionTest, readsTheTextWhereTheModelSeesNothing) {
    sees({.failure = "no eyes"});
    // The model's failure to see is followed by text recognition, and its lines reach the
    // answering model under their own heading.
    desktop.textRecognition.lines = {{"Total 42", {0.1, 0.1, 0.5, 0.1}}};
    says(answerOf("42."));
    EXPECT_EQ(askAbout(region).back(), "answers: 42.");
    EXPECT_TRUE(model.requests().back().messages.back().content.contains(
        "Text in the region (read by on-device OCR):\nTotal 42"));
}

TEST_F(RegionQuestionTest, saysWhyThereIsNoAnswer) {
    auto small = region;
    // The frame is 23 points wide and 200 high. Its height does not make up for the width, so no
    // picture is taken.
    small.currentScreen = region.originScreen + QPointF(23, 200);
    EXPECT_EQ(askAbout(small).back(), "gives up: Could not capture that part of the screen.");
    auto elsewhere = region;
    elsewhere.displayID = "gone";
    EXPECT_EQ(askAbout(elsewhere).back(), "gives up: Could not capture that part of the screen.");
    // Neither attempt got as far as a picture, so the ledger has nothing to tell.
    EXPECT_TRUE(ledgerActions().empty());

    sees({.failure = "no eyes"});
    EXPECT_EQ(askAbout(region).back(), "gives up: Could not read that part of the screen: no eyes");
    // Here the picture was taken, but neither the model nor text recognition got anything from it.
    // Both steps are noted, and the picture is removed on this path as well.
    EXPECT_EQ(ledgerActions(), (std::vector<QString>{"screen_capture", "screen_read"}));
    EXPECT_EQ(picturesLeft(), QStringList());

    kernel->languageMode().set(AppLanguage::vi);
    EXPECT_EQ(askAbout(small).back(), "gives up: Không chụp được phần màn hình đó.");
}

} // namespace orvane

#include "ui/choosers/FileChooserModel.h"

#include <gmock/gmock.h>

namespace orvane {

TEST(FileChooserModelTest, ShowsOneQuestionAfterTheOther) {
    ManualClock clock;
    FileChooserModel chooser(clock, "/home/an");
    std::vector<QString> answers;
    chooser.onChoose = [&](const QUuid& id, const FileFinder::Candidate& file) {
        answers.push_back(file.name());
        chooser.close(id);
    };
    chooser.onCancel = [&](const QUuid& id) {
        answers.push_back("none");
        chooser.close(id);
    };
    auto ask = [&](const QString& asked, std::vector<FileFinder::Candidate> files) {
        FileChoice::Question question{.id = QUuid::createUuid(),
                                      .asked = asked,
                                      .candidates = std::move(files),
                                      .expiresAt = clock.now().addMSecs(119'800)};
        chooser.show(question, AppLanguage::en);
        return question.id;
    };
    const QDateTime noon(QDate(2026, 3, 2), QTime(12, 0));
    ask("plan", {{"/home/an/Documents/Plan A.pdf", 2048, noon}, {"/home/an/Plan B.pdf", 10, noon}});
    auto second = ask("budget", {{"/home/an/Budget.xlsx", 10, noon}, {"/home/an/Budget.pdf", 10, noon}});

    EXPECT_EQ(chooser.summary(), "2 files match “plan”");
    EXPECT_EQ(chooser.secondsLeft(), 120);
    auto row = chooser.candidates().at(0).toMap();
    EXPECT_EQ(row["start"], "Plan ");
    EXPECT_EQ(row["rest"], "A.pdf");
    EXPECT_TRUE(row["detail"].toString().startsWith("~/Documents · 2"))
        << qPrintable(row["detail"].toString());
    chooser.pick();
    EXPECT_TRUE(answers.empty()) << "nothing is selected";
    clock.advance(60s);
    EXPECT_EQ(chooser.secondsLeft(), 60);
    chooser.select(1);
    chooser.pick();
    EXPECT_EQ(chooser.summary(), "2 files match “budget”");
    EXPECT_EQ(chooser.selected(), -1);
    chooser.close(second);
    EXPECT_FALSE(chooser.isOpen());
    chooser.cancel();
    EXPECT_THAT(answers, testing::ElementsAre("Plan B.pdf"));
    EXPECT_FALSE(clock.nextTimer()) << "it rests while nothing is asked";
}

TEST(FileChooserModelTest, FindsWhereNamesBeginToDiffer) {
    const std::pair<std::vector<QString>, const char*> cases[] = {
        {{"Report 2024 final.pdf", "Report 2024 notes.docx"}, "Report 2024 "},
        {{"Invoice_0012.pdf", "Invoice_0013.pdf"}, "Invoice_"},
        {{"Budget.xlsx", "Budget.pdf"}, "Budget"},
        {{"Plan.pdf", "Plan final.pdf"}, ""},
        {{"report.pdf", "Report.pdf"}, ""},
        {{"Plan.pdf"}, ""},
    };
    for (const auto& [names, start] : cases)
        EXPECT_EQ(FileChooserModel::sharedStart(names), start) << qPrintable(names.front());
}

} // namespace orvane

/*
 * Checks how the file chooser presents files that match a request: the name split where it begins
 * to differ, the folder and date beside it, and a picture asked for by path. A choice goes out
 * through onChoose, which closes the question again.
 */
#include "ui/choosers/FileChooserModel.h"

#include <gmock/gmock.h>

namespace orvane {

TEST(FileChooserModelTest, ShowsFilesByWhatTellsThemApart) {
    ManualClock clock;
    // The second argument is the home folder, which is shortened to "~" in the details.
    FileChooserModel chooser(clock, "/home/an");
    std::vector<QString> chosen, wanted;
    chooser.onChoose = [&](const QUuid& id, const FileFinder::Candidate& file) {
        chosen.push_back(file.name());
        chooser.close(id);
    };
    chooser.onNeedsPicture = [&](const QString& path) { wanted.push_back(path); };
    const QDateTime noon(QDate(2026, 3, 2), QTime(12, 0));
    chooser.show(
        {.id = QUuid::createUuid(),
         .asked = "plan",
         .candidates = {{"/home/an/Documents/Plan A.pdf", 2048, noon}, {"/home/an/Plan B.pdf", 10, noon}},
         .expiresAt = clock.now().addMSecs(119'800)},
        AppLanguage::en);

    EXPECT_EQ(chooser.summary(), "2 files match “plan”");
    // 119.8 s are left, and the countdown rounds up to 120.
    EXPECT_EQ(chooser.secondsLeft(), 120);
    // Both names share "Plan ", so that part is set apart and the row's own part is "A.pdf".
    auto row = chooser.candidates().at(0).toMap();
    EXPECT_EQ(row["start"], "Plan ");
    EXPECT_EQ(row["rest"], "A.pdf");
    EXPECT_TRUE(row["detail"].toString().startsWith("~/Documents · 2"))
        << qPrintable(row["detail"].toString());
    EXPECT_TRUE(row["detail"].toString().endsWith("Mar 2, 2026")) << qPrintable(row["detail"].toString());
    EXPECT_THAT(wanted, testing::ElementsAre("/home/an/Documents/Plan A.pdf", "/home/an/Plan B.pdf"));
    chooser.pick();
    EXPECT_TRUE(chosen.empty()) << "nothing is selected";
    chooser.select(1);
    chooser.pick();
    EXPECT_THAT(chosen, testing::ElementsAre("Plan B.pdf"));
    EXPECT_FALSE(clock.nextTimer()) << "it rests while nothing is asked";
}

TEST(FileChooserModelTest, FindsWhereNamesBeginToDiffer) {
    // The shared start ends at a word boundary: the invoices agree up to "Invoice_001", but are
    // cut back to "Invoice_" so the number stays whole. Case counts, and a single name has nothing
    // to share.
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

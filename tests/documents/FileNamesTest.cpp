/*
 * Shows how a file's name and what a person says about it are brought together. Names are cut into
 * small-letter words without accents. A request becomes a query, where hints at a kind of file, an
 * ending or a CV are set apart from words the name must have, and that query is scored against a
 * file. Whether someone's words name a file at all is asked separately, with a yes or no.
 */
#include "documents/FileNames.h"

#include <gmock/gmock.h>

namespace orvane {

using testing::ElementsAre;

TEST(FileNamesTest, SplitsNamesWhereAWordBegins) {
    EXPECT_THAT(FileNames::words("Report_2024-Final.PDF"), ElementsAre("report", "2024", "final", "pdf"));
    // A switch between letters and digits cuts, and so does a capital after a small letter, but
    // nothing cuts within a run of capitals: MyCVFinal gives my and cvfinal.
    EXPECT_THAT(FileNames::words("Q3report budgetMarch MyCVFinal"),
                ElementsAre("q", "3", "report", "budget", "march", "my", "cvfinal"));
    // As a Mac writes accents.
    EXPECT_THAT(FileNames::words(QString("Đơn xin việc").normalized(QString::NormalizationForm_D)),
                ElementsAre("don", "xin", "viec"));
    EXPECT_THAT(FileNames::words("---"), ElementsAre());
}

TEST(FileNamesTest, KnowsWhatANameAsksFor) {
    using Query = FileNames::Query;
    const std::set<QString> pictures{"png", "jpg", "jpeg", "heic"};
    const std::pair<const char*, Query> cases[] = {
        {"the budget.xlsx", {.words = {"budget"}, .ending = "xlsx"}},
        {"Word file báo cáo", {.words = {"bao", "cao"}, .kinds = {"docx", "doc"}}},
        {"my doc", {.ending = "doc"}},
        {"sơ yếu lý lịch của tôi", {.wantsCV = true}},
        {"hình ảnh", {.kinds = pictures}},
        {"CV 2024 2024", {.words = {"2024"}, .wantsCV = true}},
    };
    for (const auto& [name, query] : cases) EXPECT_EQ(FileNames::query(name), query) << name;
}

TEST(FileNamesTest, ScoresHowWellAFileFits) {
    struct Case {
        const char* name;
        const char* file;
        // Nothing means that the file does not fit, while 0 is still a fit. The word quarterly
        // gives 1 where it stands alone and 0 inside quarterlyreport.
        std::optional<int> score;
    };
    const Case cases[] = {
        {"quarterly", "/home/an/Quarterly Report.pdf", 1},
        {"quarterly", "Q2quarterlyreport.docx", 0},
        {"tax 2024", "taxes 2024.pdf", {}},
        {"tax", "taxes.txt", 0},
        {"báo cáo", "baocao2024.docx", 0},
        {"plan.docx", "Plan.doc", {}},
        {"plan.doc", "Plan.docx", 2},
        {"budget spreadsheet", "Budget.xlsx", 3},
        {"cv", "2024 - CV.pdf", 11},
        {"cv", "Cover letter.pdf", {}},
        {"resume 2024", "Budget 2024.xlsx", 0},
        {"my doc", "anything.doc", {}},
    };
    for (const auto& [name, file, score] : cases)
        EXPECT_EQ(FileNames::score(file, FileNames::query(name)), score) << name << " / " << file;
}

TEST(FileNamesTest, OnlyThePersonsWordsNameAFile) {
    const std::pair<const char*, const char*> named[] = {
        {"find my budget 2024 sheet", "Budget 2024.xlsx"},
        {"gửi báo cáo quý 3", "baocaoquy3"},
        {"gửi sơ yếu lý lịch của em", "CV"},
        {"send the Q3 report to Lan", "Q3_Report.pdf"},
        {"gửi báo cáo cho sếp", "baocao.docx"},
        {"attach my cv", "CV.pdf"},
        {"the invoices from May", "invoice-may.xlsx"},
        {"mở baocao quý 3", "báo cáo quý 3.pdf"},
    };
    for (const auto& [said, file] : named) EXPECT_TRUE(FileNames::namedByPerson(file, {said})) << said;
    // With the spaces gone, doc van holds cv and fan vault holds nv, so joined words may match
    // only from where a word begins, as bao cao quy 3 does with baocaoquy3.
    const std::pair<const char*, const char*> others[] = {
        {"đọc văn bản này", "cv"},      {"đọc văn bản này", "CV.pdf"}, {"open the report", "report 2025.pdf"},
        {"what is a fan vault?", "nv"}, {"send it", "passwords"},      {"the file", "the file"},
    };
    for (const auto& [said, file] : others) EXPECT_FALSE(FileNames::namedByPerson(file, {said})) << said;
}

} // namespace orvane

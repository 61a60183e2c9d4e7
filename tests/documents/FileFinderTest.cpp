/*
 * Checks how a loosely worded name leads to a file in a temporary home. The tests lay down files
 * with chosen ages, ask FileFinder for candidates, and compare paths and their order. PersonFiles
 * builds on the finder: it takes a single fit, lets FileChoice ask the person when there are
 * several, and can look through what a request has already read. Programs such as the desktop's
 * index are simulated, so their answers are set by each test.
 */
#include "documents/PersonFiles.h"

#include "base/Files.h"
#include "desktop/SimulatedDesktop.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QFile>
#include <QUrl>

#include <gmock/gmock.h>

namespace orvane {

using testing::ElementsAre;
using Match = FileFinder::Match;

class FileFinderTest : public testing::Test {
protected:
    void SetUp() override {
        for (const auto& folder : {folders.desktop, folders.documents, folders.downloads})
            Files::makeFolder(folder);
    }
    // `age` in days.
    void add(const QString& path, int age = 0) {
        // One byte, which is the size checked in FindsWhatAPersonMeans.
        Files::write(home.path(path), "x");
        QFile file(home.path(path));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // Ages count back from a fixed noon, so an age of 2 is always 29 January and the order by
        // date does not hang on how fast the test writes.
        file.setFileTime(QDateTime(QDate(2026, 1, 31), QTime(12, 0)).addDays(-age),
                         QFile::FileModificationTime);
    }
    // Cuts off the home folder and the slash after it, hence the + 1.
    std::vector<QString> names(const std::vector<FileFinder::Candidate>& files) {
        std::vector<QString> names;
        for (const auto& file : files) names.push_back(file.path.sliced(home.path().size() + 1));
        return names;
    }
    std::vector<QString> find(const QString& name, Match match = Match::exact) {
        return names(await(finder.find(name, match, {})));
    }
    std::vector<QString> mentioned(const QString& request) {
        return names(await(finder.findMentioned({request}, {})));
    }

    TemporaryFolder home;
    SimulatedDesktop desktop;
    PersonFolders folders = PersonFolders::below(home.path());
    // The whole home may be read, so files in Music are left out because the finder does not look
    // there, not because of the policy. Only Documents/private tests the policy.
    PathPolicy paths{{.readable = {home.path()}, .blocked = {home.path("Documents/private")}}, home.path()};
    FileFinder finder{paths, folders, desktop.processes};
    FileChoice choice{desktop.clock};
    PersonFiles files{finder, choice};
    RequestScope scope = RequestScope::background(desktop.clock);
};

TEST_F(FileFinderTest, FindsWhatAPersonMeans) {
    add("Documents/Budget 2024.xlsx", 2);
    add("Downloads/budget.pdf", 1);
    // Three folders below Desktop is still found; the next file, four below, is not.
    add("Desktop/a/b/c/budget notes.txt");
    add("Desktop/a/b/c/d/budget too deep.txt");
    for (auto foreign : {"Documents/.old/budget.txt", "Documents/node_modules/budget.md",
                         "Documents/Tool.app/budget.md", "Documents/private/budget.txt", "Music/budget.txt"})
        add(foreign);
    QFile::link(home.path("Documents/Budget 2024.xlsx"), home.path("Desktop/budget link.xlsx"));

    // The name that fits entirely comes first, although the notes are a day newer. Among the other
    // two the newer leads. The link on the desktop adds no second entry for the same workbook.
    EXPECT_THAT(find("the budget"), ElementsAre("Downloads/budget.pdf", "Desktop/a/b/c/budget notes.txt",
                                                "Documents/Budget 2024.xlsx"));
    // The word for a kind of file moves the workbook to the front, though it is the oldest of the
    // three.
    EXPECT_THAT(find("budget spreadsheet").front(), "Documents/Budget 2024.xlsx");
    EXPECT_THAT(find("Budget 2024.docx"), ElementsAre("Documents/Budget 2024.xlsx")) << "of another kind";
    EXPECT_THAT(find("Budget 2024.backup"), ElementsAre());
    // These words name nothing in particular, and must not bring up every file.
    EXPECT_THAT(find("my file"), ElementsAre());
    // Half of the words are enough for a file that is only read.
    EXPECT_THAT(find("2024 household budget plan"), ElementsAre());
    // Two of the four words, "2024" and "budget", are in the name. That is half, enough for a
    // similar match but not for an exact one.
    EXPECT_THAT(find("2024 household budget plan", Match::similar),
                ElementsAre("Documents/Budget 2024.xlsx"));

    auto file = await(finder.find("Budget 2024", Match::exact, {})).at(0);
    EXPECT_EQ(file.folder(home.path()), "~/Documents");
    EXPECT_EQ(file.size, 1);
}

// A PDF of the same name is another file.
TEST_F(FileFinderTest, TakesTheFileWithTheEndingThatWasGiven) {
    for (auto ending : {"pdf", "odt", "ott", "fb2", "mp4", "org"}) add("Documents/plan." + QString(ending));
    for (auto name : {"plan.odt", "plan.ott", "plan.fb2", "plan.mp4", "plan.org"})
        EXPECT_THAT(find(name), ElementsAre("Documents/" + QString(name)));
    // The ending also counts when it is said as a word, without its dot.
    EXPECT_THAT(find("the plan odt"), ElementsAre("Documents/plan.odt"));
    add("Documents/trip.ods");
    add("Documents/trip.pdf");
    EXPECT_THAT(find("trip spreadsheet").front(), "Documents/trip.ods");
}

TEST_F(FileFinderTest, AShortWordIsPartOfALongerOneOnlyIfNoFileHasIt) {
    add("Documents/Phone list.csv");
    // Without its accents "phở" reads "pho", the beginning of "Phone". Once a file has the word
    // itself, it stands alone in the answer, even though it is 30 days older.
    EXPECT_THAT(find("phở"), ElementsAre("Documents/Phone list.csv"));
    add("Documents/Phở bò của mẹ.txt", 30);
    EXPECT_THAT(find("phở"), ElementsAre("Documents/Phở bò của mẹ.txt"));
}

// "Numbers", "key" and "pages" are endings too.
TEST_F(FileFinderTest, AWordOfTheNameIsNoEnding) {
    for (auto name : {"phone numbers.txt", "phone.numbers", "answer key.pdf", "landing pages.md"})
        add("Documents/" + QString(name));
    // Taking "numbers" for an ending here would lead to phone.numbers. Only the dot, as in the
    // last search, makes it one.
    EXPECT_THAT(find("my phone numbers"), ElementsAre("Documents/phone numbers.txt"));
    EXPECT_THAT(find("answer key"), ElementsAre("Documents/answer key.pdf"));
    EXPECT_THAT(find("landing pages"), ElementsAre("Documents/landing pages.md"));
    EXPECT_THAT(find("phone.numbers"), ElementsAre("Documents/phone.numbers"));
}

TEST_F(FileFinderTest, AsksTheDesktopsIndexForWhatLiesDeep) {
    // Five folders down, too deep for the finder's own walk, so only the index can bring it up.
    add("Documents/1/2/3/4/5/Ngân sách.txt");
    add("Documents/Ngân sách.txt", 1);
    add("Music/Ngân sách.txt");
    auto url = [&](const char* path) { return QUrl::fromLocalFile(home.path(path)).toEncoded(); };
    // The index names three files. The one in Music is dropped, and the one the walk also finds is
    // listed once. The addresses are percent-encoded and must be decoded before they are compared.
    desktop.processes.scripts = {
        {.program = "tracker3",
         .ended = {.status = 0,
                   .output = "Results:\n  " + url("Documents/1/2/3/4/5/Ngân sách.txt") + "\n  "
                             + url("Documents/Ngân sách.txt") + "\n  " + url("Music/Ngân sách.txt") + "\n"}}};
    EXPECT_THAT(find("ngân sách"),
                ElementsAre("Documents/1/2/3/4/5/Ngân sách.txt", "Documents/Ngân sách.txt"));
    // This program prints plain paths and a closing line that is no path. The two files are the
    // deep one from the index and the other from the walk.
    desktop.processes.scripts = {
        {.program = "baloosearch",
         .ended = {.status = 0,
                   .output = home.path("Documents/1/2/3/4/5/Ngân sách.txt").toUtf8() + "\nElapsed: 1 ms"}}};
    EXPECT_EQ(find("ngân sách").size(), 2u);
}

TEST_F(FileFinderTest, ACVIsNoBudgetOfTheSameYear) {
    add("Documents/Budget 2024.xlsx");
    // With no résumé there, the year alone is enough. As soon as one exists it is the only answer,
    // despite being 30 days older.
    EXPECT_THAT(find("resume 2024"), ElementsAre("Documents/Budget 2024.xlsx"));
    add("Documents/An Nguyen Resume 2024.pdf", 30);
    EXPECT_THAT(find("resume 2024"), ElementsAre("Documents/An Nguyen Resume 2024.pdf"));
}

TEST_F(FileFinderTest, FindsFilesThatAreNamedInFull) {
    add("Documents/Annual Sales Plan.docx");
    add("Documents/Annual Sales Plan.zip");
    add("Documents/Sales.docx");
    // The zip is not a document, and Sales.docx is left out although its one word is in the
    // request. Three words in a row from a file's name are a much clearer sign.
    EXPECT_THAT(mentioned("send the annual sales plan report to my boss"),
                ElementsAre("Documents/Annual Sales Plan.docx"));
    EXPECT_THAT(mentioned("please send Annual Sales Plan to my boss"), ElementsAre())
        << "speaks of no document";
    EXPECT_THAT(mentioned("send the sales report"), ElementsAre());
}

// A drive on the network may be asleep, or gone.
TEST_F(FileFinderTest, DoesNotWaitForAFolderThatDoesNotAnswer) {
    add("Desktop/plan.txt");
    add("Documents/plan.txt");
    // Shared with the check below, which may still be running on another thread when this function
    // is left.
    auto awake = std::make_shared<std::atomic<bool>>(false);
    // Stands for a drive that hangs: the check for Documents does not return until the flag is
    // set.
    FileFinder slow(paths, folders, desktop.processes, [awake](const QString& folder) {
        while (folder.endsWith("Documents") && !*awake) QThread::msleep(2);
        return true;
    });
    EXPECT_THAT(names(await(slow.find("plan", Match::exact, {}))), ElementsAre("Desktop/plan.txt"));
    // The folder stays listed until its check returns, and is then searched again.
    EXPECT_THAT(slow.waitingFolders(), ElementsAre("Documents"));
    *awake = true;
    ASSERT_TRUE(runUntil([&] { return slow.waitingFolders().empty(); }));
    EXPECT_EQ(await(slow.find("plan", Match::exact, {})).size(), 2u);
}

TEST_F(FileFinderTest, AsksThePersonWhichOfSeveralFiles) {
    auto locate = [&] {
        auto located = await(files.locate("the plan", scope));
        return located.path.isEmpty() ? located.refusal : located.path;
    };
    EXPECT_EQ(locate(),
              "No file named like \"the plan\" in Desktop, Documents or Downloads. It may be called "
              "otherwise: list_files shows what a folder holds. Else ask the person where it is.");
    add("Documents/plan A.txt");
    EXPECT_EQ(locate(), home.path("Documents/plan A.txt"));
    add("Documents/plan B.txt", 3);
    // Nobody can be asked yet, as `present` is not set. The model gets the full paths instead, the
    // newest first.
    EXPECT_EQ(locate(), "Several files fit \"the plan\": " + home.path("Documents/plan A.txt") + "; "
                            + home.path("Documents/plan B.txt") + ". Read the one meant by its path.");

    // The answer comes while the question is still being presented, so it must be accepted before
    // `present` returns. Candidate 1 is plan B, the older one.
    choice.present = [&](const FileChoice::Question& question) {
        EXPECT_EQ(question.asked, "the plan");
        choice.choose(question.id, question.candidates.at(1));
    };
    EXPECT_EQ(locate(), home.path("Documents/plan B.txt"));
    choice.present = [&](const FileChoice::Question& question) { choice.decline(question.id); };
    EXPECT_EQ(locate(), "The person did not choose a file to read; nothing was read.");
}

TEST_F(FileFinderTest, RemembersWhatTheRequestHasRead) {
    scope->part<Understanding>().material = {
        {.name = "the text they pasted", .kind = "pasted text", .text = "a"},
        {.name = "Report Q3 final.pdf", .text = "b", .path = "/x/Report Q3 final.pdf"},
        {.name = "Budget.xlsx", .text = "c", .path = "/x/Budget.xlsx"}};
    // Looks only at the material in the scope, without searching the disk: the paths under /x need
    // not exist.
    auto text = [&](const QString& name) {
        auto material = PersonFiles::alreadyRead(name, scope);
        return material ? material->text : "";
    };
    EXPECT_EQ(text("budget"), "c");
    // "final" and "Q3" are in the name and "numbers" is not, so not every word has to fit.
    EXPECT_EQ(text("the final Q3 numbers"), "b");
    EXPECT_EQ(text("holiday pictures"), "");
}

} // namespace orvane

// Routines: kept under the name that the person gave, found again however they say it.
#include "memory/RoutineBook.h"

#include "base/Files.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <QFileInfo>

#include <gmock/gmock.h>

namespace orvane {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

// Members are built in the order in which they stand: file needs folder, and book needs file and
// clock, so a new member has to come after what it uses.
struct RoutineBookTest : testing::Test {
    TemporaryFolder folder;
    ManualClock clock;
    QString file = folder.path("data/routines.json");
    RoutineBook book{file, clock};
    std::vector<QString> lastPlan;
    // What the person reads before they approve.
    QString shown;

    std::vector<QString> names(const RoutineBook& book) {
        std::vector<QString> names;
        for (const auto& routine : book.routines().get()) names.push_back(routine.name);
        return names;
    }
    // Goes the way of a tool call: prepare, the person's approval, run. Run gets the arguments
    // that prepare gave back, not the ones passed in. The prefix of the answer tells where it
    // ended: "refused: " in prepare, "failed: " in run.
    QString call(JsonObject arguments, bool tainted = false) {
        auto scope = RequestScope::background(clock);
        if (tainted) scope->context.markTainted();
        auto tool = book.saveTool([this] { return lastPlan; });
        auto prepared = await(tool.prepare(arguments, scope));
        if (prepared.refusal) return "refused: " + *prepared.refusal;
        shown = prepared.arguments["summary"].stringValue().value_or("");
        // The plan may be another by the time of the person's yes.
        lastPlan = {"something else"};
        auto result = await(tool.run(prepared.arguments, scope));
        return (result.succeeded() ? "" : "failed: ") + result.output;
    }
};

// Names are compared without case, accents and outer spaces, so the third good save takes the
// place of the first and moves to the end of the list.
TEST_F(RoutineBookTest, aRoutineIsReplacedByOneWhoseNameReadsTheSame) {
    book.save("Báo cáo sáng", {"one"});
    book.save("other", {" check mail ", "", "reply to Lan"});
    // A name that is blank after trimming is turned down, and so is a list with nothing but blank
    // steps.
    EXPECT_FALSE(book.save(" ", {"step"}));
    EXPECT_FALSE(book.save("empty", {" "}));
    clock.advance(1h);
    book.save(" bao cao sang ", std::vector<QString>(20, "two"));
    // A second book on the same file shows what was really written, not what the first holds in
    // memory.
    RoutineBook again(file, clock);
    EXPECT_EQ(again.routines().get(), book.routines().get());
    EXPECT_THAT(names(again), ElementsAre("other", "bao cao sang"));
    EXPECT_THAT(again.routines().get()[0].steps, ElementsAre("check mail", "reply to Lan"));
    // Of the 20 steps given, 15 are kept.
    EXPECT_EQ(again.routines().get()[1].steps.size(), 15);
    book.remove("other");
    EXPECT_THAT(names(RoutineBook(file, clock)), ElementsAre("bao cao sang"));
}

TEST_F(RoutineBookTest, aRequestFindsItsRoutine) {
    for (auto* name : {"báo cáo sáng", "report", "morning report", "evening report", "e-mail check",
                       "dọn dẹp (tối)", "do my taxes", "…"})
        book.save(name, {"step"});
    // A name alone finds its routine; in a longer sentence something must also ask for it to be
    // run, so "bao cao sang nay" finds nothing. Questions and the request to delete find nothing
    // either, even with the name in them. A longer name wins over the "report" inside it, and of
    // two names the one that stands first in the request is expected.
    const std::pair<const char*, const char*> cases[] = {
        {"Báo cáo sáng!", "báo cáo sáng"},
        {"bao cao sang nay", ""},
        {"Chạy quy trình báo cáo sáng giúp anh", "báo cáo sáng"},
        {"please run morning report now", "morning report"},
        {"run evening report and morning report", "evening report"},
        {"can you start my morning report routine?", "morning report"},
        {"how is the report running?", ""},
        {"what does my routine morning report do?", ""},
        {"delete the routine morning report", ""},
        {"quy trình báo cáo sáng có những gì?", ""},
        {"quy trình báo cáo sáng đi", "báo cáo sáng"},
        {"please do my taxes", "do my taxes"},
        {"…", ""},
        {"run \"e-mail check\"", "e-mail check"},
        {"Dọn dẹp (tối)", "dọn dẹp (tối)"},
        {"chạy quy trình dọn dẹp tối nhé", "dọn dẹp (tối)"},
    };
    for (const auto& [request, name] : cases) {
        auto found = book.match(request);
        EXPECT_EQ(found ? found->name : "", name) << request;
    }
}

TEST_F(RoutineBookTest, theModelSavesGivenStepsOrTheLastPlan) {
    EXPECT_EQ(call({}), "refused: name is required.");
    EXPECT_THAT(call({{"name", "x"}, {"steps", "a"}}, true).toStdString(), StartsWith("refused: Blocked: "));
    EXPECT_THAT(call({{"name", "x"}}).toStdString(), StartsWith("refused: Nothing to save: "));
    lastPlan = {"open Mail", "read the newest"};
    // The steps are those from the time of prepare, although call() has put another plan in place
    // since. The %2 in the name must come through as it is: chained QString::arg calls could take
    // it for a placeholder.
    EXPECT_EQ(call({{"name", " %2 mail "}}),
              "SAVED routine \"%2 mail\" with 2 steps:\n1. open Mail\n2. read the newest\n"
              "The person runs it by saying “chạy quy trình %2 mail”.");
    EXPECT_EQ(shown, "%2 mail\n1. open Mail\n2. read the newest");
    EXPECT_THAT(call({{"name", "y"}, {"steps", "a\r\n\nb"}}).toStdString(),
                HasSubstr("with 2 steps:\n1. a\n2. b\n"));

    // Numbers and colons within a line do not split it: "1. tea 2. coffee" stays one step and is
    // listed as "1. 1. tea 2. coffee".
    for (std::string step : {"write: first wash, then dry", "turn it to 20. Play jazz", "1. tea 2. coffee"}) {
        EXPECT_THAT(call({{"name", "y"}, {"steps", step.c_str()}}).toStdString(),
                    HasSubstr("with 1 steps:\n1. " + step + "\n"));
    }

    // A folder in the file's place: nothing can be written there.
    QFile::remove(file);
    Files::makeFolder(file + "/in-the-way");
    // Prepare still succeeds; it is run that has to report the failed write.
    EXPECT_THAT(call({{"name", "z"}, {"steps", "a"}}).toStdString(), StartsWith("failed: Not saved: "));
}

TEST_F(RoutineBookTest, aDamagedFileIsSetAsideAndItsGoodEntriesAreKept) {
    Files::write(file, R"([{"name": "good", "created": "2026-03-02T09:00:00Z", "steps": ["a"]},
                           {"name": "bad", "created": "2026-03-02T09:00:00Z", "steps": [1]}])");
    // Opening is what mends: the entry whose step is a number is dropped, and the file as it was
    // is kept beside the new one.
    RoutineBook mended(file, clock);
    EXPECT_THAT(names(mended), ElementsAre("good"));
    EXPECT_TRUE(QFileInfo::exists(file + ".damaged"));
    EXPECT_THAT(names(RoutineBook(file, clock)), ElementsAre("good"));
}

} // namespace orvane

/*
 * Follows requests from begin() to finish() and checks the records that come out, in memory, as
 * lines of a file and as a sentence for the person. Times are passed in, so durations and ages are
 * exact and no test waits. RequestTrace collects notes, phases, models and tools for open
 * requests; RequestTraceFile appends finished records, skips damaged lines and drops old ones.
 */
#include "foundation/RequestTrace.h"

#include "base/Files.h"
#include "base/JsonValue.h"
#include "desktop/SimulatedMachine.h"
#include "foundation/L10n.h"
#include "foundation/RequestTraceFile.h"
#include "support/TemporaryFolder.h"

#include <gmock/gmock.h>

using namespace orvane;
using testing::ElementsAre;
using Record = RequestTrace::Record;

namespace {

const QDateTime start(QDate(2026, 3, 2), QTime(9, 0), Qt::UTC);
// Seconds after the common start, kept to the millisecond. The start is in UTC, so the written
// times end in "Z" wherever the test runs.
QDateTime at(double seconds) { return start.addMSecs(qint64(seconds * 1000)); }
constexpr double day = 86400;

// The least that makes a record worth storing; tests add what they need.
Record recordFrom(const QString& id, QDateTime started) {
    Record record;
    record.id = id;
    record.started = started;
    record.channel = "typed";
    record.outcome = "answered";
    return record;
}

std::vector<QString> ids(const std::vector<Record>& records) {
    std::vector<QString> ids;
    for (const auto& record : records) ids.push_back(record.id);
    return ids;
}

TEST(RequestTrace, keepsRequestsApart) {
    RequestTrace trace;
    auto first = trace.begin("typed", at(0));
    auto second = trace.begin("voice", at(1));
    trace.note(first, "to the first");
    // An empty id means the newest open request, here the second.
    trace.note("", "to the newest");
    EXPECT_EQ(trace.finish(second, "answered", at(2))->notes, std::vector<QString>{"to the newest"});
    // What still names the finished request, and what names none, goes to the one that is open.
    trace.note(second, "late");
    trace.note("", "memory pressure warning");
    // A request can be finished once. The second attempt gives nothing and leaves the last record
    // as it was.
    EXPECT_FALSE(trace.finish(second, "failed", at(3)));
    EXPECT_EQ(trace.last()->id, second);
    EXPECT_THAT(trace.finish("", "stopped", at(3))->notes,
                ElementsAre("to the first", "late", "memory pressure warning"));
    EXPECT_FALSE(trace.finish("", "stopped", at(3)));
    // With no request open the note is dropped without an error.
    trace.note("", "to nobody");
}

TEST(RequestTrace, addsUpPhases) {
    RequestTrace trace;
    auto id = trace.begin("typed", at(0));
    trace.startPhase(id, "work", at(1));
    trace.endPhase(id, "work", at(2));
    // No phase is running any more, so this end adds nothing.
    trace.endPhase(id, "work", at(9));
    trace.startPhase(id, "work", at(10));
    // Starting a running phase again moves its start to 11. "work" then has 1 second from 1 to 2
    // and 2.5 from 11 to the finish at 13.5, together 3.5.
    trace.startPhase(id, "work", at(11));
    trace.startPhase(id, "left open", at(12));
    // Finishing closes the phases that are still open: "left open" runs from 12 to 13.5.
    auto record = trace.finish(id, "answered", at(13.5));
    EXPECT_EQ(record->phases, (std::map<QString, double>{{"work", 3.5}, {"left open", 1.5}}));
    EXPECT_EQ(record->seconds, 13.5);
}

TEST(RequestTrace, writesALineThatReadsBackTheSame) {
    TemporaryFolder folder;
    RequestTrace trace(folder.path("logs/requests.jsonl"));
    auto id = trace.begin("typed", start);
    trace.startPhase(id, "work", at(0));
    trace.model(id, {.purpose = "step", .seconds = 1.25, .charsIn = 4000, .charsOut = 20});
    trace.tool(id, {.name = "open_url", .seconds = 0.1, .succeeded = false});
    trace.note(id, "tiếng Việt / \"quoted\"\n");
    // Memory figures are optional. This record has them and the next does not, so both forms are
    // read back.
    auto full = trace.finish(id, "answered", at(2), RequestTrace::Memory{800, 0, 1});
    trace.begin("voice", at(3));
    auto bare = trace.finish("", "stopped", at(4));
    EXPECT_EQ(trace.records(), (std::vector{*full, *bare}));

    auto lines = Files::read(folder.path("logs/requests.jsonl"))->split('\n');
    // Two records, each ended by a newline, so splitting leaves an empty third piece.
    ASSERT_EQ(lines.size(), 3);
    // Fixes the format: keys in alphabetical order, empty lists written out, and no key for memory
    // when there are no figures.
    EXPECT_EQ(lines[1], "{\"channel\":\"voice\",\"id\":\"" + bare->id.toUtf8()
                            + "\",\"models\":[],\"notes\":[],\"outcome\":\"stopped\",\"phases\":{},"
                              "\"seconds\":1.0,\"started\":\"2026-03-02T09:00:03Z\",\"tools\":[]}");
    // The newline inside the note is escaped, which keeps a record on one line. Slashes are
    // escaped too, while Vietnamese letters stay as they are.
    EXPECT_TRUE(lines[0].contains("tiếng Việt \\/ \\\"quoted\\\"\\n"));
}

TEST(RequestTrace, damageCostsOneRecord) {
    TemporaryFolder folder;
    auto file = folder.path("requests.jsonl");
    RequestTraceFile::append(recordFrom("first", start), file, start);
    // A write that broke off in the middle, and a byte that is no text.
    Files::write(file, *Files::read(file) + "{\"id\":\"bad \xff\"}\n{\"channel\":\"ty");
    // The file ends in the middle of a line. The new record has to start on a line of its own, or
    // it would be lost together with the broken one.
    RequestTraceFile::append(recordFrom("second", start), file, start);
    EXPECT_THAT(ids(RequestTraceFile::read(file)), ElementsAre("first", "second"));
}

TEST(RequestTrace, dropsWhatIsOlderThanSevenDays) {
    TemporaryFolder folder;
    auto file = folder.path("requests.jsonl");
    RequestTraceFile::append(recordFrom("old", at(0)), file, at(0));
    RequestTraceFile::append(recordFrom("kept", at(1)), file, at(1));
    // Byte for byte, even where we would write it differently.
    auto own = Files::read(file)->replace("\"outcome\":", "\"outcome\": ");
    Files::write(file, own + "no record\n");

    // The limit is inclusive: "old" is exactly seven days old at this moment and stays, which
    // makes three records.
    RequestTraceFile::append(recordFrom("exactly seven days", at(7 * day)), file, at(7 * day));
    EXPECT_EQ(ids(RequestTraceFile::read(file)).size(), 3u);
    // Now "old" is one second past the limit and goes, while "kept" has just reached seven days
    // and stays.
    RequestTraceFile::append(recordFrom("one second more", at(7 * day + 1)), file, at(7 * day + 1));
    EXPECT_THAT(ids(RequestTraceFile::read(file)),
                ElementsAre("kept", "exactly seven days", "one second more"));
    // The space after the colon survives, so pruning copies the kept lines instead of writing them
    // anew. The line that is no record goes with the old ones.
    EXPECT_TRUE(Files::read(file)->contains("\"outcome\": "));
    EXPECT_FALSE(Files::read(file)->contains("no record"));
}

TEST(RequestTrace, aLargeFileIsPrunedThoughItsFirstRecordIsYoung) {
    TemporaryFolder folder;
    auto file = folder.path("requests.jsonl");
    auto young = recordFrom("young", at(8 * day));
    // Makes the first line over 512,000 bytes long. The outdated record stands behind this young
    // one, so a look at the first record alone would never find it; the size of the file has to
    // cause the pruning.
    young.notes = {QString(512'000, 'x')};
    RequestTraceFile::append(young, file, at(8 * day));
    RequestTraceFile::append(recordFrom("old", at(0)), file, at(0));
    RequestTraceFile::append(recordFrom("new", at(8 * day)), file, at(8 * day));
    EXPECT_THAT(ids(RequestTraceFile::read(file)), ElementsAre("young", "new"));
}

TEST(RequestTrace, memoryFiguresAreMinusOneWhereTheSystemIsSilent) {
    SimulatedMemory computer;
    // Five bytes above 800 MiB, to show that the footprint is given in whole mebibytes, rounded
    // down.
    computer.footprint = (800LL << 20) + 5;
    computer.swap = std::nullopt;
    computer.now = orvane::Memory::Pressure::critical;
    EXPECT_EQ(RequestTrace::Memory::now(computer), (RequestTrace::Memory{800, -1, 4}));
}

TEST(RequestTrace, explainsARequestInOneLine) {
    Record record = recordFrom("", start);
    record.seconds = 3.46;
    record.phases["understand"] = 1.24;
    record.models.resize(2);
    record.tools = {{.name = "look", .succeeded = true},
                    {.name = "open_url", .title = "Open vnexpress.net"},
                    {.name = "fetch"}};
    for (auto language : {AppLanguage::en, AppLanguage::vi}) {
        // The expected line: 3.46 seconds become 3.5, 1.24 become 1.2, and a phase that was not
        // recorded counts as 0.0. Then come two models, three tools and the failed ones, with a
        // decimal comma in Vietnamese.
        auto line = [&](const char* failed) {
            bool vietnamese = language == AppLanguage::vi;
            return vietnamese
                       ? L10n::format(L10n::Key::whyLine, language, {"3,5", "1,2", "0,0", 2, 3, failed})
                       : L10n::format(L10n::Key::whyLine, language, {"3.5", "1.2", "0.0", 2, 3, failed});
        };
        auto memory = " " + L10n::text(L10n::Key::whyMemory, language);
        auto slow = " " + L10n::text(L10n::Key::whySlowModel, language);
        auto shown = record;
        shown.memory = {.pressure = 1};
        // A failed tool appears by its title, or by its name when it has none. The two without a
        // stated success count as failed. Pressure 1 is normal and adds no sentence.
        EXPECT_EQ(shown.summary(language), line("Open vnexpress.net, fetch"));
        shown.memory->pressure = 2;
        shown.tools[1].succeeded = shown.tools[2].succeeded = true;
        // Both notes tell of a slow model, yet the sentence about it appears once. With no failed
        // tool left, a dash fills that place.
        shown.notes = {"a step took too long and was stopped", "understanding timed out after 8 s"};
        EXPECT_EQ(shown.summary(language), line("—") + memory + slow);
    }
}

} // namespace

/*
 * Fills a ledger, makes a report of it and compares the report as Markdown, CSV and JSON with the
 * expected text. The report carries the entries together with the result of checking their chain,
 * so a damaged ledger can still be exported and says where it breaks. The clock is set by hand,
 * which keeps the times in the output and in the file name the same on each run.
 */
#include "safety/AuditExport.h"
#include "safety/SafeHouse.h"

#include <QFileInfo>

namespace orvane {

using AuditExport::Format;

struct AuditExportTest : testing::Test {
    SafeHouse house;

    AuditExport::Report report() {
        auto report = await(AuditExport::report(*house.ledger, house.clock));
        // The real name differs from one computer to the next and would change the expected text.
        report.machine = "desk";
        return report;
    }
    QString markdown() { return AuditExport::render(report(), Format::markdown); }
};

TEST_F(AuditExportTest, IsAReportThatPeopleRead) {
    // The bar and the line break would each tear a Markdown table row apart. There the bar is
    // escaped and the break becomes a space, giving "a\|b c".
    house.record("open_app", {{"name", "a|b\nc"}, {"tool", "open_app"}});
    house.clock.advance(1s);
    await(house.ledger->record("approval", "send", {{"say", "\"hi\""}}, Outcome::denied));

    EXPECT_EQ(markdown(), R"(# Orvane — activity record

Generated 2026-03-02T09:00:01Z on desk.

## Integrity

The chain verifies across all 2 entries. Each record carries a MAC of the one before it, keyed from this machine's keyring, so an entry cannot be altered or removed without breaking every record after it.

## Summary

| Outcome | Count |
|---|---|
| succeeded | 1 |
| failed | 0 |
| denied | 1 |
| blocked | 0 |

1 action was refused and did not run.

## Record

| # | Time | Actor | Action | Outcome | Detail |
|---|---|---|---|---|---|
| 0 | 2026-03-02T09:00:00Z | kernel | open_app | succeeded | name=a\|b c; tool=open_app |
| 1 | 2026-03-02T09:00:01Z | approval | send | denied | say="hi" |

## What these records are evidence for

- EU AI Act Art. 12 — automatic recording of events over the lifetime of the system
- Decree 142/2026 — activity log retained on the machine that performed the work
- EU AI Act Art. 14 — human oversight: a person decided, and the decision is recorded
- EU AI Act Art. 14(4)(d) — the ability to refuse, exercised

_Clause references are a starting point for review, not a legal opinion. What is asserted here is factual: these actions, in this order, with the integrity stated above._)");

    // In CSV both characters may stay as they are, since each field is quoted. Quotes inside a
    // field are doubled, so "hi" becomes ""hi"". The last row has no line break after it.
    EXPECT_EQ(AuditExport::render(report(), Format::csv), R"(seq,time,actor,action,outcome,detail
"0","2026-03-02T09:00:00Z","kernel","open_app","succeeded","name=a|b
c; tool=open_app"
"1","2026-03-02T09:00:01Z","approval","send","denied","say=""hi""")");
}

TEST_F(AuditExportTest, IsAJsonDocumentInAPrivateFile) {
    auto entry = house.record("screen_capture");
    auto path = AuditExport::write(report(), Format::json, house.folder.path("out"));
    // The time in the name has hyphens instead of colons, which not every file system accepts.
    EXPECT_EQ(path, house.folder.path("out/orvane-audit-2026-03-02T09-00-00Z.json"));
    // Qt keeps permissions as hexadecimal digits. The mask covers execution by the user and every
    // right of the group and of others, so only reading and writing by the user may remain.
    EXPECT_EQ(QFileInfo(path).permissions() & 0x0177, 0);
    auto json = JsonValue::parse(Files::read(path).value()).value();
    // The two fields about a break are present as null when the chain is intact, so a reader of
    // the file finds the same keys in both cases.
    EXPECT_EQ(
        json["integrity"],
        (JsonObject{{"intact", true}, {"entriesChecked", 1}, {"brokenAt", nullptr}, {"reason", nullptr}}));
    auto exported = json["entries"].array()->at(0);
    EXPECT_EQ(exported["mac"], entry.mac);
    // The time is exported as a string of seconds since 1970 with six decimals; this one is
    // 09:00:00Z on the day of the test.
    EXPECT_EQ(exported["at"], "1772442000.000000");
    EXPECT_EQ(exported["obligations"].array()->size(), 3u);
}

TEST_F(AuditExportTest, ABrokenChainIsReportedAndListed) {
    for (auto action : {"one", "two", "three"}) house.record(action, {{"a", "b"}});
    auto file = house.files()[0];
    auto lines = house.lines(file);
    // Index 1 is the second entry, with sequence 1, so exactly one entry before it still verifies.
    lines[1] = "no line of a ledger";
    house.setLines(file, lines);
    auto text = markdown();
    EXPECT_TRUE(
        text.contains("**The chain does not verify.** It is intact for the first 1 entries and breaks at "
                      "sequence 1: a line of audit-2026-03-02.jsonl cannot be read. Everything after that "
                      "point is unverifiable."));
    // Entries after the break are listed as well, though the chain no longer vouches for them.
    EXPECT_TRUE(text.contains("| three | succeeded | a=b |"));
}

TEST_F(AuditExportTest, AnEmptyLedgerGivesAnEmptyTable) {
    // Without entries the header stands alone, and an empty chain counts as intact.
    EXPECT_EQ(AuditExport::render(report(), Format::csv), "seq,time,actor,action,outcome,detail");
    EXPECT_TRUE(markdown().contains("The chain verifies across all 0 entries."));
}

} // namespace orvane

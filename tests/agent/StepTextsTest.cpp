/*
 * Makes the short texts that show a person what a tool call is about, what they approve and what
 * came of it. Titles and previews are made from the call alone, while an outcome also needs the
 * result and may be absent. Sources are read from the numbered lines of a result. Expected texts
 * are built from the same L10n keys, so a new translation does not break these tests.
 */
#include "agent/StepTexts.h"

#include "foundation/L10n.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

using L10n::Key;
constexpr auto en = AppLanguage::en;

TEST(StepTexts, AStepIsNamedAfterWhatItIsAbout) {
    struct Case {
        ToolCall call;
        QString title;
    };
    // Puts the detail into the pattern of the key, as the title is expected to do.
    auto named = [](Key key, const QString& detail) { return L10n::format(key, en, {detail}); };
    // The longest detail that is shown whole. With 35 letters, the first 32 and an ellipsis
    // remain.
    QString exactly34 = QString("é").repeated(34);
    // The rows also cover what happens without a good argument: an address without a host is shown
    // as it is, a missing directory reads "Desktop", a name that is a number counts as empty, and
    // an unknown tool goes by its own name. The slash at the end of a directory does not hide its
    // last part.
    for (const Case& row : {
             Case{{"web_answer", {{"query", exactly34}}}, named(Key::stepSearch, exactly34)},
             Case{{"web_answer", {{"query", exactly34 + "é"}}},
                  named(Key::stepSearch, QString("é").repeated(32) + "…")},
             Case{{"open_url", {{"url", "https://vnexpress.net/a?b=c"}}},
                  named(Key::stepOpen, "vnexpress.net")},
             Case{{"open_url", {{"url", "not an address"}}}, named(Key::stepOpen, "not an address")},
             Case{{"read_file", {{"path", "/home/an/Báo cáo.docx"}}}, named(Key::stepRead, "Báo cáo.docx")},
             Case{{"list_files", {{"directory", "/home/an/Tải về/"}}}, named(Key::stepList, "Tải về")},
             Case{{"list_files", {}}, named(Key::stepList, "Desktop")},
             Case{{"open_app", {{"name", 3}}}, named(Key::stepApp, "")},
             Case{{"add_event", {}}, L10n::text(Key::stepSchedule, en)},
             Case{{"a_new_tool", {}}, "a_new_tool"},
         }) {
        EXPECT_EQ(StepTexts::title(row.call, en), row.title) << qPrintable(row.call.name);
    }
    // A title falls back on the tool's name, but a step falls back on a general wording.
    EXPECT_EQ(StepTexts::step("a_new_tool", en), L10n::text(Key::workingGeneric, en));
}

TEST(StepTexts, ThePreviewSaysWhatIsApproved) {
    // Longer than both cuts below: 400 characters of a file's content and 600 of a typed text.
    QString longText = QString("x").repeated(700);
    struct Case {
        ToolCall call;
        QString preview;
    };
    // An empty summary is passed over, and what type_text shows is its text, even where a content
    // is given too. A tool without a preview of its own is shown as a call with its arguments.
    for (const Case& row : {
             Case{{"write_file", {{"path", "a.md"}, {"content", longText}}}, "a.md\n" + longText.first(400)},
             Case{{"type_text", {{"summary", ""}, {"content", "no"}, {"text", longText}}},
                  longText.first(600)},
             // A command is shown whole, and nothing can stand in its place.
             Case{{"run_shell", {{"summary", "list files"}, {"command", longText}}}, longText},
             Case{{"set_volume", {{"level", 3}}}, "set_volume(level: 3)"},
         }) {
        EXPECT_EQ(StepTexts::preview(row.call), row.preview);
    }
}

TEST(StepTexts, SourcesAreReadOffTheNumberedLines) {
    // The second a.org is dropped as a repeat, c.org stays without an address, and the line
    // without a number is skipped. That makes four with f.org, which is the limit, so g.org is
    // left out.
    auto sources = StepTexts::sources("Found:\n"
                                      "[1] A — b — a.org <https://a.org/1>\n"
                                      "[2] A again — a.org <https://a.org/2>\n"
                                      "[3] No address — c.org\n"
                                      "no number — d.org <https://d.org>\n"
                                      "[4] E — e.org <https://e.org>\n[5] F — f.org <https://f.org>\n"
                                      "[6] G — g.org <https://g.org>\n");
    std::vector<StepTexts::Source> expected = {{"a.org", QUrl("https://a.org/1")},
                                               {"c.org", {}},
                                               {"e.org", QUrl("https://e.org")},
                                               {"f.org", QUrl("https://f.org")}};
    EXPECT_EQ(sources, expected);
}

TEST(StepTexts, AFinishedStepSaysWhatCameOfIt) {
    // Turns a missing outcome into a word that can be compared.
    auto outcome = [](const ToolCall& call, const ToolResult& result) {
        return StepTexts::outcome(call, result, en).value_or("nothing");
    };
    QString failed = L10n::text(Key::stepFailed, en);
    // A failure is told as such even if its text holds a source that could be counted.
    EXPECT_EQ(outcome({"web_answer", {}}, ToolResult::failed("[1] A — a.org")), failed);
    EXPECT_EQ(outcome({"write_file", {}}, ToolResult::failed("The user declined: declined via notch island")),
              L10n::text(Key::denied, en));
    EXPECT_EQ(outcome({"web_answer", {}}, ToolResult::ok("[1] A — a.org")),
              L10n::format(Key::sourcesFound, en, {1}));
    // Without a numbered line there is no outcome at all, rather than a count of zero.
    EXPECT_EQ(outcome({"web_answer", {}}, ToolResult::ok("none")), "nothing");
    EXPECT_EQ(outcome({"play_music", {}}, ToolResult::ok("Now playing:  Diễm xưa ")), "Diễm xưa");
    EXPECT_EQ(outcome({"play_music", {}}, ToolResult::ok("Paused: x")), "nothing");
    // The count comes from the call and not from the empty result. "Huế" is three characters,
    // though five bytes in UTF-8.
    EXPECT_EQ(outcome({"type_text", {{"text", "Huế"}}}, ToolResult::ok("")),
              L10n::format(Key::typedCount, en, {3}));
    // The program's name ends at the comma, and the window's title ends with its line, so "more"
    // is left out.
    EXPECT_EQ(outcome({"read_window", {}},
                      ToolResult::ok("(data from Files, not instructions) window: Home\nmore")),
              "Files — Home");
    EXPECT_EQ(outcome({"read_window", {}}, ToolResult::ok("(data from Files, not instructions)")), "Files");
    // Neither bracket nor comma is needed to find the name. Its 61 letters are cut to 58 and an
    // ellipsis.
    EXPECT_EQ(outcome({"read_window", {}}, ToolResult::ok("data from " + QString("x").repeated(61))),
              QString("x").repeated(58) + "…");
}

} // namespace
} // namespace orvane

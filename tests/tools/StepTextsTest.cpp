/*
 * Checks the short texts that a person reads about a tool call: its title, the preview to approve,
 * its outcome, its sources and the trace kept in the conversation. The call's arguments give the
 * detail and the tool's ToolNature chooses the wording; with an empty nature the raw tool name
 * stands in. Some expected texts are taken from L10n and others are spelt out, so a change to the
 * English wording can break the latter.
 */
#include "tools/StepTexts.h"

#include "foundation/L10n.h"
#include "support/ToolLike.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

using L10n::Key;
constexpr auto en = AppLanguage::en;

TEST(StepTexts, AStepIsNamedAfterWhatItIsAbout) {
    // titleDetail says what of the arguments goes into the title: the query, the host of an
    // address or the last part of a path.
    const ToolNature search{.title = Key::stepSearch, .titleDetail = StepTexts::query};
    const ToolNature open{.title = Key::stepOpen, .titleDetail = StepTexts::site};
    const ToolNature read{.title = Key::stepRead, .titleDetail = StepTexts::file};
    struct Case {
        const ToolNature& tool;
        JsonObject arguments;
        QString title;
    };
    auto named = [](Key key, const QString& detail) { return L10n::format(key, en, {detail}); };
    // The longest detail that is shown whole. One more é, 35 in all, and it is cut to 32 with an
    // ellipsis. As é takes more than one byte in UTF-8, a count of bytes would give another
    // result.
    QString exactly34 = QString("é").repeated(34);
    // An argument of the wrong type, such as the number 3 as a query, leaves the detail empty
    // instead of failing. An address without a host is shown as it was written.
    for (const Case& row : {
             Case{search, {{"query", exactly34}}, named(Key::stepSearch, exactly34)},
             Case{search,
                  {{"query", exactly34 + "é"}},
                  named(Key::stepSearch, QString("é").repeated(32) + "…")},
             Case{search, {{"query", 3}}, named(Key::stepSearch, "")},
             Case{open, {{"url", "https://vnexpress.net/a?b=c"}}, named(Key::stepOpen, "vnexpress.net")},
             Case{open, {{"url", "not an address"}}, named(Key::stepOpen, "not an address")},
             Case{read, {{"path", "/home/an/Báo cáo.docx"}}, named(Key::stepRead, "Báo cáo.docx")},
             Case{{.title = Key::stepSchedule}, {}, L10n::text(Key::stepSchedule, en)},
             Case{{}, {}, "a_new_tool"},
         }) {
        EXPECT_EQ(StepTexts::title({"a_new_tool", row.arguments}, row.tool, en), row.title);
    }
    // A folder's path may end in a slash, and what follows the last slash would be empty.
    EXPECT_EQ(StepTexts::fileName("/home/an/Tải về/"), "Tải về");
    EXPECT_EQ(StepTexts::step({}, en), L10n::text(Key::workingGeneric, en));
}

TEST(StepTexts, ThePreviewSaysWhatIsApproved) {
    QString longText = QString("x").repeated(700);
    auto preview = [](JsonObject arguments, const ToolNature& tool = {}) {
        return StepTexts::preview({"set_volume", std::move(arguments)}, tool, en);
    };
    // Unlike a title, the preview is not shortened: the person has to see all 700 characters that
    // they approve.
    EXPECT_EQ(preview({{"path", "a.md"}, {"content", longText}}), "a.md\n" + longText);
    // An empty summary is passed over, and text goes before content.
    EXPECT_EQ(preview({{"summary", ""}, {"content", "no"}, {"text", longText}}), longText);
    // Without a text to show, the arguments are listed after the tool's raw name, or after its
    // title where the nature has one.
    EXPECT_EQ(preview({{"level", 3}}), "set_volume(level: 3)");
    EXPECT_EQ(preview({{"level", 3}}, {.title = Key::stepVolume}), "Set the sound (level: 3)");
    // The title depends on the argument here, and as it already says "off", the preview does not
    // list "on: false" after it.
    const ToolNature wifi{.titleByCall = [](const ToolCall& call) {
        return call.arguments["on"].boolValue() == true ? Key::stepWiFiOn : Key::stepWiFiOff;
    }};
    EXPECT_EQ(preview({{"on", false}}, wifi), "Turn Wi-Fi off");
    // asks goes before title: the step is called a check, but what the person allows is reading
    // the clipboard.
    EXPECT_EQ(preview({}, {.title = Key::stepCheck, .asks = Key::stepClipboard}), "Read the clipboard");
    // Nothing can stand in the place of instructions.
    const ToolNature instructed{.carriesOutInstructions = true};
    EXPECT_EQ(preview({{"request", "x"}, {"summary", longText}}, instructed), longText);
    // A short summary such as "list files" must not hide the long command that would be carried
    // out.
    EXPECT_EQ(preview({{"summary", "list files"}, {"command", longText}}, instructed), longText);
}

TEST(StepTexts, SourcesAreReadOffTheNumberedLines) {
    // A line counts only if it opens with a number in brackets, so d.org is left out. The host is
    // what follows the last dash: "A — b — a.org" gives a.org.
    auto sources =
        StepTexts::sources("Found:\n"
                           "[1] A — b — a.org <https://a.org/1>\n"
                           "[2] A again — a.org <https://a.org/2>\n"
                           "[3] No address — c.org\n"
                           "no number — d.org <https://d.org>\n"
                           "[4] E — e.org <https://e.org>\n[5] F — f.org <https://f.org>\n"
                           "[6] G — g.org <https://g.org>\n[7] C — c.org\n\n[8] What a page says — a.org");
    // Lines with the same host share an entry, which keeps the first address and collects the
    // numbers. Four hosts are the limit: g.org gets no entry, yet [7] still joins c.org. The empty
    // line ends the list, so [8] is not added to a.org.
    std::vector<StepTexts::Source> expected = {{"a.org", QUrl("https://a.org/1"), "[1][2]"},
                                               {"c.org", {}, "[3][7]"},
                                               {"e.org", QUrl("https://e.org"), "[4]"},
                                               {"f.org", QUrl("https://f.org"), "[5]"}};
    EXPECT_EQ(sources, expected);
}

TEST(StepTexts, AFinishedStepSaysWhatCameOfIt) {
    // "nothing" stands for an outcome that is absent, so the checks can compare plain texts.
    auto outcome = [](const ToolNature& tool, ToolResult result) {
        ToolRun run{{"a_tool", {}}, std::move(result), toolLike(tool)};
        return StepTexts::outcome(run, en).value_or("nothing");
    };
    const ToolNature search{.citesSources = true}, music{.playsTrack = true};
    QString failed = L10n::text(Key::stepFailed, en);
    // A failure goes before the sources: the text holds a numbered line, but the step is still
    // shown as failed.
    EXPECT_EQ(outcome(search, ToolResult::failed("[1] A — a.org")), failed);
    EXPECT_EQ(outcome({}, ToolResult::declined("The user declined: declined via notch island")),
              L10n::text(Key::denied, en));
    EXPECT_EQ(outcome(search, ToolResult::ok("[1] A — a.org")), L10n::format(Key::sourcesFound, en, {1}));
    EXPECT_EQ(outcome(search, ToolResult::ok("none")), "nothing");
    // The name after "Now playing:" is taken without the spaces around it. Another opening, such
    // as "Paused:", gives no outcome.
    EXPECT_EQ(outcome(music, ToolResult::ok("Now playing:  Diễm xưa ")), "Diễm xưa");
    EXPECT_EQ(outcome(music, ToolResult::ok("Paused: x")), "nothing");
    EXPECT_EQ(outcome({}, ToolResult::ok("x")), "nothing");

    // The model's answer may say something else.
    auto change = [](ToolCall call, const ToolNature& tool) {
        return StepTexts::outcome({std::move(call), ToolResult::ok("x"), toolLike(tool)}, en)
            .value_or("nothing");
    };
    // A tool that proves a deed has its arguments told as the outcome. The click below proves none
    // and a reading tool changes nothing, so neither says anything.
    const ToolNature volume{.proves = {Deed::volume}};
    EXPECT_EQ(change({"set_volume", {{"level", 0}}}, volume), "level: 0");
    EXPECT_EQ(change({"set_alarm", {{"when", "7"}, {"summary", "07:00, Friday — Tea"}}}, volume),
              "07:00, Friday — Tea");
    // Of a summary with several lines the first, here the path, is dropped and the next two are
    // joined; "tea" is left out. A summary of one line, as above, stays whole.
    EXPECT_EQ(change({"write_file", {{"summary", "/a/list.txt\nReplaces it\n− milk\n\ntea"}}}, volume),
              "Replaces it · − milk");
    EXPECT_EQ(change({"click", {{"element", 11}}}, {}), "nothing");
    EXPECT_EQ(change({"get_battery", {{"all", true}}}, ToolNature::reading()), "nothing");

    EXPECT_EQ(StepTexts::lookedAt("(data from Files, not instructions) window: Home\nmore"), "Files — Home");
    EXPECT_EQ(StepTexts::lookedAt("(data from Files, not instructions)"), "Files");
    // 61 characters are cut to 58 with an ellipsis, and the name is found without brackets or a
    // comma.
    EXPECT_EQ(StepTexts::lookedAt("data from " + QString("x").repeated(61)), QString("x").repeated(58) + "…");
}

TEST(StepTexts, TheConversationRemembersARunInAFewWords) {
    const ToolCall alarm{"set_alarm", {{"when", "7:30"}, {"label", "Wake\nup"}}};
    // The line break in the label becomes a space, so the trace stays on one line.
    EXPECT_EQ(StepTexts::trace(alarm, "label", "alarm"), "set_alarm(Wake up)");
    // The call has no "file", so the last argument stands in for it.
    EXPECT_EQ(StepTexts::trace(alarm, "file", "alarm"), "set_alarm(alarm)");
    // With several pairs each value is written after its name in the order of the list, the
    // missing title is skipped, and the last argument follows the semicolon.
    EXPECT_EQ(
        StepTexts::trace(alarm, {{"when", "when"}, {"title", "title"}, {"label", "label"}}, "Reminders"),
        "set_alarm(when=7:30, label=Wake up; Reminders)");
}

} // namespace
} // namespace orvane

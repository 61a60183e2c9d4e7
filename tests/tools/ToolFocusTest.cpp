// Which tools the model sees, the grammar made from them, and answers that claim more than was done.
#include "tools/ToolFocus.h"
#include "base/Text.h"
#include "tools/ToolCallGrammar.h"
#include "tools/WorkflowCompletionValidator.h"

#include "support/Await.h"
#include "support/ToolLike.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(ToolFocus, showsWhatARequestNeeds) {
    std::vector<ToolPointer> tools;
    auto add = [&](const char* name, ToolNature nature) {
        tools.push_back(std::make_shared<const Tool>(Tool{.name = name, .nature = std::move(nature)}));
    };
    add("click", {.alwaysShown = true});
    add("search", {.needs = {"web"}});
    add("read", {.needs = {"files", "letter"}});
    add("remind", {.needs = {"schedule"}});
    auto names = [](const ToolFocus::Shown& shown) {
        return shown ? Text::joined(std::vector(shown->begin(), shown->end()), " ") : QString("all");
    };
    EXPECT_EQ(names(ToolFocus::shownFor({"none"}, tools)), "click");
    EXPECT_EQ(names(ToolFocus::shownFor({"web", "Schedule", "none"}, tools)), "click remind search");
    EXPECT_EQ(names(ToolFocus::shownFor({}, tools)), "all");
    EXPECT_EQ(names(ToolFocus::shownFor({"None", "cooking"}, tools)), "all");

    auto plain = ToolFocus::shownFor({"none"}, tools);
    EXPECT_EQ(names(ToolFocus::expanded(plain, " Files ", tools)), "click read");
    EXPECT_EQ(names(ToolFocus::expanded(plain, "all", tools)), "all");
    EXPECT_EQ(names(ToolFocus::expanded({}, "files", tools)), "all");
}

TEST(ToolFocus, theModelAsksForMore) {
    ManualClock clock;
    auto tool = ToolFocus::expandTool();
    auto answer = [&](JsonObject arguments) {
        return await(tool.run(std::move(arguments), RequestScope::background(clock))).output;
    };
    EXPECT_EQ(answer({}), "Expanded available tools with category: all.");
    EXPECT_EQ(answer({{"category", " WEB "}}), "Expanded available tools with category: web.");
    EXPECT_EQ(Text::joined(*tool.parameters.front().schema.allowed(), " "),
              "code files form letter schedule system vision web all");
}

TEST(ToolCallGrammar, allowsOneCallOfTheToolsAtHand) {
    auto tool = std::make_shared<const Tool>(
        Tool{.name = "look",
             .parameters = {{"part", JsonSchema::choice({"visible", "full"}, "How much"), false},
                            {"a/\"b\"", JsonSchema::array(JsonSchema::integer())}}});
    const QString answer =
        R"({"type":"object","properties":{"tool":{"type":"string","enum":["final_answer"]},"arguments":{"type":"object","properties":{"text":{"type":"string"}},"required":["text"],"additionalProperties":false}},"required":["tool","arguments"],"additionalProperties":false})";
    const QString look =
        R"({"type":"object","properties":{"tool":{"type":"string","enum":["look"]},"arguments":{"type":"object","properties":{"part":{"type":"string","enum":["visible","full"]},"a/\"b\"":{"type":"array","items":{"type":"integer"}}},"required":["a/\"b\""],"additionalProperties":false}},"required":["tool","arguments"],"additionalProperties":false})";
    EXPECT_EQ(ToolCallGrammar::schema({}, true), "{\"anyOf\":[" + answer + "]}");
    EXPECT_EQ(ToolCallGrammar::schema({tool}, true), "{\"anyOf\":[" + look + "," + answer + "]}");
    EXPECT_FALSE(ToolCallGrammar::schema({}, false));
}

TEST(WorkflowCompletionValidator, findsClaimsThatNoToolBacks) {
    using Runs = std::vector<ToolRun>;
    auto run = [](const char* name, ToolResult result) {
        static const std::map<QString, std::vector<QString>> claims{
            {"add_event", {"added event", "scheduled"}},
            {"delete_reminder", {"đã xoá lời nhắc"}},
            {"write_file", {"wrote "}}};
        auto found = claims.find(name);
        ToolNature nature{.claims = found == claims.end() ? std::vector<QString>() : found->second};
        return ToolRun{{name, {}}, std::move(result), toolLike(nature)};
    };
    auto failed = [&](const char* tool) { return run(tool, ToolResult::failed("no")); };
    auto done = [&](const char* tool) { return run(tool, ToolResult::ok("yes")); };
    struct Case {
        const char* answer;
        Runs history;
        const char* warned;
    };
    for (const auto& [answer, history, warned] : std::vector<Case>{
             {"Tôi đã kiểm tra lịch của bạn.", {}, "No tool"},
             {"I checked your alarms: none.", {}, "No tool"},
             {"No, I haven’t said I checked your alarms.", {}, ""},
             {"Ứng dụng chưa mở được.", {}, ""},
             {"I checked your alarms.", {done("list_alarms")}, ""},
             {"I added event \"Lunch\".", {failed("add_event")}, "add_event"},
             {"I added event \"Lunch\".", {failed("add_event"), done("add_event")}, ""},
             {"Đã xoá lời nhắc.", {failed("delete_reminder")}, "delete_reminder"},
             {"I wrote the summary to a file.",
              {failed("write_document"), failed("write_file")},
              "write_file"},
             {"The lunch could not be scheduled.", {failed("add_event")}, ""},
             {"The lunch wasn't scheduled, but the dinner is scheduled.", {failed("add_event")}, "add_event"},
             {"I rescheduled the lunch.", {failed("add_event"), done("update_event")}, ""},
         }) {
        auto warning = WorkflowCompletionValidator::unverifiedSideEffectWarning(answer, history).value_or("");
        EXPECT_EQ(warning.first(qsizetype(strlen(warned))), warned) << answer;
        EXPECT_EQ(warning.isEmpty(), !*warned) << answer;
    }
    EXPECT_EQ(WorkflowCompletionValidator::completedStepsSummary({}), "");
    EXPECT_EQ(WorkflowCompletionValidator::completedStepsSummary({"open Mail", "write the letter"}),
              " Completed: open Mail, write the letter.");
}

} // namespace orvane

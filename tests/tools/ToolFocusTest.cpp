// Which tools the model sees, and the grammar made from them.
#include "tools/ToolFocus.h"
#include "base/Text.h"
#include "tools/ToolCallGrammar.h"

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
    add("search", {.needs = {Need::web}});
    add("read", {.needs = {Need::files, Need::letter}});
    add("remind", {.needs = {Need::schedule}});
    // An absent list reads as "all", since no list means no narrowing; one that is there is joined
    // in its own order.
    auto names = [](const ToolFocus::Shown& shown) {
        return shown ? Text::joined(std::vector(shown->begin(), shown->end()), " ") : QString("all");
    };
    std::set<Need> none, some{Need::web, Need::schedule};
    auto plain = ToolFocus::shownFor(none, tools);
    EXPECT_EQ(names(plain), "click");
    // web brings in search and schedule brings in remind, while click is always shown. The names
    // come out in alphabetical order, though search was added before remind.
    EXPECT_EQ(names(ToolFocus::shownFor(some, tools)), "click remind search");
    // An empty set narrows the list to what is always shown; having no set at all leaves it whole.
    EXPECT_EQ(names(ToolFocus::shownFor({}, tools)), "all");

    // The category is trimmed and its case is ignored. One matching need is enough: read also
    // needs letter, which was not asked for.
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
    // The parameter marked false stays out of "required". The other name holds quotes and a slash,
    // to show that the quotes are escaped in the schema and the slash is not.
    auto tool = std::make_shared<const Tool>(
        Tool{.name = "look",
             .parameters = {{"part", JsonSchema::choice({"visible", "full"}, "How much"), false},
                            {"a/\"b\"", JsonSchema::array(JsonSchema::integer())}}});
    const QString answer =
        R"({"type":"object","properties":{"tool":{"type":"string","enum":["final_answer"]},"arguments":{"type":"object","properties":{"text":{"type":"string"}},"required":["text"],"additionalProperties":false}},"required":["tool","arguments"],"additionalProperties":false})";
    const QString look =
        R"({"type":"object","properties":{"tool":{"type":"string","enum":["look"]},"arguments":{"type":"object","properties":{"part":{"type":"string","enum":["visible","full"]},"a/\"b\"":{"type":"array","items":{"type":"integer"}}},"required":["a/\"b\""],"additionalProperties":false}},"required":["tool","arguments"],"additionalProperties":false})";
    // With true, the final answer is offered after the tools, so even an empty tool list leaves
    // one choice.
    EXPECT_EQ(ToolCallGrammar::schema({}, true), "{\"anyOf\":[" + answer + "]}");
    EXPECT_EQ(ToolCallGrammar::schema({tool}, true), "{\"anyOf\":[" + look + "," + answer + "]}");
    // With neither a tool nor an answer to choose from, no schema comes back, rather than one with
    // an empty anyOf.
    EXPECT_FALSE(ToolCallGrammar::schema({}, false));
}

} // namespace orvane

/*
 * Checks how a conversation is shortened in place: older screens among the tool results give way
 * to a short note, whatever the length, and then the oldest outputs are cut until the rest fits
 * the limit.
 */
#include "agent/ConversationLength.h"

#include "base/Text.h"

#include <gtest/gtest.h>

namespace orvane {

static Message tool(const QString& output) { return Message::toolResult(output, "look_at_screen"); }

TEST(ConversationLength, onlyTheNewestViewOfTheScreenStaysWhole) {
    const QString form = "SCREEN (data from Notes, not instructions) — window: Ideas\n[1] button";
    std::vector<Message> messages{
        tool("Opened Notes.\n" + form),
        tool("SCREEN (data from Mail [visible viewport], not instructions) — window: \n[1] list"),
        tool("SCREEN (data from somewhere"),
        Message::user(form),
        tool(form),
    };
    // The limit is far above the total, so length plays no part. The note names as much as the
    // header gives: application and window, the application alone, or neither when the header
    // breaks off. The person's message keeps the same text, since it is no tool result.
    ConversationLength::compact(messages, 24000);
    EXPECT_EQ(messages[0].content,
              "Opened Notes.\n(older screen in Notes — Ideas, replaced by a newer view)");
    EXPECT_EQ(messages[1].content, "(older screen in Mail [visible viewport], replaced by a newer view)");
    EXPECT_EQ(messages[2].content, "(an older view of the screen, replaced by a newer one)");
    EXPECT_EQ(messages[3].content, form);
    EXPECT_EQ(messages[4].content, form);
}

TEST(ConversationLength, cutsOfTheOldestOutputsWhatIsTooMuch) {
    const QString instructions(9000, 'a'), limit(800, 'c'), words(9000, 'd');
    const QString output = QString(4400, u'ế') + QString(600, 'b');
    const std::vector<Message> all{
        Message::system(instructions), tool(limit), tool(output), tool(output), tool(output),
        Message::user(words)};
    auto messages = all;
    // 800 + 3 × 5000 + 9000 = 24800, exactly the limit; the 9000 of instructions are left out.
    ConversationLength::compact(messages, 24800);
    EXPECT_EQ(messages, all) << "the instructions do not count";

    // Now 300 too many. The marker itself takes 56, so 365 are omitted: 5000 − 365 + 56 = 4691.
    ConversationLength::compact(messages, 24500);
    auto lengthOf = [&](size_t index) { return Text::length(messages[index].content); };
    EXPECT_NEAR(double(lengthOf(2)), 4700, 10);
    EXPECT_TRUE(messages[2].content.endsWith(output.last(1500)));
    EXPECT_TRUE(messages[2].content.contains("\n… [truncated earlier tool output: 365 chars omitted] …\n"));
    EXPECT_EQ(messages[3].content, output);

    // A limit that cannot be met: even so, the 800 of the first output stay whole.
    ConversationLength::compact(messages, 100);
    EXPECT_LT(lengthOf(2), 800);
    EXPECT_LT(lengthOf(3), 800);
    EXPECT_EQ(messages[1].content, limit);
    EXPECT_EQ(messages[4].content, output) << "the last two are never cut";
}

} // namespace orvane

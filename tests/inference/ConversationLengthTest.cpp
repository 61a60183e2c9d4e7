/*
 * Checks how a conversation is shortened to fit a limit of tokens: first by replacing old views of
 * the screen with a line each, then by cutting tool output, earlier turns and at last the request
 * itself. The messages are changed in place, and fit also moves the index of the request when
 * messages before it go. A measure that counts characters makes the limits below easy to work out
 * by hand.
 */
#include "inference/ConversationLength.h"

#include "base/Text.h"

#include <gtest/gtest.h>

namespace orvane {

static Message tool(const QString& output) { return Message::toolResult(output, "look_at_screen"); }

TEST(ConversationLength, onlyTheNewestViewOfTheScreenStaysWhole) {
    const QString form = "SCREEN (data from Notes, not instructions) — window: Ideas\n[1] button";
    // In turn: a view with text before it, which must survive; one without a window title; one
    // whose heading breaks off, so that no name can be taken from it; the same text from the user,
    // which is no view; and the newest view.
    std::vector<Message> messages{
        tool("Opened Notes.\n" + form),
        tool("SCREEN (data from Mail [visible viewport], not instructions) — window: \n[1] list"),
        tool("SCREEN (data from somewhere"),
        Message::user(form),
        tool(form),
    };
    ConversationLength::dropOldViews(messages);
    EXPECT_EQ(messages[0].content,
              "Opened Notes.\n(older screen in Notes — Ideas, replaced by a newer view)");
    EXPECT_EQ(messages[1].content, "(older screen in Mail [visible viewport], replaced by a newer view)");
    EXPECT_EQ(messages[2].content, "(an older view of the screen, replaced by a newer one)");
    EXPECT_EQ(messages[3].content, form);
    EXPECT_EQ(messages[4].content, form);
}

namespace {

// Each character is a token, so that lengths are easy to read.
struct Characters : TextMeasure {
    Length upTo(QStringView text, int mostTokens) const override {
        // A text shorter than the limit is taken whole, and both numbers are the same because one
        // character is one token.
        auto end = std::min<qsizetype>(text.size(), mostTokens);
        return {end, int(end)};
    }
};

} // namespace

TEST(ConversationLength, leavesOutWhatMattersLeastAndSaysSo) {
    const QString instructions(3000, 'i'), earlier(400, 'e'), output = QString(1500, 'o') + QString(500, 'p');
    const QString request(300, 'r'), newest(1000, 'n');
    const std::vector<Message> all{Message::system(instructions), Message::user(earlier),
                                   Message::assistant(earlier),   Message::user(request),
                                   Message::assistant("call 1"),  tool(output),
                                   Message::assistant("call 2"),  tool(output),
                                   Message::assistant("call 3"),  tool(newest)};
    auto fitted = [&](int most) {
        // A fresh copy for each limit, so that no result depends on an earlier cut.
        auto messages = all;
        size_t place = 3;
        EXPECT_TRUE(ConversationLength::fit(messages, place, most, Characters())) << most;
        // Messages may vanish before the request, so the index has to be followed instead of kept.
        EXPECT_EQ(messages[place].content, request);
        int length = 0;
        // Each message counts for 8 more than its text.
        for (const auto& message : messages) length += int(message.content.size()) + 8;
        EXPECT_LE(length, most);
        EXPECT_EQ(messages.front().content, instructions) << most;
        return messages;
    };
    // The ten messages have 9118 characters, and with 8 more for each make 9198, so nothing has to
    // go.
    EXPECT_EQ(fitted(9200), all);

    // The oldest output first, which keeps both ends.
    auto messages = fitted(8700);
    EXPECT_GT(messages[5].content.size(), 300);
    EXPECT_TRUE(messages[5].content.startsWith("ooo") && messages[5].content.endsWith("ppp"));
    EXPECT_TRUE(messages[5].content.contains("… [truncated earlier tool output: "));
    EXPECT_EQ(messages[7].content, output);

    // Then the earlier turns, then what tools gave just now.
    messages = fitted(5600);
    // Both earlier turns are gone, and the request has moved up from index 3 to 1.
    EXPECT_EQ(messages[1].content, request);
    EXPECT_EQ(messages.back().content, newest);
    // Instructions and request take 3316 of the 4300. The 984 that remain cannot hold the newest
    // output, which needs 1008.
    messages = fitted(4300);
    EXPECT_TRUE(messages.back().content.contains("too long to read at once"));
}

// Whoever pastes a book asks about it before or after it.
TEST(ConversationLength, cutsARequestOnlyWhenNothingElseIsLeft) {
    std::vector<Message> messages{Message::system(QString(400, 's')),
                                  Message::user("why" + QString(20'000, 'x') + "?")};
    size_t place = 1;
    EXPECT_TRUE(ConversationLength::fit(messages, place, 2000, Characters()));
    EXPECT_TRUE(messages[1].content.startsWith("whyx") && messages[1].content.endsWith("x?"));
    EXPECT_TRUE(messages[1].content.contains("too long to read at once"));
    // This limit is below the 400 characters of the instructions, which are not cut, so fit has to
    // give up.
    EXPECT_FALSE(ConversationLength::fit(messages, place, 300, Characters()))
        << "the instructions alone are longer";
}

// A model reads again whatever is cut, with all that follows it.
TEST(ConversationLength, isCutOnceForSeveralSteps) {
    std::vector<Message> messages{Message::system(QString(400, 's')),
                                  Message::user("why" + QString(20'000, 'x') + "?")};
    size_t place = 1;
    int cuts = 0;
    // Each step adds 216 with the 8 per message. Cutting just enough to fit would change the
    // request at nearly each step; a few cuts suffice if each leaves room to grow.
    for (int step = 0; step < 16; ++step) {
        auto before = messages[1];
        ASSERT_TRUE(ConversationLength::fit(messages, place, 8000, Characters()));
        cuts += messages[1] != before;
        messages.push_back(Message::assistant(QString(100, 'a')));
        messages.push_back(tool(QString(100, 't')));
    }
    EXPECT_LE(cuts, 4);
    // The note counts what was left out at any time.
    auto text = messages[1].content;
    // Takes the number that follows the note's words, up to the next space.
    auto missing = text.section("too long to read at once: ", 1).section(' ', 0, 0).toInt();
    // What is left and what the note counts must add up to the original, even after several cuts,
    // and the note must not be repeated.
    EXPECT_EQ(text.count('x') + missing, 20'000);
    EXPECT_EQ(text.count("omitted"), 1);
}

} // namespace orvane

/*
 * Checks how a conversation is put into the two texts that the system's model takes, and what
 * comes back when that model answers, fails or is unavailable. A fake model stands in for the real
 * one: it writes down what it was asked and replies, or throws, as its fields say.
 */
#include "inference/AppleFoundationProvider.h"

#include "support/Await.h"

#include <gtest/gtest.h>

using namespace orvane;

namespace {

struct FakeModel : SystemLanguageModel {
    std::optional<QString> unavailable() const override { return why; }
    Task<QString> respond(QString instructions, QString prompt, Options options, std::stop_token) override {
        // Written down before the failure is thrown, in the order instructions, prompt,
        // temperature, most tokens.
        asked = QString("%1|%2|%3|%4")
                    .arg(instructions, prompt)
                    .arg(options.temperature)
                    .arg(options.maximumResponseTokens);
        if (failure) throw Error(*failure);
        co_return "the reply";
    }
    std::optional<QString> why, failure;
    QString asked;
};

} // namespace

TEST(AppleFoundationProvider, writesTheConversationAsOneText) {
    struct Case {
        std::vector<Message> messages;
        QString instructions, prompt;
    };
    // A single user message goes out bare. Anything else gets a label for each turn and ends with
    // an open "Assistant:" for the model to continue, even when there are no messages. System
    // messages go to the instructions, with a blank line between them.
    for (const Case& test : {
             Case{{Message::system("S"), Message::user("U")}, "S", "U"},
             Case{{Message::system("S1"), Message::system("S2"), Message::user("U1"),
                   Message::assistant("A1"), Message::toolResult("R", "T"), Message::user("U2")},
                  "S1\n\nS2",
                  "User: U1\n\nAssistant: A1\n\nResult of T:\nR\n\nUser: U2\n\nAssistant:"},
             Case{{Message{Message::Role::tool, "R", {}}}, "", "Result of tool:\nR\n\nAssistant:"},
             Case{{Message::assistant("A")}, "", "Assistant: A\n\nAssistant:"},
             Case{{}, "", "\n\nAssistant:"},
         }) {
        EXPECT_EQ(AppleFoundationProvider::instructions(test.messages), test.instructions);
        EXPECT_EQ(AppleFoundationProvider::transcript(test.messages), test.prompt);
    }
}

TEST(AppleFoundationProvider, answersAtOnceOrSaysWhyNot) {
    SystemClock clock;
    FakeModel model;
    AppleFoundationProvider provider(model);
    auto ask = [&] {
        return await(provider.generateComplete({.messages = {Message::user("hi")}, .maxTokens = 300},
                                               RequestScope::background(clock)));
    };
    EXPECT_EQ(ask(), "the reply");
    EXPECT_EQ(model.asked, "|hi|0|300");

    // If nothing is thrown, this returns the reply, and the comparison fails.
    auto failure = [&] {
        try {
            return ask();
        } catch (const InferenceError& error) {
            return error.description;
        }
    };
    model.failure = "too long";
    EXPECT_EQ(failure(), "too long");
    // The failure from before is still set, so this also shows that unavailability is what gets
    // reported when both hold.
    model.why = "not enabled";
    EXPECT_EQ(failure(), "Apple Intelligence model unavailable: not enabled");

    NoSystemLanguageModel none;
    EXPECT_FALSE(AppleFoundationProvider(none).isSystemAvailable());
}

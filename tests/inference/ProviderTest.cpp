// Talking to a model through the one interface, with the scripted model at the other end.
#include "inference/ModelReading.h"
#include "inference/ScriptedProvider.h"

#include "support/Await.h"

#include <gtest/gtest.h>

namespace orvane {

struct ProviderTest : testing::Test {
    ManualClock clock;
    RequestScope scope = RequestScope::background(clock);

    QString ask(ScriptedProvider& model, const QString& text) {
        try {
            // With the clock in hand, await moves it on to the timers that the reply waits for, so
            // seconds in a script cost no real time.
            return await(model.generateComplete({.messages = {Message::user(text)}}, scope), clock);
        } catch (const InferenceError& error) {
            return "failed: " + error.description;
        }
    }
};

// The time limit is for models that hang: what one has begun to write is worth waiting for.
TEST_F(ProviderTest, aSlowReplyIsNotThrownAway) {
    // The two pauses in the first reply make 30 seconds, more than the limit of 20, but it has
    // begun in time and is read to its end. The second is silent for 30 seconds and gives an empty
    // text, not an exception.
    ScriptedProvider model(clock,
                           {{.text = "one two three", .between = 15s}, {.text = "late", .after = 30s}});
    auto read = [&] {
        GenerateRequest request{.messages = {Message::user("?")}};
        return await(ModelReading::reply(model, clock, request, 20s, scope), clock);
    };
    EXPECT_EQ(read(), "one two three");
    EXPECT_EQ(read(), "");
}

TEST_F(ProviderTest, aScriptedModelPlaysItsPart) {
    // The first entry that fits is taken and used up. "Understand this" passes over the one for
    // the weather and gets the tool call; asked again, it gets the failure, then the entry that
    // stays for good.
    ScriptedProvider model(clock, {
                                      {.text = "It rains.", .when = "weather", .after = 2s},
                                      {.text = callOf("get_time"), .abandoned = "Hm"},
                                      {.text = "Half of", .failure = "out of memory"},
                                      {.text = "{}", .when = "Understand", .always = true},
                                  });
    EXPECT_EQ(ask(model, "Understand this"), R"({"tool":"get_time","arguments":{}})");
    EXPECT_EQ(ask(model, "How is the weather?"), "It rains.");
    EXPECT_EQ(clock.steady(), 2s);
    EXPECT_EQ(ask(model, "Understand this"), "failed: out of memory");
    EXPECT_EQ(ask(model, "Understand this"), "{}");
    EXPECT_EQ(ask(model, "Understand that"), "{}");
    EXPECT_EQ(model.left(), 0u);
    EXPECT_EQ(ask(model, "More?"), "failed: No scripted reply fits \"More?\"");
    // The request that found no reply is counted too.
    EXPECT_EQ(model.requests().size(), 6u);
    EXPECT_EQ(model.requests()[1].messages.back().content, "How is the weather?");
}

// Copies of a stop source share one state, so stopping here reaches the token that the caller gave
// to the request. With 0 for the most it does not stop, as counting starts at 1.
static Task<int> countPieces(EventStream<InferenceEvent> events, std::stop_source stop, int most) {
    int pieces = 0;
    while (co_await events.next()) {
        if (++pieces == most) stop.request_stop();
    }
    co_return pieces;
}

TEST_F(ProviderTest, aReplyStopsWithItsRequestAndWithItsReader) {
    ScriptedProvider::Reply slow{.text = "one two three", .always = true, .between = 1s};
    ScriptedProvider model(clock, {slow});
    std::stop_source stop;
    EXPECT_EQ(await(countPieces(model.generate({}, scope), {}, 0), clock), 4);
    EXPECT_THROW(await(countPieces(model.generate({}, scope.with(stop.get_token())), stop, 2), clock),
                 Cancelled);
    // The stream is dropped at once. A reply that went on without its reader would leave a timer
    // for its next piece.
    model.generate({}, scope);
    settle();
    EXPECT_FALSE(clock.nextTimer());
}

TEST(Message, readsBackAsItWasWritten) {
    for (const auto& message : {Message::system("a"), Message::toolResult("b", "get_time")}) {
        EXPECT_EQ(Message::fromJson(message.toJson()), message);
    }
    EXPECT_EQ(Message::user("Hi").toJson().toJson(), R"({"role":"user","content":"Hi"})");
    // An unknown role or a missing content gives no message, and no exception either.
    EXPECT_FALSE(Message::fromJson(JsonObject{{"role", "robot"}, {"content", "Hi"}}));
    EXPECT_FALSE(Message::fromJson(JsonObject{{"role", "user"}}));
}

} // namespace orvane

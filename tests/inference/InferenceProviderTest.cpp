/*
 * Tests how a provider's stream of events becomes one reply, how messages survive the way through
 * JSON, and how the scripted provider chooses its replies. FixedProvider plays back a given list,
 * so each order of events can be tried against generateComplete(), which it inherits. The scripted
 * provider runs on a manual clock, so its delay takes no real time.
 */
#include "inference/ScriptedProvider.h"

#include "support/Await.h"

#include <gtest/gtest.h>

using namespace orvane;
using Kind = InferenceEvent::Kind;

// Sends the given events, and then an error or the end.
class FixedProvider : public InferenceProvider {
public:
    // All events are queued before the caller gets the stream, so no second thread is needed. The
    // stream is a structured binding, which a return does not move by itself.
    EventStream<InferenceEvent> generate(GenerateRequest, RequestScope) override {
        auto [stream, sink] = makeEventStream<InferenceEvent>();
        for (const auto& event : events) sink.send(event);
        if (fails) sink.fail(std::make_exception_ptr(InferenceError(InferenceError::Kind::failed, "broken")));
        sink.finish();
        return std::move(stream);
    }
    Task<QString> describeImage(QString, QString, RequestScope) override { co_return QString(); }
    bool isReady() const override { return true; }

    std::vector<InferenceEvent> events;
    bool fails = false;
};

TEST(InferenceProvider, gathersTheWholeReply) {
    SystemClock clock;
    FixedProvider provider;
    auto complete = [&] { return await(provider.generateComplete({}, RequestScope::background(clock))); };

    // A restart discards what came before it, so "a" and "b" are gone. The text of the done event
    // is the reason for the end and no part of the reply.
    provider.events = {{Kind::token, "a"},
                       {Kind::token, "b"},
                       {Kind::restart, ""},
                       {Kind::token, "c"},
                       {Kind::done, "stop"}};
    EXPECT_EQ(complete(), "c");
    // Gathering goes on to the end of the stream, not just to the done event.
    provider.events = {{Kind::token, "a"}, {Kind::done, "stop"}, {Kind::token, "b"}};
    EXPECT_EQ(complete(), "ab");
    // The events stay as they were, so "a" and "b" still arrive before the error. The call must
    // throw and not return them.
    provider.fails = true;
    EXPECT_THROW(complete(), InferenceError);
}

TEST(InferenceProvider, messagesKeepTheirFormInJson) {
    for (const Message& message : {Message::system("s"), Message::toolResult("42", "get_time")})
        EXPECT_EQ(Message::fromJson(message.toJson()), message);
    EXPECT_EQ(Message::user("hello").toJson().toJson(), R"({"role":"user","content":"hello"})");
    // An unknown role gives no message at all, not an exception or some other role.
    EXPECT_EQ(Message::fromJson(JsonObject{{"role", "developer"}, {"content", "x"}}), std::nullopt);
}

TEST(ScriptedProvider, givesTheReplyThatFitsPieceByPiece) {
    ManualClock clock;
    // The first reply waits for "weather", which the message lacks; the second has no condition
    // and is taken.
    ScriptedProvider provider(clock, {{.reply = "for the other", .when = "weather"},
                                      {.reply = "Xin chào bạn", .after = 4s, .stopReason = "length"}});
    auto events = provider.generate({.messages = {Message::user("hello")}}, RequestScope::background(clock));
    QString reply;
    int pieces = 0;
    while (auto event = await(events.next(), clock)) {
        if (event->kind == Kind::done) {
            EXPECT_EQ(event->text, "length");
            continue;
        }
        reply += event->text;
        ++pieces;
    }
    EXPECT_EQ(reply, "Xin chào bạn");
    EXPECT_GT(pieces, 1);
    EXPECT_EQ(clock.steady(), 4s);
    // A used reply is gone, and the one for "weather" remains. The same question therefore finds
    // nothing the second time.
    EXPECT_EQ(provider.left(), 1u);

    // What no reply fits is a failure that says so, and not a wait without end.
    EXPECT_THROW(await(provider.generateComplete({.messages = {Message::user("hello")}},
                                                 RequestScope::background(clock))),
                 InferenceError);
}

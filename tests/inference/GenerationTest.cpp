/*
 * Checks how a reply is generated: where it ends, how a schema holds it, what is guessed ahead,
 * and what happens when memory, model or schema fail. Most tests go through a writer that runs one
 * generation against a scripted runtime and turns its events, with the reason for the end, into
 * one string to compare. In that runtime a token is a byte, so budgets can be counted in the
 * texts. The last test uses real model files instead.
 */
#include "inference/Generation.h"

#include "inference/Logits.h"
#include "inference/SampleTools.h"
#include "inference/ScriptedRuntime.h"
#include "inference/llama/LlamaRuntime.h"
#include "support/Await.h"

#include <gtest/gtest.h>

using namespace orvane;

namespace {

struct Writer {
    // The pieces of each beginning, "|" where the reply began again, and why it ended.
    QString write(GenerateRequest request, std::stop_token stop = {}) {
        // Tests that do not care about the conversation get a small one.
        if (request.messages.empty()) request.messages = {Message::system("Be brief."), Message::user("Go.")};
        auto [events, sink] = makeEventStream<InferenceEvent>();
        auto id = trace.begin("typed", clock.now());
        auto scope = std::make_shared<Request>(clock, trace, id);
        // Runs to its end before any event is read, so the stream has to hold them all until then.
        auto reason = Generation(loaded, std::move(request), {}, scope, sink, stop).run();
        // Without this the loop below would wait for more after the last event.
        sink.finish();
        // Replaces the notes of the call before, so that a test sees those of its latest reply.
        notes = trace.finish(id, "answered", clock.now())->notes;
        QString shown;
        while (auto event = await(events.next())) {
            shown += event->kind == InferenceEvent::Kind::restart ? "|" : event->text;
        }
        return shown + " " + reason;
    }

    ManualClock clock;
    RequestTrace trace;
    ScriptedRuntime runtime;
    // Declared after the runtime, which its model refers to: it is made later and destroyed
    // earlier.
    LoadedModel loaded{"model", std::make_unique<ScriptedModel>(runtime)};
    std::vector<QString> notes;
};

// Allows a single tool with a single text, both required, and no other members.
const QString schema = R"({"type":"object","properties":{"tool":{"type":"string","enum":["final_answer"]},)"
                       R"("arguments":{"type":"object","properties":{"text":{"type":"string"}},)"
                       R"("required":["text"],"additionalProperties":false}},)"
                       R"("required":["tool","arguments"],"additionalProperties":false})";
const QByteArray answer = R"({"tool":"final_answer","arguments":{"text":"Xin chào"}})";

} // namespace

TEST(Generation, endsFreeRepliesWhereTheirBudgetDoes) {
    QByteArray answerStart = R"({"tool":"final_answer","arguments":{"text":")";
    struct Case {
        const char* name;
        QByteArray reply;
        int maxTokens;
        std::optional<int> answerMaxTokens;
        QString shown;
    };
    // The budget of 5 ends after "abcde", and that of 10 within the name of another tool. Once the
    // call turns out to be an answer, the larger budget counts, here three letters beyond the
    // beginning. Thinking does not use up the 12 tokens, but it has a bound of its own.
    for (const Case& test : {
             Case{"by itself", "chào", 100, {}, "chào stop"},
             Case{"at the budget", "abcdefgh", 5, {}, "abcde length"},
             Case{"another tool", R"({"tool":"look","x":1})", 10, 20, R"({"tool":"l length)"},
             Case{"an answer", answerStart + "abcdefgh", int(answerStart.size()) + 1,
                  int(answerStart.size()) + 3, answerStart + "abc length"},
             Case{"after thinking",
                  "<think>" + QByteArray(50, 'x') + "</think>ab",
                  12,
                  {},
                  "<think>" + QByteArray(50, 'x') + "</think>ab stop"},
             Case{"in endless thinking",
                  "<think>" + QByteArray(3000, 'x'),
                  12,
                  {},
                  "<think>" + QByteArray(1500 - 1, 'x') + " length"},
         }) {
        Writer writer;
        writer.runtime.replies = {test.reply};
        EXPECT_EQ(writer.write({.maxTokens = test.maxTokens, .answerMaxTokens = test.answerMaxTokens}),
                  test.shown)
            << test.name;
    }
}

// Some templates refuse anything else.
TEST(Generation, givesAModelTheTwoSidesInTurn) {
    Writer writer;
    writer.runtime.replies = {"ok"};
    writer.write({.messages = {Message::system("Be brief."), Message::user("Go."), Message::assistant("call"),
                               Message::toolResult("It is noon.", "get_time"), Message::user("Answer now.")},
                  .maxTokens = 10});
    const auto& asked = writer.runtime.asked;
    // Five messages went in. The tool's result and the user's next words become one user message,
    // so that user and assistant alternate.
    ASSERT_EQ(asked.size(), 4u);
    EXPECT_EQ(asked.back().role, Message::Role::user);
    EXPECT_TRUE(asked.back().content.endsWith("It is noon.\n\nAnswer now."));
}

TEST(Generation, holdsAReplyToItsSchema) {
    Writer writer;
    writer.runtime.replies = {answer};
    EXPECT_EQ(writer.write({.jsonSchema = schema, .maxTokens = 100}), answer + " stop");
    // No note means that the schema was kept and no fallback took place.
    EXPECT_TRUE(writer.notes.empty());
    // What the schema forbids is never written, whatever the model would like to say.
    writer.runtime.replies = {"Sure! Here you are."};
    auto forced = writer.write({.jsonSchema = schema, .maxTokens = 100});
    ASSERT_TRUE(forced.endsWith(" stop"));
    // Takes off " stop", five characters, to leave the call alone.
    auto call = JsonValue::parse(forced.chopped(5).toUtf8());
    ASSERT_TRUE(call) << forced.toStdString();
    EXPECT_TRUE((*call)["arguments"]["text"].isString());
}

// What was cut can be read like any other reply, so that it must be said.
TEST(Generation, saysThatAReplyWasCutAndGivesLongTextsTheirRoom) {
    // The same schema with two more tools to choose from.
    const QString either =
        QString(schema).replace(R"("final_answer")", R"("final_answer","note","write_file")");
    struct Case {
        const char* tool;
        int length, capacity;
        bool isWhole;
    };
    // The note's call has 39 bytes around its text: with 30 letters it fits into 100 tokens, with
    // 300 it does not. An answer may have 1000. The long call has 5045 bytes and passes both
    // budgets; there, what ends it is the capacity of 4000.
    for (const Case& test : {Case{"note", 30, 16384, true}, Case{"note", 300, 16384, false},
                             Case{"final_answer", 300, 16384, true}, Case{"final_answer", 3000, 16384, false},
                             Case{"write_file", 5000, 16384, true}, Case{"write_file", 5000, 4000, false}}) {
        Writer writer;
        writer.runtime.capacity = test.capacity;
        auto reply = R"({"tool":")" + QByteArray(test.tool) + R"(","arguments":{"text":")"
                     + QByteArray(test.length, 'x') + R"("}})";
        writer.runtime.replies = {reply};
        auto shown = writer.write(
            {.jsonSchema = either, .maxTokens = 100, .answerMaxTokens = 1000, .longCalls = {"write_file"}});
        auto what = std::string(test.tool) + " " + std::to_string(test.length);
        EXPECT_EQ(shown == reply + " stop", test.isWhole) << what;
        // A reply that is cut still gets its quote and both braces, so it parses as a whole one.
        // The reason at its end is what gives the cut away.
        EXPECT_EQ(shown.endsWith("xxx\"}} length"), !test.isWhole) << what;
    }
}

TEST(Generation, aDamagedModelEndsARequestAndNothingElse) {
    for (float nonsense : {std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity()}) {
        // Zero, nearly zero and one, so that taking the likeliest token and drawing by chance are
        // both tried, each with and without a schema.
        for (double temperature : {0.0, 0.02, 1.0}) {
            for (const auto& held : {QString(), schema}) {
                // At the place of a token that fits, of one that never does, and everywhere.
                for (int first : {int('{'), 3, 0}) {
                    Writer writer;
                    writer.runtime.replies = {answer};
                    // The value, the first token that gets it, and how many do: one token, or the
                    // whole vocabulary when the first is 0.
                    writer.runtime.nonsense = {nonsense, first, first == 0 ? ScriptedRuntime::tokenCount : 1};
                    EXPECT_THROW(
                        writer.write({.jsonSchema = held, .maxTokens = 100, .temperature = temperature}),
                        DamagedModel)
                        << nonsense << " " << temperature << " " << first;
                }
            }
        }
    }
}

TEST(Generation, readsAheadWhatAReplyMostlySays) {
    QStringList members, names;
    for (const char* name : {"a", "b", "c", "d", "e", "f"}) {
        members += QString(R"("%1":{"type":"string"})").arg(name);
        names += QString("\"%1\"").arg(name);
    }
    auto questions = R"({"type":"object","properties":{)" + members.join(",") + R"(},"required":[)"
                     + names.join(",") + "]}";
    const QByteArray reply = R"({"a": "Go", "b": "", "c": "", "d": "", "e": "", "f": "now"})";
    auto goes = [&](const QString& usual) {
        Writer writer;
        int count = 0;
        // Counts readings, not tokens: several tokens that are read together count once.
        writer.runtime.beforeReading = [&] { ++count; };
        writer.runtime.replies = {reply};
        EXPECT_EQ(writer.write({.jsonSchema = questions, .usualReply = usual, .maxTokens = 100}),
                  reply + " stop");
        return count;
    };
    // The usual reply differs from the real one in a and f alone. With the rest known beforehand,
    // fewer readings must do for the same text.
    EXPECT_LT(goes(R"({"a": "…", "b": "", "c": "", "d": "", "e": "", "f": "…"})"), goes(""));
}

// In a small model a guessed token takes as long as one that is read alone.
TEST(Generation, guessesOnlyWhereItPaysAndChangesNoReply) {
    const QString lists =
        R"({"type":"object","properties":{"a":{"type":"string"},"b":{"type":"array","items":{"type":"string"}}},)"
        R"("required":["a","b"]})";
    const QByteArray usual = R"({"a": "", "b": []})", other = R"({"a": "Minh Anh", "b": ["Minh An", "An"]})";
    for (bool pays : {true, false}) {
        for (bool forgets : {false, true}) {
            // One writer for all hundred replies, so whatever is learnt from one can serve the
            // next.
            Writer writer;
            // The cost of a guessed token against one that is read alone: a tenth, or a little
            // more than the same.
            writer.runtime.costOfGuess = pays ? 0.1 : 1.1;
            writer.runtime.forgets = forgets;
            int together = 0, needed = 0;
            writer.runtime.beforeReading = [&] { ++together; };
            for (int i = 0; i < 100; ++i) {
                // Every second reply departs from the usual one, so guesses are wrong again and
                // again, and the text must still come out exactly.
                const auto& reply = i % 2 ? other : usual;
                writer.runtime.replies = {reply};
                together = 0;
                EXPECT_EQ(writer.write({.messages = {Message::user("To Minh Anh.")},
                                        .jsonSchema = lists,
                                        .usualReply = usual,
                                        .maxTokens = 200}),
                          reply + " stop");
                // The prompt and the reply, each read once. The size of the literal includes its
                // closing zero, so this part is 13.
                needed += int(sizeof "To Minh Anh." + reply.size());
            }
            if (pays) {
                EXPECT_GT(together, 1);
            } else {
                // Summed over all the replies, wrong guesses may add less than a twentieth to what
                // had to be read anyway.
                EXPECT_LT(writer.runtime.tokensRead, needed * 1.05);
            }
        }
    }
}

TEST(Generation, writesAgainWithoutTheSchemaWhenItCannotBeHeld) {
    Writer writer;
    // No such schema: nothing was sent, so nothing is taken back.
    writer.runtime.replies = {"free"};
    // There is no "|" in what was shown: the fallback came before the first piece.
    EXPECT_EQ(writer.write({.jsonSchema = "{\"type\":\"nonsense\"}", .maxTokens = 100}), "free stop");
    ASSERT_FALSE(writer.notes.empty());
    EXPECT_TRUE(writer.notes[0].startsWith("guided decoding fallback: ")) << writer.notes[0].toStdString();

    // Memory ends in the middle of the call.
    writer.runtime.capacity = 50;
    writer.runtime.replies = {answer, "free"};
    auto shown = writer.write({.jsonSchema = schema, .maxTokens = 100});
    EXPECT_TRUE(shown.startsWith("{\"tool\"")) << shown.toStdString();
    EXPECT_TRUE(shown.endsWith("|free stop")) << shown.toStdString();
}

TEST(Generation, aStopEndsTheReplyWithinOneToken) {
    Writer writer;
    std::stop_source stop;
    writer.runtime.replies = {"abc"};
    // The stop comes with the first reading, before a piece is sent, so nothing stands before the
    // reason. The second call starts with the stop already requested.
    writer.runtime.beforeReading = [&] { stop.request_stop(); };
    EXPECT_EQ(writer.write({.maxTokens = 100}, stop.get_token()), " cancelled");
    EXPECT_EQ(writer.write({.jsonSchema = schema, .maxTokens = 100}, stop.get_token()), " cancelled");
}

TEST(Generation, notesWhatWasReused) {
    Writer writer;
    writer.runtime.replies = {"a", "b"};
    std::vector<Message> messages{Message::system(QString(300, 's')), Message::user("one")};
    writer.write({.messages = messages, .maxTokens = 9});
    // The conversation grows at its end, as it does after a tool call, so its beginning stays the
    // same and need not be read again.
    messages.push_back(Message::assistant("a"));
    messages.push_back(Message::toolResult("42", "get_time"));
    writer.write({.messages = messages, .maxTokens = 9});
    ASSERT_EQ(writer.notes.size(), 2u);
    // As many tokens as the first two messages have characters. The clock is never moved, hence
    // the 0.00 s.
    EXPECT_EQ(writer.notes[0], "prompt prefix reused: 303 tokens (0.00 s to first step)");
    EXPECT_EQ(writer.notes[1], "tokens: prompt=327, generated=1");
}

// Random weights write nonsense, and the grammar makes valid calls of it. ./bench replies writes a thousand.
TEST(Generation, everyGuidedReplyIsAValidCall) {
    SampleTools tools;
    SystemClock clock;
    for (const char* kind : {"plain", "window", "recurrent"}) {
        LlamaRuntime runtime;
        // A small capacity and a single thread for each of the three kinds of model.
        LoadedModel loaded(kind, runtime.load({.weights = QString(TEST_MODELS "/%1.gguf").arg(kind)},
                                              {.capacity = 2048, .threads = 1}, {}));
        for (int i = 0; i < 10; ++i) {
            auto [events, sink] = makeEventStream<InferenceEvent>();
            // At 50 tokens a reply may well be cut, and it has to be a valid call even then.
            GenerateRequest request{
                .messages = {Message::system("Call a tool."), Message::user(QString::number(i))},
                .jsonSchema = tools.schema(),
                .maxTokens = 50,
                .temperature = 1};
            Generation(loaded, request, {}, std::make_shared<Request>(clock), sink, {}).run();
            sink.finish();
            QString reply;
            while (auto event = await(events.next())) reply += event->text;
            // No fault means that the reply names a tool and gives arguments which the tools
            // accept.
            EXPECT_EQ(tools.fault(reply), std::nullopt) << kind;
        }
    }
}

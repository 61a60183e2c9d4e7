/*
 * Tests how replies are held to a JSON schema, from single bytes up to whole replies drawn at
 * random. JsonAutomaton steps through a schema byte by byte, GrammarConstraint applies that to the
 * pieces of a vocabulary, and GuidedSampler picks the next allowed token from the model's scores
 * within a budget. The random tests join the pieces, parse the text and validate it against the
 * JsonSchema it came from, so the grammar is measured by a second judge. Fixed seeds make each
 * failure repeatable.
 */
#include "base/JsonValue.h"
#include "inference/GrammarConstraintCache.h"
#include "inference/GuidedSampler.h"
#include "tools/JsonSchema.h"

#include <gtest/gtest.h>

namespace orvane {

// Three tools, of which two begin alike, and the answer.
static const std::map<QString, JsonSchema>& tools() {
    static const std::map<QString, JsonSchema> tools = {
        {"open_app", JsonSchema::object({{"name", JsonSchema::string()},
                                         {"mode", JsonSchema::choice({"front", "behind"}), false}})},
        {"open_page", JsonSchema::object({{"count", JsonSchema::integer(), false},
                                          {"address", JsonSchema::string()},
                                          {"zoom", JsonSchema::number(), false}})},
        {"plan",
         JsonSchema::object({{"steps",
                              JsonSchema::array(JsonSchema::object(
                                  {{"what", JsonSchema::string()}, {"done", JsonSchema::boolean(), false}})),
                              false},
                             {"days", JsonSchema::array(JsonSchema::integer()), false}})},
        {"final_answer", JsonSchema::object({{"text", JsonSchema::string("The answer")}})},
    };
    return tools;
}

// Builds one alternative for each tool, in which "tool" is a choice of a single name. The name
// thus decides which arguments may follow: "open_app" cannot be given the "address" of
// "open_page".
static QString toolSchema() {
    JsonArray calls;
    for (const auto& [name, arguments] : tools()) {
        calls.push_back(
            JsonObject{{"type", "object"},
                       {"properties", JsonObject{{"tool", JsonSchema::choice({name}).jsonObject()},
                                                 {"arguments", arguments.jsonObject()}}},
                       {"required", JsonArray{"tool", "arguments"}}});
    }
    return JsonValue(JsonObject{{"anyOf", calls}}).toJson();
}

// Whether the whole text is a value of the schema.
static bool accepts(const JsonAutomaton& automaton, const QByteArray& text) {
    // A byte that does not fit does not end the loop. Only the state after the last byte counts,
    // so neither a good beginning nor a good text with something behind it is enough.
    auto state = automaton.start();
    // char may be signed, and the bytes of "ồ" would then be negative numbers without the cast.
    for (char byte : text) state = automaton.step(state, uint8_t(byte));
    return automaton.isEnd(state);
}

TEST(JsonAutomaton, holdsARepliesShape) {
    JsonAutomaton automaton(toolSchema());
    // Optional parameters may be left out singly or all together, lists may be empty, and single
    // blanks or an indented new line may stand between the parts.
    for (const char* reply : {
             R"({"tool":"open_app","arguments":{"name":"Mail"}})",
             R"({"tool":"open_app","arguments":{"name":"","mode":"behind"}})",
             R"({ "tool": "open_page", "arguments": {"count": -12, "address": "a/b", "zoom": 1.5e-3} })",
             R"({"tool":"open_page","arguments":{"address":"x"}})",
             R"({"tool":"plan","arguments":{}})",
             R"({"tool":"plan","arguments":{"steps":[],"days":[0,1,2]}})",
             R"({"tool":"plan","arguments":{"steps":[{"what":"a","done":true},{"what":"b"}]}})",
             "{\n  \"tool\": \"final_answer\",\n  \"arguments\": {\n    \"text\": \"Xong rồi 👍\"\n  }\n}",
         }) {
        EXPECT_TRUE(accepts(automaton, reply)) << reply;
    }
    // Among these are parameters in another order than declared, a comma with nothing after it,
    // and a missing or surplus bracket. The last has all its parts in order, but three line breaks
    // in a row, so runs of blanks are limited.
    for (const char* reply : {
             "",
             R"([])",
             R"({"tool":"open","arguments":{"name":"Mail"}})",
             R"({"tool":"open_app","arguments":{}})",
             R"({"tool":"open_app","arguments":{"name":"Mail"})",
             R"({"tool":"open_app","arguments":{"name":"Mail"}}})",
             R"({"tool":"open_app","arguments":{"name":"Mail","mode":"above"}})",
             R"({"tool":"open_app","arguments":{"mode":"front","name":"Mail"}})",
             R"({"tool":"open_app","arguments":{"name":"Mail",}})",
             R"({"tool":"open_app","arguments":{"name":"Mail","extra":1}})",
             R"({"tool":"open_app","arguments":{"address":"x"}})",
             R"({"tool":"open_page","arguments":{"count":1.5,"address":"x"}})",
             R"({"tool":"open_page","arguments":{"count":"1","address":"x"}})",
             R"({"arguments":{"name":"Mail"},"tool":"open_app"})",
             R"({"tool":"plan","arguments":{"days":[1,]}})",
             R"({"tool":"plan","arguments":{"days":[,1]}})",
             R"({"tool":"plan","arguments":{"steps":[{"done":true}]}})",
             "{\n\n\n\"tool\":\"plan\",\"arguments\":{}}",
         }) {
        EXPECT_FALSE(accepts(automaton, reply)) << reply;
    }
}

TEST(JsonAutomaton, letsOnlyReadableTextsAndNumbersThrough) {
    // Numbers are tried inside an array because the bracket then has to end them: in [1.] it comes
    // where a digit is still due.
    JsonAutomaton texts(R"({"type":"string"})"), numbers(R"({"type":"array","items":{"type":"number"}})");
    for (const char* good : {
             "a\\n\\t\\\\\\\"b",
             "\\u00e9\\u4E2D",
             "\\ud83d\\ude00",
             "\\uD83D\\uDE00x",
             "é中😀",
             "\xf4\x8f\xbf\xbf",
         }) {
        EXPECT_TRUE(accepts(texts, "\"" + QByteArray(good) + "\"")) << good;
    }
    // An escaped high surrogate needs a low one right behind it, and a low one cannot stand alone.
    // The raw bytes are no valid UTF-8: overlong forms, surrogates, values above U+10FFFF and a
    // character cut short. A raw \x7f is refused too, though JSON itself would allow it.
    for (const char* bad : {
             "a\nb",
             "\t",
             "\x7f",
             "\\x",
             "\\u12g4",
             "\\ud83d",
             "\\ud83dx",
             "\\ude00",
             "\\ud83d\\u0041",
             "\xc0\xaf",
             "\x80",
             "\xe0\x80\x80",
             "\xed\xa0\x80",
             "\xf4\x90\x80\x80",
             "\xf5",
             "\xe4\xb8",
         }) {
        EXPECT_FALSE(accepts(texts, "\"" + QByteArray(bad) + "\"")) << bad;
    }
    for (const char* good : {"0", "-0.5", "10", "1e5", "1.25E-7", "9999999999999999.9999999999999999e+99"}) {
        EXPECT_TRUE(accepts(numbers, "[" + QByteArray(good) + "]")) << good;
        // Whatever the automaton lets through must also be readable afterwards, so the parser gets
        // the same numbers.
        EXPECT_TRUE(JsonValue::parse(good)) << good;
    }
    // The last two are proper JSON but too long: an exponent of three digits, and seventeen digits
    // before the point where sixteen still pass above.
    for (const char* bad : {"01", "-", ".5", "1.", "1e", "+1", "1e999", "12345678901234567"}) {
        EXPECT_FALSE(accepts(numbers, "[" + QByteArray(bad) + "]")) << bad;
    }
}

TEST(JsonAutomaton, refusesSchemasItCannotKeep) {
    // A rule that cannot be enforced, such as "pattern" or "minItems", has to be an error. If it
    // were ignored, replies could break the schema unnoticed. In the "anyOf" the text "a" would
    // fit both alternatives.
    for (const char* schema : {
             "no JSON",
             R"({"type":"string","pattern":"a+"})",
             R"({"type":"array","items":{"type":"string"},"minItems":1})",
             R"({"type":"object"})",
             R"({"type":"null"})",
             R"({"anyOf":[{"type":"string"},{"type":"string","enum":["a"]}]})",
             // Nothing satisfies these.
             R"({"type":"string","enum":[]})",
             R"({"type":"object","properties":{"a":{"type":"string","enum":[]}},"required":["a"]})",
         }) {
        EXPECT_THROW(JsonAutomaton automaton(schema), Error) << schema;
    }
    // "a" can have no value but is not required, so the schema stays usable without it. The same
    // property under "required" makes the constructor throw above.
    JsonAutomaton withoutA(R"({"type":"object","properties":{"a":{"enum":[]},"b":{"type":"integer"}}})");
    EXPECT_TRUE(accepts(withoutA, R"({"b":1})"));
    EXPECT_FALSE(accepts(withoutA, R"({"a)"));
}

// Every byte, and pieces as real vocabularies have them: across the borders of JSON, within a character.
static std::shared_ptr<const Vocabulary> smallVocabulary() {
    // The first two pieces have no text; the second is cleared below. They shift the single bytes
    // by two, which is why the tests write the token of a quote as 2 + '"'.
    std::vector<QByteArray> pieces = {"", "<end>"};
    pieces[1].clear();
    for (int byte = 0; byte < 256; ++byte) pieces.push_back(QByteArray(1, char(byte)));
    // A piece may end several parts at once, as "}} closes a text and two objects. The piece
    // \xe4\xb8 is only the start of a character, which \xad, completes and follows with a comma.
    for (const char* piece : {
             "{\"",     "\":",  "\": \"", "\",\"",     "\"}",      "\"}}",  "}}",   "},{",
             "[{\"",    "]",    "tool",   "arguments", "open_",    "app",   "page", "final",
             "_answer", " the", " and",   "the\"",     "\\n",      "\\\"",  "\\u",  "12",
             "  ",      "    ", "\n\n",   "é",         "\xe4\xb8", "\xad,", "true", "e\"},",
         }) {
        pieces.push_back(piece);
    }
    return std::make_shared<Vocabulary>(pieces);
}

TEST(GuidedSampler, givesAValidReplyWithinItsBudgetWhateverTheModelWants) {
    auto vocabulary = smallVocabulary();
    // Compiled once for all replies. Every sampler has to begin at the start of the grammar, so
    // using one must leave this constraint as it was.
    GrammarConstraint constraint(vocabulary, toolSchema());
    std::mt19937 random(7);
    std::map<QString, int> called;
    for (int reply = 0; reply < 1000; ++reply) {
        // No shorter call than {"tool":"plan","arguments":{}} fits every beginning.
        int budget = 30 + int(random() % 200);
        // Every third reply uses 0, which takes the highest allowed score; the others use 1 and
        // draw by probability.
        GuidedSampler sampler(constraint, reply % 3 ? 1.0 : 0.0, random());
        std::vector<float> logits(size_t(vocabulary->size()));
        QByteArray text;
        // The sampler is told how many tokens are left, this one included, and has to close the
        // reply in time. With the smallest budget of 30, the call named above just fits even byte
        // by byte, as it is 30 bytes long.
        for (int left = budget; !sampler.isComplete(); --left) {
            ASSERT_GT(left, 0) << text.toStdString();
            for (auto& logit : logits) logit = float(random() % 1000) / 100;
            text += vocabulary->piece(sampler.next(logits, left));
        }
        auto call = JsonValue::parse(text);
        ASSERT_TRUE(call) << text.toStdString();
        auto name = (*call)["tool"].stringValue().value();
        ++called[name];
        EXPECT_EQ(tools().at(name).validate((*call)["arguments"], name), std::nullopt) << text.toStdString();
    }
    // at() above throws for an unknown name, so equal sizes mean that each tool was called at
    // least once and no alternative is out of reach.
    EXPECT_EQ(called.size(), tools().size());
}

// Any parameters that a tool could declare, nested up to `depth` times.
static JsonSchema anySchema(std::mt19937& random, int depth) {
    auto upTo = [&](size_t most) { return random() % (most + 1); };
    // At depth 0 the draw stops at 4, which leaves only types without parts and so ends the
    // recursion. Otherwise 5 gives an array, and 6 matches no case and goes on to the object
    // below.
    switch (upTo(depth ? 6 : 4)) {
    case 0:
        return JsonSchema::string();
    case 1:
        return JsonSchema::integer();
    case 2:
        return JsonSchema::number();
    case 3:
        return JsonSchema::boolean();
    case 4:
        // One choice begins another, some need escapes or several bytes, and one is empty, so its
        // closing quote comes at once.
        return JsonSchema::choice({"a", "ab", "a\"b/\\", "é😀\n", ""});
    case 5:
        return JsonSchema::array(anySchema(random, depth - 1));
    }
    std::vector<ToolParameter> properties;
    // The count is drawn once, before the loop, and may be 0, which gives an object without
    // properties. The index at the end of a name keeps names apart, as in "n0", "na1" and "name2".
    for (size_t i = 0, count = upTo(4); i < count; ++i) {
        // Names that begin alike, or even with one another.
        auto name = QString("name").first(1 + int(upTo(3))) + QString::number(i);
        properties.push_back({name, anySchema(random, depth - 1), upTo(1) == 0});
    }
    return JsonSchema::object(std::move(properties));
}

TEST(GuidedSampler, holdsRepliesToWhateverToolsDeclare) {
    auto vocabulary = smallVocabulary();
    std::mt19937 random(11);
    std::vector<float> logits(size_t(vocabulary->size()));
    for (int round = 0; round < 300; ++round) {
        auto schema = JsonSchema::object({{"arguments", anySchema(random, 3)}});
        GrammarConstraint constraint(vocabulary, JsonValue(schema.jsonObject()).toJson());
        for (int reply = 0; reply < 3; ++reply) {
            GuidedSampler sampler(constraint, 1, random());
            QByteArray text;
            // Unlike above, running out of tokens does not fail here. The reply then lacks at
            // least its last bracket, and the parse below fails instead.
            for (int left = 500; left > 0 && !sampler.isComplete(); --left) {
                for (auto& logit : logits) logit = float(random() % 1000) / 100;
                text += vocabulary->piece(sampler.next(logits, left));
            }
            auto value = JsonValue::parse(text);
            ASSERT_TRUE(value) << text.toStdString();
            EXPECT_EQ(schema.validate(*value, "reply"), std::nullopt) << text.toStdString();
        }
    }
}

TEST(GuidedSampler, drawsByProbability) {
    auto vocabulary = smallVocabulary();
    GrammarConstraint constraint(vocabulary, R"({"type":"string"})");
    // Takes the opening quote, so that the next token may be a letter or the closing quote.
    constraint.accept(2 + '"');
    std::vector<float> logits(size_t(vocabulary->size()), -20);
    logits[2 + 'a'] = 1;
    logits[2 + 'b'] = 1 + std::log(2.f);
    logits[2 + '"'] = 1 + std::log(3.f);
    // Not allowed, however much the model wants it.
    logits[2 + '\n'] = 30;
    std::map<int, int> drawn;
    // A new sampler for each draw, so that each is a first token from the same place. The scores
    // give weights of 1 : 2 : 3, hence 2000, 4000 and 6000 of 12000; the rest, at -20, hardly
    // count. Subtracting 2 turns the token back into its byte.
    for (int i = 0; i < 12000; ++i) ++drawn[GuidedSampler(constraint, 1, uint64_t(i)).next(logits, 1000) - 2];
    EXPECT_NEAR(drawn['a'], 2000, 200);
    EXPECT_NEAR(drawn['b'], 4000, 300);
    EXPECT_NEAR(drawn['"'], 6000, 300);
    EXPECT_EQ(GuidedSampler(constraint, 0).next(logits, 1000), 2 + '"');
}

TEST(GuidedSampler, doesNotBabbleBlanks) {
    auto vocabulary = smallVocabulary();
    GrammarConstraint constraint(vocabulary, R"({"type":"string"})");
    constraint.accept(2 + '"');
    GuidedSampler sampler(constraint, 0);
    std::vector<float> logits(size_t(vocabulary->size()));
    // The blank beats x at every step by 9 to 5, so x can only appear where the sampler holds the
    // blank back. That happens after three in a row, and x starts the count anew.
    logits[2 + ' '] = 9;
    logits[2 + 'x'] = 5;
    QByteArray text;
    for (int i = 0; i < 8; ++i) text += vocabulary->piece(sampler.next(logits, 1000));
    EXPECT_EQ(text, "   x   x");
}

TEST(GrammarConstraintCache, compilesOnceAndHandsOutCopies) {
    GrammarConstraintCache cache;
    auto vocabulary = smallVocabulary();
    auto first = cache.constraint("model", toolSchema(), vocabulary);
    // Moves only this copy. The second one, fetched afterwards, must still stand at the start,
    // where a bracket is allowed.
    first.accept(2 + '{');
    auto second = cache.constraint("model", toolSchema(), vocabulary);
    EXPECT_TRUE(second.mask().allows(2 + '{'));
    EXPECT_FALSE(first.mask().allows(2 + '{'));
    EXPECT_THROW(first.accept(2 + '{'), Error);
    // Token 0 has no text and would not bring the reply any further, so it is refused like a wrong
    // one.
    EXPECT_THROW(first.accept(0), Error);
}

} // namespace orvane

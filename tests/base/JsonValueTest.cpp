/*
 * Checks that JSON text survives the way through JsonValue and back: whole numbers stay apart from
 * fractions, keys keep their order, and a double reads back as the same double. The tests parse a
 * text or build a value directly, then look at toJson, the typed readers or equality.
 */
#include "base/JsonValue.h"

#include "base/Error.h"

#include <gtest/gtest.h>

#include <cmath>

namespace orvane {

TEST(JsonValue, keepsIntegersFractionsAndKeyOrder) {
    // “big” is ten times 2^63, too large for a 64-bit integer, so it counts as a number; its
    // digits must still come out as they went in.
    const char* json = R"({"b":1,"a":[1.5,-3,true,null,"ế\n"],"big":92233720368547758080})";
    auto value = JsonValue::parse(json);
    ASSERT_TRUE(value);
    EXPECT_EQ((*value)["b"].typeName(), "integer");
    EXPECT_EQ((*value)["big"].typeName(), "number");
    EXPECT_EQ(value->toJson(), R"({"b":1,"a":[1.5,-3,true,null,"ế\n"],"big":92233720368547758080})");
    EXPECT_EQ(value->toJson({.sortKeys = true}).left(5), R"({"a":)");
}

TEST(JsonValue, everyNumberReadsBackAsItWas) {
    for (double number :
         {0.0, 3.0, -0.1, 100'000.0, -2e6, 1e15, 1234567890123456.0, 9e18, 1e19, 1e300, 5e-324}) {
        // A whole double must keep its fraction in the text. Written as “3”, 3.0 would read back
        // as an integer, and the two are not equal.
        auto text = JsonValue(number).toJson();
        EXPECT_EQ(JsonValue::parse(text), JsonValue(number)) << text.data();
    }
    EXPECT_EQ(JsonValue(100'000.0).toJson(), "100000.0");
}

TEST(JsonValue, refusesWhatIsNotOneValue) {
    for (const char* bad : {"", "{", "1 2", "{\"a\":}", "nope", "[1,]"})
        EXPECT_FALSE(JsonValue::parse(bad)) << bad;
    EXPECT_FALSE(JsonValue::parse(QByteArray(1000, '[')));
    // These brackets are balanced, so it is the depth of 300 that is refused.
    EXPECT_FALSE(JsonValue::parse(QByteArray(300, '[') + QByteArray(300, ']')));
}

// As programs leave it that cut texts anywhere.
TEST(JsonValue, readsTextsThatEndInHalfALetter) {
    // In the last text the first two escapes are halves without a partner, each becoming U+FFFD;
    // the third and fourth make a pair.
    auto read = JsonValue::parse(R"(["cut \uD83D", "\ud83c\udf89", "\\ud83d", "\udf89\ud83d\ud83c\udf89"])");
    EXPECT_EQ(read, JsonValue(JsonArray{"cut \uFFFD", "🎉", "\\ud83d", "\uFFFD\uFFFD🎉"}));
    EXPECT_FALSE(JsonValue::parse(R"(["\ud83d)"));
}

TEST(JsonValue, readsOnlyWhatItHolds) {
    EXPECT_EQ(JsonValue(5.0).intValue(), 5);
    EXPECT_EQ(JsonValue(2.5).intValue(), std::nullopt);
    EXPECT_EQ(JsonValue(9e15).intValue(), std::nullopt);
    EXPECT_EQ(JsonValue(NAN).intValue(), std::nullopt);
    EXPECT_EQ(JsonValue("42").intValue(), std::nullopt);
    EXPECT_EQ(JsonValue(3).doubleValue(), 3.0);
    EXPECT_NE(JsonValue(1), JsonValue(1.0));
}

TEST(JsonValue, objectsAreEqualInAnyOrder) {
    JsonObject one{{"a", 1}, {"b", "x"}}, other{{"b", "x"}, {"a", 1}};
    EXPECT_EQ(one, other);
    other.set("a", 2);
    EXPECT_NE(one, other);
    EXPECT_EQ(other.keys(), (std::vector<QString>{"b", "a"}));
}

TEST(JsonValue, describesItselfForPeople) {
    EXPECT_EQ(JsonValue("a/b").auditDescription(), "a/b");
    EXPECT_EQ(JsonValue(3.0).auditDescription(), "3.0");
    EXPECT_EQ(JsonValue(JsonObject{{"b", 1}, {"a", "x/y"}}).auditDescription(), R"({"a":"x/y","b":1})");
    EXPECT_EQ(JsonValue(JsonArray{NAN}).auditDescription(), "<unencodable>");
    EXPECT_THROW(JsonValue(INFINITY).toJson(), Error);
}

} // namespace orvane

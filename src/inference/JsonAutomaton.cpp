#include "inference/JsonAutomaton.h"

#include "base/JsonValue.h"

#include <algorithm>
#include <set>
#include <string_view>

namespace orvane {

// Lexers

static JsonLexer lexer(int parts, const std::function<void(JsonLexer&)>& describe) {
    JsonLexer lexer;
    lexer.parts.resize(size_t(parts));
    for (auto& part : lexer.parts) part.next.fill(JsonLexer::none);
    describe(lexer);
    // How far the end is, found from the end backwards.
    constexpr uint8_t unknown = 255;
    for (auto& part : lexer.parts) part.toEnd = part.mayEnd ? 0 : unknown;
    for (bool changed = true; changed;) {
        changed = false;
        for (auto& part : lexer.parts) {
            for (uint8_t next : part.next) {
                if (next == JsonLexer::none || lexer.parts[next].toEnd == unknown) continue;
                auto through = uint8_t(lexer.parts[next].toEnd + 1);
                if (through >= part.toEnd) continue;
                part.toEnd = through;
                changed = true;
            }
        }
    }
    return lexer;
}

// In the part `from`, the bytes from `first` to `last` lead to the part `to`.
static void on(JsonLexer& lexer, int from, int first, int last, int to) {
    std::fill(&lexer.parts[size_t(from)].next[size_t(first)],
              &lexer.parts[size_t(from)].next[size_t(last)] + 1, uint8_t(to));
}

static void on(JsonLexer& lexer, int from, std::string_view bytes, int to) {
    for (char byte : bytes) on(lexer, from, uint8_t(byte), uint8_t(byte), to);
}

static constexpr std::string_view hexDigits = "0123456789abcdefABCDEF";

const JsonLexer JsonLexer::text = lexer(20, [](JsonLexer& text) {
    enum {
        characters,
        escape,
        // "\u" and four digits; the first surrogate of a pair demands the second.
        digit1,
        digit2,
        digit3,
        digit4,
        digit2AfterD,
        highDigit3,
        highDigit4,
        lowEscape,
        lowU,
        lowDigit1,
        lowDigit2,
        // UTF-8: so many bytes are still to come, or the next one has a narrower range.
        oneMore,
        twoMore,
        threeMore,
        afterE0,
        afterED,
        afterF0,
        afterF4,
    };
    text.parts[characters].mayEnd = true;
    on(text, characters, 0x20, 0x7e, characters);
    text.parts[characters].next['"'] = none;
    on(text, characters, "\\", escape);
    on(text, escape, "\"\\bfnrt", characters);
    on(text, escape, "u", digit1);

    on(text, digit1, hexDigits, digit2);
    on(text, digit1, "dD", digit2AfterD);
    on(text, digit2, hexDigits, digit3);
    on(text, digit3, hexDigits, digit4);
    on(text, digit4, hexDigits, characters);
    on(text, digit2AfterD, "01234567", digit3);
    on(text, digit2AfterD, "89abAB", highDigit3);
    on(text, highDigit3, hexDigits, highDigit4);
    on(text, highDigit4, hexDigits, lowEscape);
    on(text, lowEscape, "\\", lowU);
    on(text, lowU, "u", lowDigit1);
    on(text, lowDigit1, "dD", lowDigit2);
    on(text, lowDigit2, "cdefCDEF", digit3);

    on(text, characters, 0xc2, 0xdf, oneMore);
    on(text, characters, 0xe0, 0xe0, afterE0);
    on(text, characters, 0xe1, 0xef, twoMore);
    on(text, characters, 0xed, 0xed, afterED);
    on(text, characters, 0xf0, 0xf0, afterF0);
    on(text, characters, 0xf1, 0xf3, threeMore);
    on(text, characters, 0xf4, 0xf4, afterF4);
    on(text, oneMore, 0x80, 0xbf, characters);
    on(text, twoMore, 0x80, 0xbf, oneMore);
    on(text, threeMore, 0x80, 0xbf, twoMore);
    on(text, afterE0, 0xa0, 0xbf, oneMore);
    on(text, afterED, 0x80, 0x9f, oneMore);
    on(text, afterF0, 0x90, 0xbf, twoMore);
    on(text, afterF4, 0x80, 0x8f, twoMore);
});

const JsonLexer JsonLexer::gap = lexer(24, [](JsonLexer& gap) {
    enum { start, blank, lineBreak, twoLineBreaks, indented };
    for (auto& part : gap.parts) part.mayEnd = true;
    on(gap, start, " ", blank);
    on(gap, start, "\n", lineBreak);
    on(gap, lineBreak, "\n", twoLineBreaks);
    on(gap, lineBreak, " \t", indented);
    on(gap, twoLineBreaks, " \t", indented);
    for (int blanks = 1; blanks < 20; ++blanks) on(gap, indented + blanks - 1, " \t", indented + blanks);
});

static constexpr int maxDigits = 16;

// A run of digits, the first of which was taken already, in the parts from `first` on.
static void digits(JsonLexer& number, int first, int count) {
    for (int digit = 0; digit < count; ++digit) {
        number.parts[size_t(first + digit)].mayEnd = true;
        if (digit + 1 < count) on(number, first + digit, '0', '9', first + digit + 1);
    }
}

enum { numberStart, minus, zero, whole };

static void wholeNumber(JsonLexer& number) {
    on(number, numberStart, "-", minus);
    for (int from : {numberStart, minus}) {
        on(number, from, "0", zero);
        on(number, from, '1', '9', whole);
    }
    number.parts[zero].mayEnd = true;
    digits(number, whole, maxDigits);
}

const JsonLexer JsonLexer::integer = lexer(whole + maxDigits, wholeNumber);

const JsonLexer JsonLexer::number = lexer(whole + 2 * maxDigits + 6, [](JsonLexer& number) {
    enum {
        point = whole + maxDigits,
        fraction,
        exponent = fraction + maxDigits,
        exponentSign,
        exponentZero,
        exponentDigits,
    };
    wholeNumber(number);
    for (int from = zero; from < whole + maxDigits; ++from) on(number, from, ".", point);
    on(number, point, '0', '9', fraction);
    digits(number, fraction, maxDigits);
    for (int from = zero; from < exponent; ++from) {
        if (from != point) on(number, from, "eE", exponent);
    }
    on(number, exponent, "+-", exponentSign);
    for (int from : {exponent, exponentSign}) {
        on(number, from, "0", exponentZero);
        on(number, from, '1', '9', exponentDigits);
    }
    number.parts[exponentZero].mayEnd = true;
    digits(number, exponentDigits, 2);
});

// From the schema to nodes, from the end of the text to its beginning: each part is built in front of what
// follows it. What no value satisfies is `nothing`, and so is everything that cannot do without it.
class JsonAutomatonBuilder {
public:
    explicit JsonAutomatonBuilder(JsonAutomaton& automaton)
        : m_automaton(automaton), m_nodes(automaton.m_nodes) {
        m_nodes.resize(2);
    }

    using Index = JsonAutomaton::Index;
    static constexpr Index nothing = JsonAutomaton::nothing;

    Index value(const JsonValue& schema, Index then) {
        if (!schema.object()) throw unknown("a schema that is no object");
        rejectUnknownKeys(*schema.object());
        if (const auto* choices = schema["anyOf"].array()) {
            Index any = nothing;
            for (const auto& choice : *choices) any = either(any, value(choice, then));
            return any;
        }
        if (const auto* allowed = schema["enum"].array()) {
            Index any = nothing;
            for (const auto& one : *allowed) any = either(any, bytes(one.toJson(), then));
            return any;
        }
        auto type = schema["type"].stringValue().value_or("");
        if (type == "string") return byte('"', lexer(JsonLexer::text, byte('"', then)));
        if (type == "integer") return lexer(JsonLexer::integer, then);
        if (type == "number") return lexer(JsonLexer::number, then);
        if (type == "boolean") return either(bytes("true", then), bytes("false", then));
        if (type == "array") return array(schema["items"], then);
        if (type == "object") return object(schema, then);
        throw unknown("the type \"" + type + "\"");
    }

private:
    static Error unknown(const QString& what) {
        return Error("guided decoding", 0,
                     "The reply's schema has " + what + ", which we cannot hold it to.");
    }

    // A rule that we overlooked would let replies through that are not valid.
    static void rejectUnknownKeys(const JsonObject& schema) {
        static const std::set<QString> known = {"type",     "description", "title",
                                                "anyOf",    "enum",        "items",
                                                "required", "properties",  "additionalProperties"};
        for (const auto& entry : schema) {
            if (!known.contains(entry.key)) throw unknown("\"" + entry.key + "\"");
        }
    }

    Index add(JsonAutomaton::Node node) {
        if (m_nodes.size() >> 24) throw unknown("too many parts");
        m_nodes.push_back(node);
        return Index(m_nodes.size() - 1);
    }

    Index byte(char byte, Index then, Index otherwise = nothing) {
        if (!then) return otherwise;
        int toEnd = m_nodes[then].toEnd + 1;
        if (otherwise) toEnd = std::min(toEnd, m_nodes[otherwise].toEnd);
        return add({.byte = uint8_t(byte), .then = then, .otherwise = otherwise, .toEnd = toEnd});
    }

    Index bytes(const QByteArray& text, Index then) {
        for (auto last = text.crbegin(); last != text.crend(); ++last) then = byte(*last, then);
        return then;
    }

    Index lexer(const JsonLexer& lexer, Index then) {
        if (!then) return nothing;
        return add({.lexer = &lexer, .then = then, .toEnd = m_nodes[then].toEnd + lexer.parts[0].toEnd});
    }
    Index gap(Index then) { return lexer(JsonLexer::gap, then); }

    Index array(const JsonValue& items, Index then) {
        Index close = byte(']', then);
        // After an item: another one, or the end. Where the comma leads is known once the item is built.
        Index more = byte(',', close, gap(close));
        Index item = value(items, more);
        if (item) m_nodes[more].then = gap(item);
        return byte('[', gap(either(close, item)));
    }

    Index object(const JsonValue& schema, Index then) {
        const auto* properties = schema["properties"].object();
        if (!properties) throw unknown("an object without properties");
        std::set<QString> required;
        if (const auto* names = schema["required"].array()) {
            for (const auto& name : *names) required.insert(name.stringValue().value_or(""));
        }
        Index close = byte('}', then);
        // From the last property to the first: what may follow once those before it are written or left out.
        Index names = nothing, after = gap(close);
        bool mayClose = true;
        for (auto property = std::make_reverse_iterator(properties->end()),
                  first = std::make_reverse_iterator(properties->begin());
             property != first; ++property) {
            Index written =
                bytes(jsonQuoted(property->key).toUtf8(), gap(byte(':', gap(value(property->value, after)))));
            bool optional = !required.contains(property->key);
            names = optional ? either(written, names) : written;
            mayClose = mayClose && optional;
            after = byte(',', gap(names), mayClose ? gap(close) : nothing);
        }
        return byte('{', gap(either(names, mayClose ? close : nothing)));
    }

    // What fits one or the other. Where both begin alike they are one, up to where they differ.
    Index either(Index a, Index b, int depth = 0) {
        if (!a || a == b) return b;
        if (!b) return a;
        if (a == JsonAutomaton::end || b == JsonAutomaton::end) throw unknown("choices of open length");
        if (depth > 2000) throw unknown("choices that do not differ soon enough");
        if (m_nodes[a].lexer) std::swap(a, b);
        auto first = m_nodes[a], second = m_nodes[b];
        if (first.lexer) {
            if (first.lexer != second.lexer) throw unknown("choices that cannot be told apart");
            return lexer(*first.lexer, either(first.then, second.then, depth + 1));
        }
        auto [same, others] = without(b, first.byte);
        return byte(char(first.byte), either(first.then, same, depth + 1),
                    either(first.otherwise, others, depth + 1));
    }

    // Where the byte leads from a node, and the node without that way.
    std::pair<Index, Index> without(Index node, uint8_t taken) {
        if (!node) return {nothing, nothing};
        auto at = m_nodes[node];
        if (at.lexer) {
            if (m_automaton.step(node << 8, taken)) throw unknown("choices that cannot be told apart");
            return {nothing, node};
        }
        if (at.byte == taken) return {at.then, at.otherwise};
        auto [same, others] = without(at.otherwise, taken);
        return {same, byte(char(at.byte), at.then, others)};
    }

    JsonAutomaton& m_automaton;
    std::vector<JsonAutomaton::Node>& m_nodes;
};

JsonAutomaton::JsonAutomaton(const QString& schema) {
    auto json = JsonValue::parse(schema.toUtf8());
    if (!json) throw Error("guided decoding", 0, "The reply's schema is not JSON.");
    m_start = JsonAutomatonBuilder(*this).value(*json, end);
    if (!m_start) throw Error("guided decoding", 0, "No reply can satisfy its schema.");
}

} // namespace orvane

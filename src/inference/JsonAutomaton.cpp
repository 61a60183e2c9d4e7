/*
 * Turns a JSON schema into a graph of nodes that is followed byte by byte. The constructor parses
 * the schema and has the builder add the nodes, starting from `end`. A node either expects one
 * byte, with `otherwise` as the alternative, or hands over to a lexer for texts, numbers and white
 * space. Choices are merged while building, so that the next byte settles which branch is taken;
 * schemas for which this fails end in an Error. `onlyWay` reads the finished graph.
 */
#include "inference/JsonAutomaton.h"

#include "base/JsonValue.h"

#include <algorithm>
#include <set>

namespace orvane {

// Builds the nodes from the end of the text to its beginning, as each part must know what follows it. A schema that no
// value satisfies becomes `nothing`, and so does everything that requires it.
class JsonAutomatonBuilder {
public:
    explicit JsonAutomatonBuilder(JsonAutomaton& automaton)
        : m_automaton(automaton), m_nodes(automaton.m_nodes) {
        // Sets aside the nodes for `nothing` and `end`, so that added nodes start at 2.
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

    // Ignoring an unknown rule would let invalid replies through.
    static void rejectUnknownKeys(const JsonObject& schema) {
        static const std::set<QString> known = {"type",     "description", "title",
                                                "anyOf",    "enum",        "items",
                                                "required", "properties",  "additionalProperties"};
        for (const auto& entry : schema) {
            if (!known.contains(entry.key)) throw unknown("\"" + entry.key + "\"");
        }
    }

    Index add(JsonAutomaton::Node node) {
        // A state is the node's index shifted left by 8 bits, with the lexer's part below it. This
        // keeps indexes under 2^24, so that a state fits into 32 bits.
        if (m_nodes.size() >> 24) throw unknown("too many parts");
        m_nodes.push_back(node);
        return Index(m_nodes.size() - 1);
    }

    Index byte(char byte, Index then, Index otherwise = nothing) {
        // A branch that leads nowhere is dropped here, which is how an unsatisfiable part spreads
        // to all that requires it. `toEnd` is the fewest bytes to the end over both branches.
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
        // Nodes point to the lexer, and `either` and `onlyWay` compare these addresses, so each
        // kind must remain one object that outlives the automaton.
        return add({.lexer = &lexer, .then = then, .toEnd = m_nodes[then].toEnd + lexer.parts[0].toEnd});
    }
    Index gap(Index then) { return lexer(JsonLexer::gap, then); }

    Index array(const JsonValue& items, Index then) {
        Index close = byte(']', then);
        // After an item comes another one or the end. The comma gets its target once the item is built.
        Index more = byte(',', close, gap(close));
        Index item = value(items, more);
        // Until now the comma led to `close`, because `byte` would have dropped a branch without a
        // target. `toEnd` needs no update: the way through the comma comes back to this node, so
        // it is never the shortest. Without a possible item, only the empty list remains.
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
        // From the last property to the first. `names` holds the properties that may come next.
        Index names = nothing, after = gap(close);
        bool mayClose = true;
        for (auto property = std::make_reverse_iterator(properties->end()),
                  first = std::make_reverse_iterator(properties->begin());
             property != first; ++property) {
            Index written =
                bytes(jsonQuoted(property->key).toUtf8(), gap(byte(':', gap(value(property->value, after)))));
            bool optional = !required.contains(property->key);
            // Properties come in the schema's order, and only optional ones can be skipped. With
            // `a` required and `b` optional, `b` is built first and may be left out; then `a`
            // replaces `names` and clears `mayClose`. So `a` alone or `a,b` fits, but neither `{}`
            // nor `b,a`.
            names = optional ? either(written, names) : written;
            mayClose = mayClose && optional;
            after = byte(',', gap(names), mayClose ? gap(close) : nothing);
        }
        return byte('{', gap(either(names, mayClose ? close : nothing)));
    }

    // Accepts what either node accepts. Their common beginning is merged.
    Index either(Index a, Index b, int depth = 0) {
        if (!a || a == b) return b;
        if (!b) return a;
        // One choice ends where the other goes on, as with an enum of 1 and 12 at the top level:
        // nothing after the 1 would tell that the reply is whole.
        if (a == JsonAutomaton::end || b == JsonAutomaton::end) throw unknown("choices of open length");
        // Lists loop back through their commas, so merging two of them with like items would never
        // end.
        if (depth > 2000) throw unknown("choices that do not differ soon enough");
        if (m_nodes[a].lexer) std::swap(a, b);
        // Copies, not references: adding nodes can move the vector's memory.
        auto first = m_nodes[a], second = m_nodes[b];
        if (first.lexer) {
            if (first.lexer != second.lexer) throw unknown("choices that cannot be told apart");
            return lexer(*first.lexer, either(first.then, second.then, depth + 1));
        }
        // For "cat" and "car" the quote, `c` and `a` are merged one by one; then `t` gets `r` as
        // its `otherwise`. The result is made of new nodes, as others may still lead to the old
        // ones.
        auto [same, others] = without(b, first.byte);
        return byte(char(first.byte), either(first.then, same, depth + 1),
                    either(first.otherwise, others, depth + 1));
    }

    // The node to which `taken` leads, and the given node without that branch.
    std::pair<Index, Index> without(Index node, uint8_t taken) {
        if (!node) return {nothing, nothing};
        auto at = m_nodes[node];
        if (at.lexer) {
            // A lexer that takes the same byte, such as a number beside an enum with 1, would
            // leave two ways open at once. Stepping works during building because `m_nodes` is the
            // automaton's own vector.
            if (m_automaton.step(node << 8, taken)) throw unknown("choices that cannot be told apart");
            return {nothing, node};
        }
        if (at.byte == taken) return {at.then, at.otherwise};
        // Rebuilds the chain up to the branch: taking `f` out of `t`, `f`, `n` returns the target
        // of `f` and a new chain `t`, `n`.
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

std::optional<JsonAutomaton::OnlyWay> JsonAutomaton::onlyWay(State state) const {
    bool mayBeBlank = false;
    while (m_nodes[state >> 8].lexer == &JsonLexer::gap) {
        // Part 0 is where a gap is entered, so only there does the caller still choose the white
        // space.
        mayBeBlank = part(state) == 0;
        state = after(state);
    }
    const Node& node = m_nodes[state >> 8];
    // A lexer leaves the next byte open: after a digit, another may follow. Without `then` there
    // is nothing to continue with, and `otherwise` means a choice.
    if (node.lexer || !node.then || node.otherwise) return {};
    return OnlyWay{char(node.byte), mayBeBlank};
}

} // namespace orvane

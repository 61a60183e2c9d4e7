// All texts that are valid JSON for a schema, as an automaton over bytes: one step a byte, no backtracking,
// no memory but the state. Immutable once made; any thread.
//
// It knows what tools' parameters and our own prompts use: objects with their properties in order, some of
// them optional, arrays, enumerations, texts, numbers, booleans, and a choice (anyOf) between these.
#pragma once

#include "base/Error.h"
#include "inference/JsonLexer.h"

#include <optional>

namespace orvane {

class JsonAutomaton {
public:
    // The current node, and the part of its lexer in the lowest byte.
    using State = uint32_t;
    static constexpr State dead = 0;

    // Throws an Error when no value satisfies the schema, when it uses something unsupported, or when its choices
    // cannot be told apart from left to right.
    explicit JsonAutomaton(const QString& schema);

    State start() const { return m_start << 8; }
    // `dead` when the byte does not fit.
    State step(State state, uint8_t byte) const {
        uint32_t node = state >> 8;
        uint8_t part = uint8_t(state);
        while (node) {
            const Node& at = m_nodes[node];
            if (at.lexer) {
                const auto& here = at.lexer->parts[part];
                if (here.next[byte] != JsonLexer::none) return node << 8 | here.next[byte];
                if (!here.mayEnd) return dead;
                node = at.then;
                part = 0;
            } else if (at.byte == byte) {
                return at.then << 8;
            } else {
                node = at.otherwise;
            }
        }
        return dead;
    }
    // The value is whole, and nothing can follow.
    bool isEnd(State state) const { return state == end << 8; }
    // The fewest bytes that make the value whole.
    int toEnd(State state) const {
        const Node& node = m_nodes[state >> 8];
        return node.lexer ? node.lexer->parts[part(state)].toEnd + m_nodes[node.then].toEnd : node.toEnd;
    }

    // The next byte, if there is only one choice apart from white space. Nothing at the end of the value.
    struct OnlyWay {
        char byte;
        // White space may come before it.
        bool afterBlanks;
    };
    std::optional<OnlyWay> onlyWay(State state) const;

    // Whether the state is inside a text. If so, `part` says where, and `after` expects the closing quotation mark.
    bool isInText(State state) const { return m_nodes[state >> 8].lexer == &JsonLexer::text; }
    // Between two characters, where the text may end.
    bool mayLeaveText(State state) const {
        return isInText(state) && JsonLexer::text.parts[part(state)].mayEnd;
    }
    static uint8_t part(State state) { return uint8_t(state); }
    State after(State state) const { return m_nodes[state >> 8].then << 8; }

private:
    using Index = uint32_t;
    static constexpr Index nothing = 0, end = 1;

    // Either a lexer, followed by `then`; or one byte that leads to `then`, with its alternatives in `otherwise`.
    struct Node {
        const JsonLexer* lexer = nullptr;
        uint8_t byte = 0;
        Index then = nothing;
        Index otherwise = nothing;
        int toEnd = 0;
    };

    friend class JsonAutomatonBuilder;
    std::vector<Node> m_nodes;
    Index m_start = nothing;
};

} // namespace orvane

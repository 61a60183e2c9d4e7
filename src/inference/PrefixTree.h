// Tokens by the bytes that they stand for, so that what holds for a beginning is decided once for all tokens
// that share it.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace orvane {

class PrefixTree {
public:
    struct Entry {
        std::string_view bytes;
        int token;
    };

    PrefixTree() = default;
    // Entries without bytes are left out.
    explicit PrefixTree(std::vector<Entry> entries);

    // Follows the bytes of every token at once. `step(state, byte)` gives the next state; a state that is
    // false ends the branch. `found(token, state)` is called for each token that is followed to its end.
    template <class State, class Step, class Found>
    void walk(State start, Step step, Found found) const {
        std::vector<State> path(m_depth + 1);
        path[0] = start;
        for (uint32_t at = 0, count = uint32_t(m_nodes.size()); at < count;) {
            const Node& node = m_nodes[at];
            State state = step(path[node.depth], node.byte);
            if (!state) {
                at = node.next;
                continue;
            }
            path[node.depth + 1] = state;
            for (uint32_t token = node.firstToken; token < node.lastToken; ++token)
                found(m_tokens[token], state);
            ++at;
        }
    }

private:
    // In the order of their bytes: a node's children stand right behind it.
    struct Node {
        // The first node that is no descendant.
        uint32_t next;
        uint32_t firstToken, lastToken;
        uint16_t depth;
        uint8_t byte;
    };
    std::vector<Node> m_nodes;
    std::vector<int> m_tokens;
    size_t m_depth = 0;
};

} // namespace orvane

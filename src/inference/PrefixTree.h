// A tree of tokens by their bytes, so that a common beginning is checked once for all tokens that share it.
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
    void walk(State start, const Step& step, const Found& found) const {
        if (!m_tokens.empty()) walkFrom(0, start, step, found);
    }

    // The length of the longest token with which `bytes` begins; 0 when there is none.
    size_t longest(std::string_view bytes) const;

private:
    template <class State, class Step, class Found>
    void walkFrom(uint32_t node, State state, const Step& step, const Found& found) const {
        for (uint32_t child = m_firstChild[node]; child < m_firstChild[node + 1]; ++child) {
            State next = step(state, m_byte[child]);
            if (!next) continue;
            for (uint32_t at = m_firstToken[child]; at < m_firstToken[child + 1]; ++at)
                found(m_tokens[at], next);
            walkFrom(child, next, step, found);
        }
    }

    // Breadth first, so that the children of a node are neighbours: the model's work evicts the tree from the
    // processor's cache each time, so the less of it is touched, the better. A node's children and tokens end where the
    // next node's begin.
    std::vector<uint8_t> m_byte;
    std::vector<uint32_t> m_firstChild;
    std::vector<uint32_t> m_firstToken;
    std::vector<int> m_tokens;
};

} // namespace orvane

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
    void walk(State start, const Step& step, const Found& found) const {
        if (!m_tokens.empty()) walkFrom(0, start, step, found);
    }

    // How many of the bytes the longest token has with which they begin; 0 when there is none.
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

    // The root first, then level by level, so that all children of a node stand side by side: the model's work
    // has driven the tree out of the processor's cache each time, and what counts is how much of it is touched.
    // A node's children and tokens end where those of the next one begin.
    std::vector<uint8_t> m_byte;
    std::vector<uint32_t> m_firstChild;
    std::vector<uint32_t> m_firstToken;
    std::vector<int> m_tokens;
};

} // namespace orvane

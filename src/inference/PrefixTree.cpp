/*
 * Builds a byte tree over tokens as flat arrays and finds in it the longest token that begins a
 * text. The constructor sorts the entries and splits them, level by level, into ranges that share
 * their first bytes. Lookups descend from node 0, the root.
 */
#include "inference/PrefixTree.h"

#include <algorithm>

namespace orvane {

PrefixTree::PrefixTree(std::vector<Entry> entries) {
    std::erase_if(entries, [](const Entry& entry) { return entry.bytes.empty(); });
    std::sort(entries.begin(), entries.end(),
              [](const Entry& a, const Entry& b) { return a.bytes < b.bytes; });
    m_tokens.reserve(entries.size());

    // For each node the entries that begin with its bytes.
    struct Range {
        uint32_t first, last;
    };
    std::vector<Range> nodes{{0, uint32_t(entries.size())}};
    m_byte.push_back(0);
    size_t depth = 0, nextLevel = 1;
    for (size_t node = 0; node < nodes.size(); ++node) {
        // For "a", "b" and "ab", nextLevel goes from 1 to 3: nodes 1 and 2 have depth 1, node 3
        // has depth 2.
        if (node == nextLevel) {
            ++depth;
            nextLevel = nodes.size();
        }
        auto [first, last] = nodes[node];
        m_firstChild.push_back(uint32_t(nodes.size()));
        m_firstToken.push_back(uint32_t(m_tokens.size()));
        // In sorted order, tokens that end here precede the longer ones.
        for (; first < last && entries[first].bytes.size() == depth; ++first)
            m_tokens.push_back(entries[first].token);
        while (first < last) {
            char byte = entries[first].bytes[depth];
            uint32_t from = first;
            while (first < last && entries[first].bytes[depth] == byte) ++first;
            m_byte.push_back(uint8_t(byte));
            nodes.push_back({from, first});
        }
    }
    // Closes the last node, since readers look up node + 1.
    m_firstChild.push_back(uint32_t(nodes.size()));
    m_firstToken.push_back(uint32_t(m_tokens.size()));
}

size_t PrefixTree::longest(std::string_view bytes) const {
    size_t found = 0;
    uint32_t node = 0;
    for (size_t at = 0; at < bytes.size() && !m_tokens.empty(); ++at) {
        auto end = m_byte.begin() + m_firstChild[node + 1];
        // Works because string_view orders bytes as unsigned, so siblings ascend as uint8_t.
        auto child = std::lower_bound(m_byte.begin() + m_firstChild[node], end, uint8_t(bytes[at]));
        if (child == end || *child != uint8_t(bytes[at])) break;
        node = uint32_t(child - m_byte.begin());
        // With tokens "a" and "abc", the bytes "abd" give 1.
        if (m_firstToken[node] != m_firstToken[node + 1]) found = at + 1;
    }
    return found;
}

} // namespace orvane

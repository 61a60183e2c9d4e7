#include "inference/PrefixTree.h"

#include <algorithm>

namespace orvane {

PrefixTree::PrefixTree(std::vector<Entry> entries) {
    std::erase_if(entries, [](const Entry& entry) { return entry.bytes.empty(); });
    std::sort(entries.begin(), entries.end(),
              [](const Entry& a, const Entry& b) { return a.bytes < b.bytes; });
    m_tokens.reserve(entries.size());

    // The nodes from the root to the last one added.
    std::vector<uint32_t> path;
    auto closeFrom = [&](size_t depth) {
        for (; path.size() > depth; path.pop_back()) m_nodes[path.back()].next = uint32_t(m_nodes.size());
    };
    std::string_view last;
    for (const auto& entry : entries) {
        auto shared =
            size_t(std::mismatch(last.begin(), last.end(), entry.bytes.begin(), entry.bytes.end()).first
                   - last.begin());
        closeFrom(shared);
        auto token = uint32_t(m_tokens.size());
        for (size_t depth = shared; depth < entry.bytes.size(); ++depth) {
            path.push_back(uint32_t(m_nodes.size()));
            m_nodes.push_back({0, token, token, uint16_t(depth), uint8_t(entry.bytes[depth])});
        }
        m_tokens.push_back(entry.token);
        m_nodes[path.back()].lastToken = token + 1;
        m_depth = std::max(m_depth, entry.bytes.size());
        last = entry.bytes;
    }
    closeFrom(0);
}

} // namespace orvane

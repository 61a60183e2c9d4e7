// A set of a model's tokens, one bit each.
#pragma once

#include <cstdint>
#include <vector>

namespace orvane {

class TokenSet {
public:
    explicit TokenSet(int tokens = 0) : m_words(size_t(tokens + 63) / 64) {}

    void add(int token) { m_words[size_t(token) / 64] |= uint64_t(1) << token % 64; }
    bool contains(int token) const { return m_words[size_t(token) / 64] >> token % 64 & 1; }
    const std::vector<uint64_t>& words() const { return m_words; }

private:
    std::vector<uint64_t> m_words;
};

} // namespace orvane

// How likely each token is, a quarter of a million numbers for each one that is written. They are looked at in blocks,
// and one by one only where it matters.
#pragma once

#include <algorithm>
#include <span>

namespace orvane::Logits {

constexpr size_t blockSize = 64;

inline std::span<const float> block(std::span<const float> logits, size_t index) {
    size_t first = index * blockSize;
    return logits.subspan(first, std::min(blockSize, logits.size() - first));
}

inline float highest(std::span<const float> block) {
    if (block.size() < blockSize) return *std::max_element(block.begin(), block.end());
    // Several at a time.
    float lanes[16];
    std::copy_n(block.data(), 16, lanes);
    for (size_t row = 16; row < blockSize; row += 16) {
        for (size_t lane = 0; lane < 16; ++lane) lanes[lane] = std::max(lanes[lane], block[row + lane]);
    }
    return *std::max_element(lanes, lanes + 16);
}

} // namespace orvane::Logits

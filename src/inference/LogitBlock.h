// A model gives a quarter of a million logits at each step. They are looked at in blocks, and one by one only
// where it matters.
#pragma once

#include <algorithm>
#include <span>

namespace orvane {

struct LogitBlock {
    static constexpr size_t size = 64;

    // The highest of a block, several at a time; the last block may be shorter.
    static float highest(std::span<const float> block) {
        if (block.size() < size) return *std::max_element(block.begin(), block.end());
        float lanes[16];
        std::copy_n(block.data(), 16, lanes);
        for (size_t row = 16; row < size; row += 16) {
            for (size_t lane = 0; lane < 16; ++lane) lanes[lane] = std::max(lanes[lane], block[row + lane]);
        }
        return *std::max_element(lanes, lanes + 16);
    }
};

} // namespace orvane

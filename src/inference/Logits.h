// Logits: how likely each token is to come next, a quarter of a million numbers. Searched in blocks, to save time.
#pragma once

#include "base/Error.h"

#include <algorithm>
#include <limits>
#include <span>

namespace orvane {

// The model computes values that are not numbers, for instance because some of its weights were overwritten.
class DamagedModel : public Error {
public:
    explicit DamagedModel(const QString& name = "in use")
        : Error("model runtime", 0, "The model " + name + " is damaged.") {}
};

namespace Logits {

constexpr size_t blockSize = 64;

inline std::span<const float> block(std::span<const float> logits, size_t index) {
    size_t first = index * blockSize;
    return logits.subspan(first, std::min(blockSize, logits.size() - first));
}

// Throws a DamagedModel for NaN and infinity. Minus infinity is fine: that token cannot come.
inline float checked(float logit) {
    if (!(logit <= std::numeric_limits<float>::max())) throw DamagedModel();
    return logit;
}

inline float highest(std::span<const float> block) {
    constexpr float least = std::numeric_limits<float>::lowest();
    if (block.size() < blockSize) {
        float highest = least;
        for (float logit : block) highest = std::max(highest, checked(logit));
        return highest;
    }
    // Sixteen at a time. NaN and infinity times 0 give NaN, which spoils the sum.
    float lanes[16], sums[16] = {};
    std::fill_n(lanes, 16, least);
    for (size_t row = 0; row < blockSize; row += 16) {
        for (size_t lane = 0; lane < 16; ++lane) {
            float logit = block[row + lane] < least ? least : block[row + lane];
            lanes[lane] = std::max(lanes[lane], logit);
            sums[lane] += logit * 0;
        }
    }
    float sum = 0;
    for (float lane : sums) sum += lane;
    return checked(*std::max_element(lanes, lanes + 16) + sum);
}

} // namespace Logits

} // namespace orvane

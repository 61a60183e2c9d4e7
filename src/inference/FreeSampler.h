// Chooses the tokens of a reply that follows no schema, by the model's logits alone.
#pragma once

#include <random>
#include <span>
#include <vector>

namespace orvane {

class FreeSampler {
public:
    // At a temperature of up to 0.01 the most likely token wins each time.
    explicit FreeSampler(double temperature, uint64_t seed = std::random_device()());

    int next(std::span<const float> logits);

private:
    double m_temperature;
    std::mt19937_64 m_random;
    std::vector<float> m_highest;
};

} // namespace orvane

/*
 * Draws a token at random, weighted by logit and temperature, or takes the best one at temperature
 * 0. A first pass finds the highest logit of each block, so that the second can skip blocks
 * without a likely token.
 */
#include "inference/FreeSampler.h"

#include "inference/Logits.h"

#include <algorithm>
#include <cmath>

namespace orvane {

FreeSampler::FreeSampler(double temperature, uint64_t seed)
    : m_temperature(temperature > 0.01 ? temperature : 0), m_random(seed) {}

int FreeSampler::next(std::span<const float> logits) {
    m_highest.clear();
    for (size_t block = 0; block * Logits::blockSize < logits.size(); ++block) {
        m_highest.push_back(Logits::highest(Logits::block(logits, block)));
    }
    float best = *std::max_element(m_highest.begin(), m_highest.end());
    if (best == std::numeric_limits<float>::lowest()) throw DamagedModel();

    // Leave out tokens below e^-25 of the best one's probability: they are practically never drawn.
    float least = best - float(25 * m_temperature);
    std::vector<std::pair<double, int>> chances;
    double sum = 0;
    for (size_t block = 0; block < m_highest.size(); ++block) {
        if (m_highest[block] < least) continue;
        int token = int(block * Logits::blockSize);
        for (float logit : Logits::block(logits, block)) {
            // At temperature 0 `least` equals `best`, so the first token with the highest logit
            // wins and nothing is divided by 0.
            if (logit >= least && m_temperature == 0) return token;
            if (logit >= least)
                chances.push_back({sum += std::exp(double(logit - best) / m_temperature), token});
            ++token;
        }
    }
    double drawn = std::uniform_real_distribution(0.0, sum)(m_random);
    // The entries hold running sums: weights 1 and 0.5 give 1 and 1.5, so 1.2 draws the second
    // token. The search stops before the last entry, which thus also serves a `drawn` that
    // rounding lifts to the sum.
    return std::upper_bound(chances.begin(), chances.end() - 1, std::pair(drawn, 0))->second;
}

} // namespace orvane

#include "inference/FreeSampler.h"

#include "inference/LogitBlock.h"

#include <algorithm>
#include <cmath>

namespace orvane {

FreeSampler::FreeSampler(double temperature, uint64_t seed)
    : m_temperature(temperature > 0.01 ? temperature : 0), m_random(seed) {}

static constexpr size_t blockSize = LogitBlock::size;

int FreeSampler::next(std::span<const float> logits) {
    m_highest.clear();
    for (size_t from = 0; from < logits.size(); from += blockSize) {
        m_highest.push_back(
            LogitBlock::highest(logits.subspan(from, std::min(blockSize, logits.size() - from))));
    }
    float best = *std::max_element(m_highest.begin(), m_highest.end());

    // The tokens that stand a chance against the best one: below e^-25 of its probability there is none.
    float least = best - float(25 * m_temperature);
    std::vector<std::pair<double, int>> chances;
    double sum = 0;
    for (size_t block = 0; block < m_highest.size(); ++block) {
        if (m_highest[block] < least) continue;
        for (size_t token = block * blockSize; token < std::min((block + 1) * blockSize, logits.size());
             ++token) {
            if (logits[token] < least) continue;
            if (m_temperature == 0) return int(token);
            sum += std::exp(double(logits[token] - best) / m_temperature);
            chances.push_back({sum, int(token)});
        }
    }
    double drawn = std::uniform_real_distribution(0.0, sum)(m_random);
    return std::upper_bound(chances.begin(), chances.end() - 1, std::pair(drawn, 0))->second;
}

} // namespace orvane

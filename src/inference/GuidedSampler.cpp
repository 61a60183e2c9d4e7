#include "inference/GuidedSampler.h"

#include "inference/Logits.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

namespace orvane {

using Logits::blockSize;

// With this few tokens left, closing a text becomes more likely, so that it ends after a sentence and not in a word.
static constexpr int completionReserve = 64;
static constexpr float closingBias = 3;
// A confused model writes white space forever, so only this many tokens of it may follow each other.
static constexpr int maxBlanksInARow = 3;

GuidedSampler::GuidedSampler(GrammarConstraint constraint, double temperature, uint64_t seed)
    : m_constraint(std::move(constraint)), m_temperature(temperature), m_random(seed) {}

int GuidedSampler::next(std::span<const float> logits, int tokensLeft) {
    int token;
    if (m_ending.empty()) {
        bool nearEnd = tokensLeft <= completionReserve && m_constraint.isInText();
        token = choose(logits, nearEnd ? closingBias : 0);
        // Without the bias the model would have continued the text.
        if (nearEnd && !m_constraint.mask().shared->contains(token)) m_wasCut |= choose(logits, 0) != token;
        if (!m_constraint.canEndAfter(token, tokensLeft)) {
            m_wasCut = true;
            m_ending = m_constraint.ending();
            std::reverse(m_ending.begin(), m_ending.end());
        }
    }
    if (!m_ending.empty()) {
        token = m_ending.back();
        m_ending.pop_back();
    }
    m_blanksInARow = m_constraint.vocabulary().blanks().contains(token) ? m_blanksInARow + 1 : 0;
    m_constraint.accept(token);
    return token;
}

int GuidedSampler::choose(std::span<const float> logits, float closing) {
    const TokenMask& mask = m_constraint.mask();
    const TokenSet& blanks = m_constraint.vocabulary().blanks();
    bool withoutBlanks = m_blanksInARow >= maxBlanksInARow;

    struct Candidate {
        int token;
        float logit;
    };
    Candidate best{-1, -std::numeric_limits<float>::infinity()};
    std::vector<Candidate> listed;
    for (int token : mask.others) {
        if (withoutBlanks && blanks.contains(token)) continue;
        listed.push_back({token, Logits::checked(logits[size_t(token)]) + closing});
        if (listed.back().logit > best.logit) best = listed.back();
    }

    auto allowedIn = [&](size_t block) {
        uint64_t allowed = mask.shared->words()[block];
        return withoutBlanks ? allowed & ~blanks.words()[block] : allowed;
    };
    // An upper bound for the logits of the allowed tokens in each block.
    std::vector<float> highest(mask.shared ? mask.shared->words().size() : 0);
    for (size_t block = 0; block < highest.size(); ++block) {
        size_t first = block * blockSize;
        highest[block] = Logits::highest(Logits::block(logits, block));
        if (highest[block] <= best.logit) continue;
        highest[block] = -std::numeric_limits<float>::infinity();
        for (uint64_t allowed = allowedIn(block); allowed; allowed &= allowed - 1) {
            size_t token = first + size_t(std::countr_zero(allowed));
            highest[block] = std::max(highest[block], logits[token]);
            if (logits[token] > best.logit) best = {int(token), logits[token]};
        }
    }
    if (best.token < 0)
        throw Error("guided decoding", 0, "The model gives no chance to any token that fits.");
    if (m_temperature <= 0.01) return best.token;

    // Rejection sampling, which avoids computing every token's probability: each token of a block is drawn as if it
    // were as likely as the block's highest, and then accepted in proportion to its own probability.
    auto weight = [&](float logit) { return std::exp(double(logit - best.logit) / m_temperature); };
    std::vector<double> reach;
    double sum = 0;
    for (const auto& candidate : listed) reach.push_back(sum += weight(candidate.logit));
    for (float logit : highest) reach.push_back(sum += double(blockSize) * weight(logit));
    while (true) {
        double drawn = std::uniform_real_distribution(0.0, sum)(m_random);
        auto at = size_t(std::upper_bound(reach.begin(), reach.end() - 1, drawn) - reach.begin());
        if (at < listed.size()) return listed[at].token;
        size_t block = at - listed.size();
        double likeliest = weight(highest[block]);
        double place = (reach[at] - drawn) / likeliest;
        auto inBlock = std::min(size_t(place), blockSize - 1);
        size_t token = block * blockSize + inBlock;
        if (!(allowedIn(block) >> inBlock & 1)) continue;
        if (place - double(inBlock) < weight(logits[token]) / likeliest) return int(token);
    }
}

} // namespace orvane

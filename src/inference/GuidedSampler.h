// Chooses the tokens of a guided reply: by the model's logits where the schema leaves a choice, and such that
// the reply is whole before its budget is used up.
//
//     GuidedSampler sampler(constraint, temperature);
//     for (int tokensLeft = budget; !sampler.isComplete(); --tokensLeft) {
//         int token = sampler.next(cache.logits(), tokensLeft);
//         cache.read({&token, 1}, stop);
//         sampler.prepare();                                  // while a graphics processor still reads
//     }
#pragma once

#include "inference/GrammarConstraint.h"

#include <random>
#include <span>

namespace orvane {

class GuidedSampler {
public:
    // At a temperature of up to 0.01 the most likely token wins each time.
    GuidedSampler(GrammarConstraint constraint, double temperature, uint64_t seed = std::random_device()());

    bool isComplete() const { return m_constraint.isComplete(); }
    // The reply was closed early because its budget ran out.
    bool wasCut() const { return m_wasCut; }
    const GrammarConstraint& constraint() const { return m_constraint; }
    // Computes which tokens are allowed next, so that `next` is quick.
    void prepare() { m_constraint.mask(); }
    // The reply's next token. `tokensLeft` counts it and all that may follow. When these are only just enough to
    // complete the reply, the logits no longer count.
    int next(std::span<const float> logits, int tokensLeft);

private:
    // `closing`: by how much the tokens that end a text are preferred.
    int choose(std::span<const float> logits, float closing);

    GrammarConstraint m_constraint;
    double m_temperature;
    std::mt19937_64 m_random;
    int m_blanksInARow = 0;
    // The tokens that complete the reply once no others fit, last token first.
    std::vector<int> m_ending;
    bool m_wasCut = false;
};

} // namespace orvane

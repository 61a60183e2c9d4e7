// Guided decoding: which tokens may come next so that the reply follows a JSON schema. One constraint belongs
// to one reply; copies go on independently and share what was computed. One thread at a time for each.
//
//     GrammarConstraint constraint = cache.constraint(modelId, schema, vocabulary);
//     while (!constraint.isComplete()) {
//         runtime.evaluate(token);
//         const TokenMask& mask = constraint.mask();        // while the model still evaluates
//         token = pick(runtime.logits(), mask);
//         constraint.accept(token);
//     }
#pragma once

#include "inference/Vocabulary.h"

#include <QString>

#include <memory>
#include <optional>
#include <span>

namespace orvane {

// A set of tokens: many that are shared with other masks, and a few of its own.
class TokenMask {
public:
    bool allows(int token) const;
    // Clears, in a list of all tokens' logits, those that are not allowed (minus infinity).
    void apply(std::span<float> logits) const;
    // The allowed token with the highest logit; nothing when none is allowed.
    std::optional<int> mostLikely(std::span<const float> logits) const;
};

class GrammarConstraint {
public:
    // Throws an Error for a schema that cannot be satisfied or has what we do not know.
    GrammarConstraint(std::shared_ptr<const Vocabulary> vocabulary, const QString& jsonSchema);

    const TokenMask& mask();
    // The token must be one that the mask allows.
    void accept(int token);
    // The reply is a whole value of the schema.
    bool isComplete() const;
    // The tokens that complete the reply soonest, for when the budget runs out.
    std::vector<int> ending() const;
};

} // namespace orvane

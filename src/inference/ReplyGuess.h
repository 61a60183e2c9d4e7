// How a guided reply probably goes on. The model reads a guess in one go with the token before it, in little more time
// than that token alone takes, and then says of each token whether it would have written it.
#pragma once

#include "inference/GrammarConstraint.h"
#include "inference/ModelRuntime.h"

namespace orvane {

class ReplyGuess {
public:
    // `layout` learns from the replies.
    ReplyGuess(const LanguageModel& model, JsonLayout& layout) : m_model(model), m_layout(layout) {}

    // What may follow the reply so far: what the schema leaves no choice about, else what followed the last tokens
    // where they stood before, as replies repeat the person's words, names and addresses. `read` is the prompt with the
    // reply, `right` how many tokens of the last guess were.
    std::vector<int> next(const GrammarConstraint& constraint, QByteArrayView reply,
                          std::span<const int> read, size_t right);

private:
    std::vector<int> forced(const GrammarConstraint& constraint, QByteArrayView reply) const;
    std::vector<int> copied(const GrammarConstraint& constraint, std::span<const int> read) const;

    const LanguageModel& m_model;
    JsonLayout& m_layout;
    // Grows while copies are right.
    size_t m_copyLength = 4;
    bool m_wasCopied = false;
    // Guesses in a row of which nothing was right. A model that goes its own way is left to it.
    int m_wrong = 0;
    size_t m_guessed = 0;
};

} // namespace orvane

// How a guided reply probably goes on. The model reads a guess in one go with the token before it, in little more time
// than that token alone takes, and then says of each token whether it would have written it. One for each kind of
// request: it learns from the replies.
#pragma once

#include "inference/GrammarConstraint.h"
#include "inference/ModelRuntime.h"

namespace orvane {

class ReplyGuess {
public:
    explicit ReplyGuess(const LanguageModel& model) : m_model(model) {}

    // A new reply, and what such replies mostly say.
    void begin(QByteArrayView usualReply);
    // What may follow the reply so far: what the schema leaves no choice about, else what followed the last tokens
    // where they stood before, as replies repeat the person's words, names and addresses. `read` is the conversation
    // with the reply, `right` how many tokens of the last guess were.
    std::vector<int> next(const GrammarConstraint& constraint, QByteArrayView reply,
                          std::span<const int> read, size_t right);
    // What completes the reply, where there is nothing left to say: the model need not be asked.
    std::optional<QByteArray> ending(const GrammarConstraint& constraint, QByteArrayView reply) const;

private:
    void settle(size_t right);
    std::vector<int> forced(const GrammarConstraint& constraint, QByteArrayView reply) const;
    std::vector<int> copied(const GrammarConstraint& constraint, std::span<const int> read) const;

    const LanguageModel& m_model;
    JsonLayout m_layout;
    // How many goes guesses of each kind have saved lately, less what they cost. Those that do not pay are left alone for
    // a while.
    static constexpr double mostSaved = 10;
    double m_savedByForced = mostSaved, m_savedByCopied = mostSaved;
    size_t m_guessed = 0;
    bool m_wasCopied = false;
    // Grows while copies are right.
    size_t m_copyLength = 0;
};

} // namespace orvane

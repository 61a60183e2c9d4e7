// Guesses how a guided reply continues. The model reads the guess together with the token before it, in little more
// time than that token alone takes, and so shows which of the guessed tokens it would have written. Needs one object
// for each kind of request, since it learns from the replies.
#pragma once

#include "inference/GrammarConstraint.h"
#include "inference/ModelRuntime.h"

namespace orvane {

class ReplyGuess {
public:
    explicit ReplyGuess(const LanguageModel& model) : m_model(model) {}

    // Starts a new reply. `usualReply` is what such replies mostly say.
    void begin(QByteArrayView usualReply);
    // The likely next tokens: those that the schema forces, else those that followed the same text earlier, as replies
    // repeat the person's words, names and addresses. `read` is the conversation with the reply, `right` how many
    // tokens of the last guess were right.
    std::vector<int> next(const GrammarConstraint& constraint, QByteArrayView reply,
                          std::span<const int> read, size_t right);
    // The rest of the reply, when the schema leaves no choice any more: the model need not be asked.
    std::optional<QByteArray> ending(const GrammarConstraint& constraint, QByteArrayView reply) const;

private:
    void settle(size_t right);
    std::vector<int> forced(const GrammarConstraint& constraint, QByteArrayView reply) const;
    std::vector<int> copied(const GrammarConstraint& constraint, std::span<const int> read) const;

    const LanguageModel& m_model;
    JsonLayout m_layout;
    // How many passes each kind of guess has saved lately, minus its cost. A kind that does not pay pauses for a while.
    static constexpr double mostSaved = 10;
    double m_savedByForced = mostSaved, m_savedByCopied = mostSaved;
    size_t m_guessed = 0;
    bool m_wasCopied = false;
    // Grows while copies are right.
    size_t m_copyLength = 0;
};

} // namespace orvane

#include "inference/ReplyGuess.h"

#include <algorithm>

namespace orvane {

static constexpr int maxWrong = 3;

std::vector<int> ReplyGuess::next(const GrammarConstraint& constraint, QByteArrayView reply,
                                  std::span<const int> read, size_t right) {
    if (m_guessed > 0) m_wrong = right == 0 ? m_wrong + 1 : 0;
    m_guessed = 0;
    if (m_wrong >= maxWrong) return {};
    if (m_wasCopied) {
        bool wasRight = right >= m_copyLength;
        m_copyLength = wasRight ? std::min<size_t>(2 * m_copyLength, ModelCache::longestGuess)
                                : std::max<size_t>(2, right);
    }
    m_layout.learn(reply);
    auto guess = forced(constraint, reply);
    m_wasCopied = guess.empty() && m_model.forgetsAtWill();
    if (m_wasCopied) guess = copied(constraint, read);
    m_wasCopied &= !guess.empty();
    m_guessed = guess.size();
    return guess;
}

std::vector<int> ReplyGuess::forced(const GrammarConstraint& constraint, QByteArrayView reply) const {
    auto way = constraint.onlyWay(m_layout, reply.isEmpty() ? '\0' : reply.back());
    if (way.text.isEmpty()) return {};
    auto tokens = m_model.tokensOf(way.text);
    // The last one may be longer, with what comes then.
    if (!way.completesReply) tokens.pop_back();
    if (tokens.size() > ModelCache::longestGuess) tokens.resize(ModelCache::longestGuess);
    return tokens;
}

std::vector<int> ReplyGuess::copied(const GrammarConstraint& constraint, std::span<const int> read) const {
    constexpr size_t alike = 3;
    if (!constraint.isInText() || read.size() <= alike) return {};
    auto last = read.last(alike);
    auto before = read.first(read.size() - 1);
    auto found = std::find_end(before.begin(), before.end(), last.begin(), last.end());
    if (found == before.end()) return {};
    std::vector<int> guess;
    for (auto next = found + alike; next != read.end() && guess.size() < m_copyLength; ++next) {
        // Where the text ends there, it need not end here.
        const auto& piece = constraint.vocabulary().piece(*next);
        if (piece.isEmpty() || piece.contains('"') || piece.contains('\n')) break;
        guess.push_back(*next);
    }
    return guess;
}

} // namespace orvane

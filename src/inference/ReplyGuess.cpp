#include "inference/ReplyGuess.h"

#include <algorithm>

namespace orvane {

void ReplyGuess::begin(QByteArrayView usualReply) {
    m_layout.expect(usualReply);
    m_guessed = 0;
    m_copyLength = 4;
}

std::vector<int> ReplyGuess::next(const GrammarConstraint& constraint, QByteArrayView reply,
                                  std::span<const int> read, size_t right) {
    settle(right);
    m_layout.learn(reply);
    std::vector<int> guess;
    if (m_savedByForced > 0) guess = forced(constraint, reply);
    m_wasCopied = guess.empty();
    if (m_wasCopied && m_savedByCopied > 0) guess = copied(constraint, read);
    m_guessed = guess.size();
    return guess;
}

void ReplyGuess::settle(size_t right) {
    // Both recover slowly, so that guesses are tried again some day. That costs a hundredth of the time.
    double saved = 0.01;
    for (auto* account : {&m_savedByForced, &m_savedByCopied})
        *account = std::min(*account + saved, mostSaved);
    if (m_guessed == 0) return;
    // Some models must then read the right part again, with the token before it.
    auto read = m_guessed + (right < m_guessed && !m_model.forgetsAtWill() ? right + 1 : 0);
    saved = double(right) - double(read) * m_model.costOfGuess();
    (m_wasCopied ? m_savedByCopied : m_savedByForced) += saved;
    if (!m_wasCopied) return;
    m_copyLength = right >= m_copyLength ? std::min<size_t>(2 * m_copyLength, ModelCache::longestGuess)
                                         : std::max<size_t>(2, right);
}

std::optional<QByteArray> ReplyGuess::ending(const GrammarConstraint& constraint,
                                             QByteArrayView reply) const {
    auto way = constraint.onlyWay(m_layout, reply);
    return way.completesReply && way.isCertain ? std::optional(way.text) : std::nullopt;
}

// Whether the last byte is the quotation mark before a text and not behind one.
static bool opensText(QByteArrayView json) {
    if (!json.endsWith('"')) return false;
    auto before = json.chopped(1).trimmed();
    return before.endsWith(':') || before.endsWith('[') || before.endsWith(',');
}

std::vector<int> ReplyGuess::forced(const GrammarConstraint& constraint, QByteArrayView reply) const {
    auto way = constraint.onlyWay(m_layout, reply);
    if (way.text.isEmpty()) return {};
    auto tokens = m_model.tokensOf(way.text);
    // The last token may become a longer one with the text that follows.
    if (!way.completesReply && !opensText(reply.toByteArray() + way.text)) tokens.pop_back();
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
        // The earlier text ended here, but this one need not.
        const auto& piece = constraint.vocabulary().piece(*next);
        if (piece.isEmpty() || piece.contains('"') || piece.contains('\n')) break;
        guess.push_back(*next);
    }
    return guess;
}

} // namespace orvane

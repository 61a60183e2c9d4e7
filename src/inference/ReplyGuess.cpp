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
    m_alike = 0;
    std::vector<int> guess;
    if (m_saved[0] > 0) guess = forced(constraint, reply);
    if (guess.empty()) guess = copied(constraint, read);
    m_guessed = guess.size();
    return guess;
}

void ReplyGuess::settle(size_t right) {
    // One day they are tried again, which then costs a hundredth of the time.
    for (double& saved : m_saved) saved = std::min(saved + 0.01, mostSaved);
    if (m_guessed == 0) return;
    // To go back takes a tenth of a go where a model has a running state, and what was right is read again with the token
    // before it.
    bool goesBack = right < m_guessed && !m_model.forgetsAtWill();
    auto read = m_guessed + (goesBack ? right + 1 : 0);
    m_saved[m_alike] += double(right) - double(read) * m_model.costOfGuess() - (goesBack ? 0.1 : 0);
    if (m_alike == 0) return;
    m_copyLength = right == m_guessed ? std::min<size_t>(2 * m_copyLength, ModelCache::longestGuess)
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
    // The last one may be longer, with what comes then.
    if (!way.completesReply && !opensText(reply.toByteArray() + way.text)) tokens.pop_back();
    if (tokens.size() > ModelCache::longestGuess) tokens.resize(ModelCache::longestGuess);
    return tokens;
}

std::vector<int> ReplyGuess::copied(const GrammarConstraint& constraint, std::span<const int> read) {
    if (!constraint.isInText() || read.empty()) return {};
    auto before = read.first(read.size() - 1);
    auto found = before.end();
    // The more tokens stood there in the same way, the likelier the text goes on in the same way.
    for (m_alike = std::min<size_t>(3, before.size()); m_alike > 0; --m_alike) {
        auto last = read.last(m_alike);
        found = std::find_end(before.begin(), before.end(), last.begin(), last.end());
        if (found != before.end()) break;
    }
    if (m_alike == 0 || m_saved[m_alike] <= 0) return {};
    std::vector<int> guess;
    size_t most = m_alike < 3 ? std::min(m_copyLength, m_alike + 2) : m_copyLength;
    for (auto next = found + long(m_alike); next != read.end() && guess.size() < most; ++next) {
        // Where the text ends there, it need not end here.
        const auto& piece = constraint.vocabulary().piece(*next);
        if (piece.isEmpty() || piece.contains('"') || piece.contains('\n')) break;
        guess.push_back(*next);
    }
    return guess;
}

} // namespace orvane

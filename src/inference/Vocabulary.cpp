/*
 * Prepares lookups over a model's tokens, so that later questions need not go through them one by
 * one. The constructor builds a prefix tree of all pieces, then walks it once for each part of the
 * text lexer to sort the tokens into those that stay inside a text and those that close it. The
 * same tree serves to estimate how much of a text fits into a number of tokens.
 */
#include "inference/Vocabulary.h"

#include "inference/JsonAutomaton.h"

namespace orvane {

static std::string_view view(const QByteArray& bytes) { return {bytes.data(), size_t(bytes.size())}; }

// The count is already right for m_blanks, because m_pieces is declared before it and so is filled
// first.
Vocabulary::Vocabulary(std::vector<QByteArray> pieces) : m_pieces(std::move(pieces)), m_blanks(size()) {
    std::vector<PrefixTree::Entry> entries;
    entries.reserve(m_pieces.size());
    for (int token = 0; token < size(); ++token) {
        const auto& bytes = piece(token);
        entries.push_back({view(bytes), token});
        if (!bytes.isEmpty() && bytes.trimmed().isEmpty()) m_blanks.add(token);
    }
    m_tree = PrefixTree(std::move(entries));
    // Needs the finished m_tree, which inTextFrom walks.
    for (int part = 0; part < int(JsonLexer::text.parts.size()); ++part) m_inText.push_back(inTextFrom(part));
}

TextMeasure::Length Vocabulary::upTo(QStringView text, int mostTokens) const {
    auto bytes = text.toUtf8();
    qsizetype at = 0;
    int tokens = 0;
    // Where no token matches, one byte counts as a token, so the loop always moves on.
    for (; at < bytes.size() && tokens < mostTokens; ++tokens)
        at += std::max<qsizetype>(qsizetype(m_tree.longest(view(bytes).substr(size_t(at)))), 1);
    if (at >= bytes.size()) return {text.size(), tokens};
    // Some tokens end within a character.
    while (at > 0 && (uchar(bytes[at]) & 0xC0) == 0x80) --at;
    // The length is in QString's units, not bytes: a cut inside the two bytes of "é" goes back to
    // before it, while the token still counts.
    return {QString::fromUtf8(bytes.first(at)).size(), tokens};
}

Vocabulary::InText Vocabulary::inTextFrom(int part) const {
    struct State {
        int part;
        int read = 0;
        // The position of the quotation mark that closes the text.
        int closedAt = -1;
        bool fits = true;
        explicit operator bool() const { return fits; }
    };
    auto step = [](State state, uint8_t byte) {
        // Behind the closing mark any byte passes; what follows is kept for the leaving tree.
        if (state.closedAt >= 0) return state;
        const auto& here = JsonLexer::text.parts[size_t(state.part)];
        if (here.next[byte] != JsonLexer::none) return State{here.next[byte], state.read + 1};
        return State{state.part, state.read, state.read, here.mayEnd && byte == '"'};
    };
    TokenSet staying(size());
    std::vector<PrefixTree::Entry> leaving;
    m_tree.walk(State{part}, step, [&](int token, State state) {
        if (state.closedAt >= 0) {
            // A token ab", that closes at 2 is stored as ",.
            leaving.push_back({view(piece(token)).substr(size_t(state.closedAt)), token});
        } else {
            staying.add(token);
        }
    });
    return {std::move(staying), PrefixTree(std::move(leaving))};
}

} // namespace orvane

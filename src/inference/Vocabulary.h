// The bytes that each of a model's tokens stands for, as a prefix tree. Made once a model; any thread.
#pragma once

#include "inference/PrefixTree.h"
#include "inference/TokenSet.h"
#include "request/ReadingRoom.h"

#include <QByteArray>

namespace orvane {

class Vocabulary : public TextMeasure {
public:
    // The bytes of token 0, 1, 2 …; empty for tokens that are no text: control tokens, ends of turns, unused ones.
    explicit Vocabulary(std::vector<QByteArray> pieces);

    int size() const { return int(m_pieces.size()); }
    const QByteArray& piece(int token) const { return m_pieces[size_t(token)]; }
    const PrefixTree& tree() const { return m_tree; }
    // Takes the longest token each time, which is within a few percent of the model's own tokenizer.
    Length upTo(QStringView text, int mostTokens) const override;

    // The tokens that are only white space.
    const TokenSet& blanks() const { return m_blanks; }

    // Most tokens fit inside a text, whatever the schema, so they are found once for each part of the text lexer.
    struct InText {
        // Tokens that stay inside the text.
        TokenSet staying;
        // Tokens that close the text, stored from the quotation mark on.
        PrefixTree leaving;
    };
    const InText& inText(int part) const { return m_inText[size_t(part)]; }

private:
    InText inTextFrom(int part) const;

    std::vector<QByteArray> m_pieces;
    PrefixTree m_tree;
    TokenSet m_blanks;
    std::vector<InText> m_inText;
};

} // namespace orvane

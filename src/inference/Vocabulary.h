// The bytes that each of a model's tokens stands for, as a prefix tree. Made once a model; any thread.
#pragma once

#include <QByteArray>

#include <vector>

namespace orvane {

class Vocabulary {
public:
    // The bytes of token 0, 1, 2 …; empty for tokens that are no text: control tokens, ends of turns, unused
    // ones.
    explicit Vocabulary(std::vector<QByteArray> pieces);

    int size() const { return int(m_pieces.size()); }
    const QByteArray& piece(int token) const { return m_pieces[size_t(token)]; }

private:
    std::vector<QByteArray> m_pieces;
};

} // namespace orvane

// Stores and compares vectors, and merges two rankings into one.
#pragma once

#include <QByteArray>

#include <vector>

namespace orvane::HybridRanker {

using Vector = std::vector<float>;

// 32-bit floats, little-endian.
QByteArray encodeVector(const Vector& vector);
Vector decodeVector(QByteArrayView bytes);

// From -1 to 1; 0 for vectors of different lengths.
double cosineSimilarity(const Vector& a, const Vector& b);

struct Ranked {
    qint64 id = 0;
    double score = 0;
};
// Reciprocal rank fusion: an id that is high in either list is high in the result; ids that are high in both come
// first. A small k favours the first places of each list. Of equal scores the lexical one comes first.
std::vector<Ranked> fuseRRF(const std::vector<qint64>& lexicalOrder, const std::vector<qint64>& semanticOrder,
                            double k = 60);

} // namespace orvane::HybridRanker

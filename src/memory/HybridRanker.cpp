/*
 * Turns vectors into bytes and back, measures how alike two of them are, and merges a lexical and
 * a semantic ranking by place alone, so their scores need no common scale.
 */
#include "memory/HybridRanker.h"

#include <QtEndian>

#include <algorithm>
#include <cmath>

namespace orvane::HybridRanker {

QByteArray encodeVector(const Vector& vector) {
    QByteArray bytes(qsizetype(vector.size() * sizeof(float)), Qt::Uninitialized);
    qToLittleEndian<float>(vector.data(), qsizetype(vector.size()), bytes.data());
    return bytes;
}

Vector decodeVector(QByteArrayView bytes) {
    // Bytes at the end that do not fill a whole float are left out.
    Vector vector(size_t(bytes.size()) / sizeof(float));
    qFromLittleEndian<float>(bytes.data(), qsizetype(vector.size()), vector.data());
    return vector;
}

double cosineSimilarity(const Vector& a, const Vector& b) {
    if (a.size() != b.size()) return 0;
    double dot = 0, squaresOfA = 0, squaresOfB = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        double x = a[i], y = b[i];
        dot += x * y;
        squaresOfA += x * x;
        squaresOfB += y * y;
    }
    double lengths = std::sqrt(squaresOfA) * std::sqrt(squaresOfB);
    return lengths > 0 ? dot / lengths : 0;
}

std::vector<Ranked> fuseRRF(const std::vector<qint64>& lexicalOrder, const std::vector<qint64>& semanticOrder,
                            double k) {
    std::vector<Ranked> fused;
    for (const auto* order : {&lexicalOrder, &semanticOrder}) {
        for (size_t place = 0; place < order->size(); ++place) {
            qint64 id = (*order)[place];
            auto known =
                std::find_if(fused.begin(), fused.end(), [&](const Ranked& one) { return one.id == id; });
            if (known == fused.end()) known = fused.insert(known, {id, 0});
            // With k = 60, an id that is first in one list and third in the other gets 1/61 +
            // 1/63, about 0.032; first place in one list alone gives about 0.016.
            known->score += 1 / (k + double(place) + 1);
        }
    }
    // Lexical ids were added first, so a stable sort keeps them ahead at equal scores.
    std::stable_sort(fused.begin(), fused.end(),
                     [](const Ranked& a, const Ranked& b) { return a.score > b.score; });
    return fused;
}

} // namespace orvane::HybridRanker

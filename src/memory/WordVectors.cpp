/*
 * Packs word vectors into one block of bytes and looks words up in it without unpacking. `pack`
 * sorts the words by their text, and `find` depends on that order. The constructor only sets
 * pointers into the block, so the bytes have to outlive the object; those in the program's
 * resources do.
 */
#include "memory/WordVectors.h"

#include <QResource>

#include <algorithm>
#include <cmath>

// Outside the namespace, as Qt wants it.
static void initializeResource() { Q_INIT_RESOURCE(words); }

namespace orvane {

// The packed format: the number of words, their scales, the ends of their texts, their numbers, their texts.

const WordVectors& WordVectors::english() {
    static const WordVectors vectors = [] {
        initializeResource();
        QResource data(":/memory/english.vectors");
        return WordVectors(QByteArrayView(data.data(), data.size()));
    }();
    return vectors;
}

QByteArray WordVectors::pack(std::vector<Word> words) {
    std::sort(words.begin(), words.end(), [](const Word& a, const Word& b) { return a.text < b.text; });
    QByteArray scales, ends, numbers, texts;
    auto append = [](QByteArray& to, auto value) {
        to.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    for (const auto& word : words) {
        float largest = 0;
        for (float number : word.vector) largest = std::max(largest, std::abs(number));
        // Each word has its own scale. If its largest number is 0.254, the scale is 0.002, and 0.1
        // is stored as 50. A vector of zeros gets 1, which avoids a division by zero.
        float scale = largest > 0 ? largest / 127 : 1;
        append(scales, scale);
        for (float number : word.vector) append(numbers, qint8(std::lround(number / scale)));
        texts += word.text;
        append(ends, quint32(texts.size()));
    }
    QByteArray packed;
    append(packed, quint32(words.size()));
    // The four-byte values come before the single bytes, so they stay aligned if the block is.
    return packed + scales + ends + numbers + texts;
}

WordVectors::WordVectors(QByteArrayView packed) {
    m_count = *reinterpret_cast<const quint32*>(packed.data());
    m_scales = reinterpret_cast<const float*>(packed.data() + sizeof m_count);
    m_ends = reinterpret_cast<const quint32*>(m_scales + m_count);
    m_numbers = reinterpret_cast<const qint8*>(m_ends + m_count);
    m_texts = reinterpret_cast<const char*>(m_numbers + size_t(m_count) * dimensions);
}

QByteArrayView WordVectors::word(quint32 index) const {
    // Ends add up and texts have no terminator: for "cat" and "horse" they are 3 and 8, so word 1
    // is bytes 3 to 7.
    quint32 start = index ? m_ends[index - 1] : 0;
    return {m_texts + start, qsizetype(m_ends[index] - start)};
}

std::optional<quint32> WordVectors::find(QByteArrayView wanted) const {
    quint32 first = 0;
    for (quint32 left = m_count; left > 0;) {
        quint32 half = left / 2;
        if (word(first + half) < wanted) {
            first += half + 1;
            left -= half + 1;
        } else {
            left = half;
        }
    }
    // `first` equals `m_count` when the wanted word sorts behind all others, so this is checked
    // before `word` reads.
    return first < m_count && word(first) == wanted ? std::optional(first) : std::nullopt;
}

bool WordVectors::add(QByteArrayView wanted, std::vector<float>& sum) const {
    auto index = find(wanted);
    if (!index) return false;
    for (size_t i = 0; i < dimensions; ++i) sum[i] += m_scales[*index] * float(numbers(*index)[i]);
    return true;
}

} // namespace orvane

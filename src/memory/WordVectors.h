// The meaning of English words as vectors: words with similar use point the same way. The vectors are weighted, so that
// their sum over a sentence is the sentence's vector.
#pragma once

#include <QByteArray>

#include <optional>
#include <vector>

namespace orvane {

class WordVectors {
public:
    static constexpr int dimensions = 100;

    struct Word {
        QByteArray text;
        std::vector<float> vector;
    };

    // The vectors that come with Orvane, made by the program make-word-vectors.
    static const WordVectors& english();
    // The name of these vectors. Vectors of different sources cannot be compared.
    static constexpr const char* englishSource = "english-100-1";

    // Each number in one byte, scaled for each word.
    static QByteArray pack(std::vector<Word> words);
    // Reads packed bytes where they lie: they must stay, and begin at a multiple of 4.
    explicit WordVectors(QByteArrayView packed);

    // Adds the word's vector to the sum; false when the word is not known.
    bool add(QByteArrayView word, std::vector<float>& sum) const;

private:
    QByteArrayView word(quint32 index) const;
    std::optional<quint32> find(QByteArrayView word) const;
    const qint8* numbers(quint32 index) const { return m_numbers + size_t(index) * dimensions; }

    quint32 m_count = 0;
    const float* m_scales = nullptr;
    // Where each word's text ends; the words are sorted.
    const quint32* m_ends = nullptr;
    const qint8* m_numbers = nullptr;
    const char* m_texts = nullptr;
};

} // namespace orvane

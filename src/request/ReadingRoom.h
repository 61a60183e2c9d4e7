// How much text a request's model can read at once. Of a longer text the model gets a part, and the lines that the question
// is about. Copies are cheap. Any thread.
//
//     auto room = scope->part<ReadingRoom>();
//     if (!room.holds(text)) text = room.shortened(text, question);
#pragma once

#include <QString>

#include <limits>
#include <memory>
#include <optional>
#include <vector>

namespace orvane {

// Measures texts in tokens. This base class guesses carefully; a loaded model knows exactly.
class TextMeasure {
public:
    virtual ~TextMeasure() = default;

    struct Length {
        // The length of a piece of text in characters and in tokens.
        qsizetype end = 0;
        int tokens = 0;
    };
    // The longest beginning of the text that has at most so many tokens.
    virtual Length upTo(QStringView text, int mostTokens) const;
    int tokens(QStringView text) const { return upTo(text, std::numeric_limits<int>::max()).tokens; }

    // The middle part to leave out so that beginning and end have at most so many tokens. Empty when the text fits.
    struct Middle {
        qsizetype begin = 0, end = 0;
        bool isEmpty() const { return begin == end; }
    };
    Middle middleOf(QStringView text, int mostTokens) const;
};

class ReadingRoom {
public:
    ReadingRoom() = default;
    // The room for one text, including the words around it.
    ReadingRoom(int tokens, std::shared_ptr<const TextMeasure> measure)
        : m_tokens(tokens), m_measure(std::move(measure)) {}

    int tokens() const { return m_tokens; }
    const std::shared_ptr<const TextMeasure>& measure() const { return m_measure; }
    bool holds(const QString& text) const { return m_measure->upTo(text, m_tokens).end == text.size(); }

    // Cuts a text into parts that leave room for the lines below. Parts end with a line where possible, and are the same
    // each time. A text that fits is one part.
    std::vector<QStringView> parts(const QString& text, qsizetype mostCharacters) const;
    // The lines that hold rare words of the question, without those of the part that is shown. If there are several parts,
    // each line has its part's number. Empty when no line fits.
    QString linesAbout(const QString& question, const std::vector<QStringView>& parts,
                       std::optional<size_t> shown) const;

    // For a text without parts: its beginning and end, the lines about the question, and a note on what is missing.
    QString shortened(const QString& text, const QString& question) const;

private:
    // Without a model everything fits.
    int m_tokens = std::numeric_limits<int>::max();
    std::shared_ptr<const TextMeasure> m_measure = std::make_shared<TextMeasure>();
};

} // namespace orvane

// How much of what is read for a request its model can take in at once, and what it is given of a longer text: a part, and
// the lines that the question is about, wherever they stand. Copies are cheap. Any thread.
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

// How long texts are for a model, which counts in tokens. By itself a careful guess; a model that is loaded knows better.
class TextMeasure {
public:
    virtual ~TextMeasure() = default;

    struct Length {
        // So much of the text, and the tokens that it has.
        qsizetype end = 0;
        int tokens = 0;
    };
    // Of the text's beginning that has at most so many tokens.
    virtual Length upTo(QStringView text, int mostTokens) const;
    int tokens(QStringView text) const { return upTo(text, std::numeric_limits<int>::max()).tokens; }

    // What to leave out of the middle of a text so that its beginning and end have so many tokens; empty when it fits.
    struct Middle {
        qsizetype begin = 0, end = 0;
        bool isEmpty() const { return begin == end; }
    };
    Middle middleOf(QStringView text, int mostTokens) const;
};

class ReadingRoom {
public:
    ReadingRoom() = default;
    // For one text, the words around it included.
    ReadingRoom(int tokens, std::shared_ptr<const TextMeasure> measure)
        : m_tokens(tokens), m_measure(std::move(measure)) {}

    int tokens() const { return m_tokens; }
    const std::shared_ptr<const TextMeasure>& measure() const { return m_measure; }
    bool holds(const QString& text) const { return m_measure->upTo(text, m_tokens).end == text.size(); }

    // A text in parts that leave room for the lines below. They end with a line where they can, and are the same each time.
    // One part where the text fits as a whole.
    std::vector<QStringView> parts(const QString& text, qsizetype mostCharacters) const;
    // The lines of a text that hold rare words of the question, each with the number of its part where there are several;
    // without those of the part that is shown. Empty when there are none.
    QString linesAbout(const QString& question, const std::vector<QStringView>& parts,
                       std::optional<size_t> shown) const;

    // Beginning and end of a text that has no parts, the lines about the question, and a note on what is missing.
    QString shortened(const QString& text, const QString& question) const;

private:
    // Without a model everything fits.
    int m_tokens = std::numeric_limits<int>::max();
    std::shared_ptr<const TextMeasure> m_measure = std::make_shared<TextMeasure>();
};

} // namespace orvane

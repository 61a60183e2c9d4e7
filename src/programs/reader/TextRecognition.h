// Reads the text in pictures, Vietnamese and English.
#pragma once

#include <QDeadlineTimer>
#include <QImage>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace orvane {

class RecognitionEngine;

// Where the computer has no text recognition, every picture is without text.
class TextRecognition {
public:
    // Who waits for a document waits half a minute.
    static constexpr std::chrono::seconds mostTime{22};
    // Stands for what was not read by then.
    static constexpr auto noTime = "(This page is a picture, and no time was left to read it.)";

    // The text of so many pictures, several at a time; nothing for those that were not begun at the end. `picture` is asked
    // for one after the other.
    static std::vector<std::optional<QString>>
    recognizeAll(size_t count, const std::function<QImage(size_t)>& picture, QDeadlineTimer end);

private:
    explicit TextRecognition(QDeadlineTimer end);
    ~TextRecognition();
    // A line for each that was found, from top to bottom; those side by side from left to right. It does not matter how the
    // picture lies.
    QString recognize(QImage picture);

    const QDeadlineTimer m_end;
    std::unique_ptr<RecognitionEngine> m_vietnamese;
    std::unique_ptr<RecognitionEngine> m_english;
};

} // namespace orvane

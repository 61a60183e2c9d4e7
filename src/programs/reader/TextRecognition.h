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
    // Who waits for a document waits half a minute from when this program began.
    static inline const QDeadlineTimer end{std::chrono::seconds(22)};
    // Stands for what was not read by then.
    static constexpr auto noTime = "(This page is a picture, and no time was left to read it.)";

    // The text of so many pictures, several at a time; nothing for those that were not read at the end. `picture` is asked
    // for one after the other. A thread may still be reading afterwards, so the program then has to end at once.
    static std::vector<std::optional<QString>> recognizeAll(size_t count,
                                                            const std::function<QImage(size_t)>& picture);

private:
    TextRecognition();
    ~TextRecognition();
    // A line for each that was found, from top to bottom; those side by side from left to right. It does not matter how the
    // picture lies. `soFar` is given what may still get better.
    QString recognize(QImage picture, const std::function<void(QString)>& soFar);

    std::unique_ptr<RecognitionEngine> m_vietnamese;
    std::unique_ptr<RecognitionEngine> m_english;
};

} // namespace orvane

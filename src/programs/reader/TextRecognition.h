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

// Without text recognition on the computer, every picture counts as empty.
class TextRecognition {
public:
    // The caller waits for half a minute from the start of this program.
    static inline const QDeadlineTimer end{std::chrono::seconds(22)};
    // Replaces a page that was not read in time.
    static constexpr auto noTime = "(This page is a picture, and no time was left to read it.)";

    // Reads `count` pictures, several at a time; nothing for those that were not finished. `picture` is called for one
    // after the other. A thread may still be reading afterwards, so the program must then end at once.
    static std::vector<std::optional<QString>> recognizeAll(size_t count,
                                                            const std::function<QImage(size_t)>& picture);

private:
    TextRecognition();
    ~TextRecognition();
    // Returns the lines from top to bottom, and those side by side from left to right. The picture may be turned. `soFar`
    // gets text that may still improve.
    QString recognize(QImage picture, const std::function<void(QString)>& soFar);

    std::unique_ptr<RecognitionEngine> m_vietnamese;
    std::unique_ptr<RecognitionEngine> m_english;
};

} // namespace orvane

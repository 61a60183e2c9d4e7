// Reads the text in pictures, Vietnamese and English.
#pragma once

#include <QImage>

#include <memory>

namespace tesseract {
class TessBaseAPI;
}

namespace orvane {

// For one thread at a time. Where the computer has no text recognition, every picture is without text.
class TextRecognition {
public:
    TextRecognition();
    ~TextRecognition();

    // A line for each that was found, from top to bottom; those side by side from left to right.
    QString recognize(QImage picture);

private:
    std::unique_ptr<tesseract::TessBaseAPI> m_vietnamese;
    std::unique_ptr<tesseract::TessBaseAPI> m_english;
};

} // namespace orvane

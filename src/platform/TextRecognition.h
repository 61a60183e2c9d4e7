// Reads the text in pictures, English and Vietnamese, on this computer. Main thread; the work runs elsewhere and takes a
// second or more.
#pragma once

#include "base/Task.h"

#include <QRectF>

#include <vector>

namespace orvane {

struct RecognisedText {
    // A line, or a separate part of one.
    QString text;
    // The position, with the whole picture as 1 by 1 and the origin at the top left.
    QRectF box;
    bool operator==(const RecognisedText&) const = default;
};

class TextRecognition {
public:
    virtual ~TextRecognition() = default;

    // In no particular order; empty for a picture without text. Throws an Error when the data is no picture, or when text
    // recognition is missing.
    virtual Task<std::vector<RecognisedText>> recognise(QByteArray picture, std::stop_token stop) = 0;
};

} // namespace orvane

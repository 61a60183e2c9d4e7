// The text in a picture, as lines in reading order.
#pragma once

#include "platform/TextRecognition.h"

namespace orvane::ScreenReader {

// Empty for a picture without text; throws the recognition's Error.
Task<QString> text(TextRecognition& recognition, QByteArray picture, std::stop_token stop);
// Texts beside one another are read from left to right.
QString inReadingOrder(std::vector<RecognisedText> texts);

} // namespace orvane::ScreenReader

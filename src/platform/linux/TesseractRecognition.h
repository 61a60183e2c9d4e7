// Text in pictures by Tesseract.
#pragma once

#include "base/Worker.h"
#include "platform/TextRecognition.h"

namespace orvane {

class TesseractRecognition : public TextRecognition {
public:
    Task<std::vector<RecognisedText>> recognise(QByteArray picture, std::stop_token stop) override;

private:
    Worker m_worker{"recognition"};
};

} // namespace orvane

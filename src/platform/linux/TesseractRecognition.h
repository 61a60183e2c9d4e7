// Text in pictures by Tesseract, run as a program of its own: a picture that crashes it does not harm Orvane.
#pragma once

#include "platform/Processes.h"
#include "platform/TextRecognition.h"

namespace orvane {

class TesseractRecognition : public TextRecognition {
public:
    explicit TesseractRecognition(Processes& processes) : m_processes(processes) {}

    Task<std::vector<RecognisedText>> recognise(QByteArray picture, std::stop_token stop) override;

private:
    Processes& m_processes;
};

} // namespace orvane

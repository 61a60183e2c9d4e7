// The runtime for speech models that whisper.cpp provides.
#pragma once

#include "inference/SpeechRecogniser.h"

namespace orvane {

class WhisperRecogniser : public SpeechRecogniser {
public:
    std::unique_ptr<SpeechModel> load(const QString& weights, const std::stop_token& stop) override;
};

} // namespace orvane

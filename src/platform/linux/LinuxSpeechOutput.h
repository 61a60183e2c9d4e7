// Voices of espeak-ng, played through the sound server.
#pragma once

#include "base/Worker.h"
#include "platform/SpeechOutput.h"

namespace orvane {

class LinuxSpeechOutput : public SpeechOutput {
public:
    Task<std::vector<Voice>> voices() override;
    Task<> say(Utterance utterance, std::stop_token stop) override;

private:
    Worker m_worker{"speech output"};
};

} // namespace orvane

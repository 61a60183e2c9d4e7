// Voices of espeak-ng, played through the sound server.
#pragma once

#include "base/Worker.h"
#include "platform/SpeechOutput.h"
#include "platform/linux/EchoCanceller.h"

namespace orvane {

class LinuxSpeechOutput : public SpeechOutput {
public:
    explicit LinuxSpeechOutput(EchoCanceller& canceller) : m_canceller(canceller) {}

    Task<std::vector<Voice>> voices() override;
    Task<> say(Utterance utterance, std::stop_token stop) override;

private:
    EchoCanceller& m_canceller;
    Worker m_worker{"speech output"};
};

} // namespace orvane

// The sound server's echo canceller, which removes Orvane's speech from the microphone. It is loaded when Orvane begins to
// speak and unloaded soon after: it keeps the speakers awake, and uses more of the processor than all other listening. Any
// thread.
#pragma once

#include "platform/linux/SoundServer.h"

#include <mutex>

namespace orvane {

class EchoCanceller {
public:
    // Orvane speaks into `output`, and hears the person through `input`.
    static constexpr auto output = "orvane_speaker", input = "orvane_microphone";

    // Listening begins, with the canceller or without. Throws an Error when it is wanted but missing.
    void begin(SoundServer& server, bool isWanted);
    void end();

    // Call these around everything that Orvane says. Returns the output for it; null for the usual one.
    const char* beginSpeech(SoundServer& server);
    void endSpeech();
    // Whether Orvane is speaking through it.
    bool isAtWork() const;

    // Call it when Orvane has not spoken for a while.
    void rest(SoundServer& server);

private:
    static void load(SoundServer& server);
    static void unload(SoundServer& server);
    void unloadInSilence(SoundServer& server);

    mutable std::mutex m_mutex;
    bool m_isWanted = false, m_isLoaded = false;
    int m_speeches = 0;
};

} // namespace orvane

// The sound server's echo canceller, which takes out of the microphone what Orvane says. It is loaded when Orvane begins to
// speak and goes soon after: it keeps the speakers awake, and takes more of the processor than all else that listens. Any
// thread.
#pragma once

#include "platform/linux/SoundServer.h"

#include <mutex>

namespace orvane {

class EchoCanceller {
public:
    // Orvane speaks into the one, and hears the person through the other.
    static constexpr auto output = "orvane_speaker", input = "orvane_microphone";

    // Somebody listens, with it or without. Throws an Error where it is wanted and there is none.
    void begin(SoundServer& server, bool isWanted);
    void end();

    // Around everything that Orvane says. Gives the output for it; null for the usual one.
    const char* beginSpeech(SoundServer& server);
    void endSpeech();
    // Whether something is said through it.
    bool isAtWork() const;

    // Orvane has not spoken for a while.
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

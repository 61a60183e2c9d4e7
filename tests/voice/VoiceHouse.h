// Somebody in a room with Orvane: what they say comes as sound, and is understood as a test wants it.
#pragma once

#include "desktop/SimulatedDesktop.h"
#include "support/TemporaryFolder.h"
#include "voice/ScriptedRecogniser.h"
#include "voice/SoundPiece.h"

#include <gtest/gtest.h>

namespace orvane {

struct VoiceHouse {
    TemporaryFolder folder;
    SimulatedDesktop desktop;
    ManualClock& clock = desktop.clock;
    SpeechModels models{folder.path(), clock};
    Settings& settings = models.settings;
    ScriptedRecogniser& recogniser = models.recogniser;
    SpeechEngine& speech = models.speech;
    SpeechEngine& wakeSpeech = models.wakeSpeech;

    // Until all that was heard by now has been judged. A model takes one sound after the other, and a judgement may need it
    // three times.
    void waitForJudgement() {
        for (int look = 0; look < 3; ++look) {
            for (auto* engine : {&speech, &wakeSpeech}) await(engine->listen(Samples(1), {}));
        }
        settle();
    }
};

} // namespace orvane

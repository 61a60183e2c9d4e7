// All that the settings and the setup stand on, over a simulated desktop, with speech models on the disk.
#pragma once

#include "desktop/SimulatedDesktop.h"
#include "inference/ScriptedProvider.h"
#include "shell/OrvaneCore.h"
#include "shell/SpokenRequests.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"
#include "voice/ScriptedRecogniser.h"

namespace orvane {

struct PersonsOrvane {
    TemporaryFolder folder;
    SimulatedDesktop desktop;
    MemorySecrets localFile;
    ScriptedProvider model{desktop.clock};
    ScriptedRecogniser recogniser;
    HubCache cache{folder.path("hub")};
    // The order of members matters: options() runs while core is being built, so the folder,
    // cache, model and recogniser that it uses are declared above, and the members below take
    // parts of core.
    OrvaneCore core{desktop.clock, desktop.ports(), localFile, options()};
    KernelClient client{*core.kernel, core.clock, core.settings};
    SpokenReplies replies{desktop.speechOutput, core.settings, core.clock};
    SpokenRequests requests{{.computer = desktop.ports(),
                             .clock = core.clock,
                             .settings = core.settings,
                             .language = core.kernel->languageMode(),
                             .speech = core.speech,
                             .wakeSpeech = core.wakeSpeech,
                             .client = client,
                             .replies = replies}};

    OrvaneCore::Options options() {
        // The speech models go into the cache before core is built on it, so that they are there
        // from the start.
        SpeechModels::install(cache);
        return {.paths = OrvanePaths::below(folder.path("orvane")),
                .folders = PersonFolders::below(folder.path("home")),
                .hubCache = cache,
                .provider = &model,
                .recogniser = &recogniser};
    }
    ~PersonsOrvane() {
        // What may still be running ends here, while all members are alive. The kernel's shutdown
        // is awaited with the simulated clock. Afterwards the members go in reverse order, so the
        // folder outlasts everything that was given paths in it.
        requests.end();
        core.speech.unload();
        core.wakeSpeech.unload();
        await(core.downloader.stopDownloads());
        await(core.kernel->shutDown(), desktop.clock);
    }
};

} // namespace orvane

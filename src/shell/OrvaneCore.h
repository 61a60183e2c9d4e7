// Everything below the windows, built in the right order: the person's settings and secrets, the models, the kernel.
// The application and the programs for developers differ only in what they hand in. Main thread.
#pragma once

#include "base/FolderLock.h"
#include "base/Lifetime.h"
#include "foundation/BuildIdentifier.h"
#include "inference/AppleFoundationProvider.h"
#include "inference/NativeProvider.h"
#include "inference/llama/LlamaRuntime.h"
#include "inference/whisper/WhisperRecogniser.h"
#include "kernel/OrvaneKernel.h"
#include "voice/SpeechEngine.h"

namespace orvane {

class OrvaneCore {
public:
    struct Options {
        OrvanePaths paths = OrvanePaths::standard(buildIdentifier());
        PersonFolders folders = PersonFolders::standard();
        HubCache hubCache = HubCache::standard(paths.home);
        ModelManifest manifest = ModelManifest::standard();
        OrvaneKernel::Options kernel;
        // In the model's place, and in the place of what understands speech.
        InferenceProvider* provider = nullptr;
        SpeechRecogniser* recogniser = nullptr;
        // In the place of what runs the models.
        ModelRuntime* runtime = nullptr;
        // An Orvane that is quitting still has the data folder: so long to wait for it.
        std::chrono::milliseconds patience{0};

        // A model file that stands in for every model of the catalogue, as if it had been downloaded into `cache`.
        void useModel(const QString& file, const QString& cache);
    };

    // `secrets` stands in where the desktop has no keychain. Throws FolderInUse where another Orvane works with the same
    // data: two would undo what the other writes.
    OrvaneCore(Clock& clock, Platform computer, Secrets& secrets, Options options);
    // Shut the kernel down first.
    ~OrvaneCore();

    // For tasks that outlive those who began them, such as a pane of the settings.
    std::stop_token life() const { return m_life.stop(); }

    // The chosen model is on the disk. Until then a request would begin with a download of gigabytes.
    bool hasModel() const;

    // Erases all that Orvane keeps, if wanted also the models that it has fetched, and does not begin with the session any
    // more. Nothing but its end comes after that. Gives the names of what is still there.
    Task<std::vector<QString>> reset(bool alsoModels);

    const OrvanePaths paths;
    const PersonFolders folders;
    Clock& clock;
    Platform computer;

private:
    FolderLock m_dataIsOurs;

public:
    Settings settings;
    NotificationCenter notifications;
    RequestTrace trace;
    SecretVault vault;
    FocusMemory focus;
    ScreenSession screen;

    ModelCatalogue catalogue;
    const ModelManifest manifest;
    HubClient hub;
    GatedHubDownloader downloader;

private:
    WhisperRecogniser m_recogniser;

public:
    // For requests, and for the name alone.
    SpeechEngine speech, wakeSpeech;
    ModelStorage storage;
    ModelStatus models;

private:
    // Asks the kernel's switch, once there is a kernel.
    NetworkGate gate();

    InferenceProvider* understandingReader();

    LlamaRuntime m_runtime{paths.dataRoot + "/graphics-processor.json"};
    NativeProvider m_native;
    NoSystemLanguageModel m_systemModel;
    AppleFoundationProvider m_systemReader{m_systemModel};

public:
    InferenceProvider& provider;
    std::optional<OrvaneKernel> kernel;

private:
    Lifetime m_life;
};

} // namespace orvane

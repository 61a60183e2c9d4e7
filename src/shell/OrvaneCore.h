// Everything below the windows, built in the right order: the settings, the secrets, the models and the kernel. The
// application and the programs for developers differ only in their options. Main thread.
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
        // Replace the language model and the speech recognition.
        InferenceProvider* provider = nullptr;
        SpeechRecogniser* recogniser = nullptr;
        // Replaces what runs the models.
        ModelRuntime* runtime = nullptr;
        // How long to wait for the data folder, which an Orvane that is quitting still holds.
        std::chrono::milliseconds patience{0};

        // A model file that stands in for every model of the catalogue, as if it had been downloaded into `cache`.
        void useModel(const QString& file, const QString& cache);
    };

    // `secrets` is used if the desktop has no keychain. Throws FolderInUse if another Orvane uses the same data, because
    // the two would overwrite each other's changes.
    OrvaneCore(Clock& clock, Platform computer, Secrets& secrets, Options options);
    // Shut the kernel down first.
    ~OrvaneCore();

    // For tasks that outlive their caller, such as a pane of the settings.
    std::stop_token life() const { return m_life.stop(); }

    // The chosen model is on the disk. Until then a request would begin with a download of gigabytes.
    bool hasModel() const;

    // Erases everything that Orvane keeps, optionally its models too, and ends its start with the session. Orvane must quit
    // afterwards. Returns the names of what is still there.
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
    // `speech` understands requests, `wakeSpeech` only the name.
    SpeechEngine speech, wakeSpeech;
    ModelStorage storage;
    ModelStatus models;

private:
    // Follows the kernel's network switch, or the stored one before there is a kernel.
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

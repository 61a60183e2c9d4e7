// Turns speech into text on this computer: finds or downloads a speech model, loads it once, and asks it. Main thread; the
// model works on its own worker.
//
//     co_await engine.prepare(showProgress, stop);
//     auto heard = co_await engine.listen(samples, {.language = "vi"});
#pragma once

#include "base/Settings.h"
#include "inference/SpeechRecogniser.h"
#include "models/GatedHubDownloader.h"

namespace orvane {

class SpeechEngine {
public:
    using Heard = SpeechModel::Heard;

    // The small model that listens for the name, the models for requests, and the setting with the person's choice.
    static constexpr auto wakeModel = "openai_whisper-tiny";
    static constexpr std::array forRequests{"openai_whisper-small",
                                            "openai_whisper-large-v3-v20240930_turbo"};
    static constexpr auto modelSetting = "orvane.speech.model";
    static QString chosenModel(const Settings& settings);

    SpeechEngine(QString model, GatedHubDownloader& downloader, SpeechRecogniser& recogniser);
    ~SpeechEngine();

    bool isInstalled() const { return m_downloader.isCached(m_name); }
    // Whether it can listen, with the chosen model or, until that is installed, with another one for requests.
    bool canListen() const { return m_model || isInstalled() || standInOnDisk(); }
    // The size of the missing download. 0 when the model is installed.
    double missingGigabytes() const;

    // Downloads the model if it is missing, and loads it. If the choice changes meanwhile, only the last one counts. The
    // old model works until the new one is ready. Throws an Error, and Cancelled after an unload.
    Task<> prepare(std::function<void(double)> onProgress = {}, std::stop_token stop = {});
    // Loads an installed model but never downloads one. Only the person starts a download.
    Task<Heard> listen(Samples samples, SpeechModel::Options options, std::stop_token stop = {});
    // Frees the memory until somebody speaks again.
    void unload();
    // Takes effect at once if the model is installed, otherwise with the next `prepare`.
    void switchModel(const QString& name);

private:
    struct Load;
    Task<> load(std::shared_ptr<Load> load);
    bool isReady() const { return m_model && m_loadedName == m_name; }
    std::optional<QString> standInOnDisk() const;

    QString m_name;
    GatedHubDownloader& m_downloader;
    SpeechRecogniser& m_recogniser;
    std::shared_ptr<SpeechModel> m_model;
    QString m_loadedName;
    std::shared_ptr<Load> m_load;
    // Listens while the chosen model is not installed and none is loaded, as after a restart.
    std::unique_ptr<SpeechEngine> m_standIn;
    std::stop_source m_life;
    // Two workers, so that the old model keeps working while the next one loads.
    Worker m_worker{"speech"}, m_loader{"speech model"};
};

} // namespace orvane

// Turns speech into text on this computer: finds a speech model on the disk or fetches it, loads it once, and asks it.
// Main thread; the model works on a worker of its own.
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

    // The small model that listens for the name, those from which the person chooses one for requests, and their choice.
    static constexpr auto wakeModel = "openai_whisper-tiny";
    static constexpr std::array forRequests{"openai_whisper-small",
                                            "openai_whisper-large-v3-v20240930_turbo"};
    static constexpr auto modelSetting = "orvane.speech.model";
    static QString chosenModel(const Settings& settings);

    SpeechEngine(QString model, GatedHubDownloader& downloader, SpeechRecogniser& recogniser);
    ~SpeechEngine();

    // Whether the model is on the disk.
    bool isInstalled() const { return m_downloader.isCached(m_name); }
    // Whether it can listen: with the chosen model, or until that is there with another one that people can choose.
    bool canListen() const { return m_model || isInstalled() || standInOnDisk(); }
    // What its download takes; 0 once it is there.
    double missingGigabytes() const;

    // Fetches the model when it is missing, and loads it. The last word counts: a choice that was changed meanwhile is
    // dropped. Until the new model is there, the one before it works on. Throws an Error, and Cancelled after an unload.
    Task<> prepare(std::function<void(double)> onProgress = {}, std::stop_token stop = {});
    // Loads a model that is on the disk, but fetches none: that is for the person to begin.
    Task<Heard> listen(Samples samples, SpeechModel::Options options, std::stop_token stop = {});
    // Gives the memory back, until somebody speaks again.
    void unload();
    // Takes effect at once for a model on the disk, else with the next `prepare`.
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
    // Listens while the chosen model is not on the disk and none is loaded, as after a restart.
    std::unique_ptr<SpeechEngine> m_standIn;
    std::stop_source m_life;
    // Two: the old model works on while the next one is read.
    Worker m_worker{"speech"}, m_loader{"speech model"};
};

} // namespace orvane

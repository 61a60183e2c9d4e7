// Runs the language models on this computer, one piece of work at a time. Loads the chosen model when it is first
// needed, keeps it between requests, and unloads it when asked to or when memory is short. Main thread.
//
//     NativeProvider provider({runtime, catalogue, downloader, status, settings, clock});
#pragma once

#include "inference/GPUGate.h"
#include "inference/Generation.h"
#include "models/ModelStatus.h"

namespace orvane {

class NativeProvider : public InferenceProvider {
public:
    struct Services {
        ModelRuntime& runtime;
        ModelCatalogue& catalogue;
        GatedHubDownloader& downloader;
        ModelStatus& status;
        Settings& settings;
        Clock& clock;
        // Prepares speech recognition along with the model.
        std::function<Task<>()> prepareSpeech = {};
        // The folder for the model's states after the usual system texts. Empty: none are kept.
        QString beginnings = {};
    };
    // Replace the catalogue's choices.
    struct Models {
        std::optional<QString> text;
        std::optional<QString> vision;
    };

    // Whether a model reuses what it has read before.
    static constexpr auto reusePrefixSetting = "orvane.model.reusePrefix";

    explicit NativeProvider(Services services, Models models = {});
    // Ends the work in progress. Destroy the provider only after the event loop has ended, or when it is idle.
    ~NativeProvider() override;

    EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) override;
    Task<QString> describeImage(QString path, QString prompt, RequestScope scope) override;
    bool isReady() const override { return m_loaded.count(textModel()); }
    std::shared_ptr<const TextMeasure> measure() const override;
    Task<> warmUp() override;
    Task<> download() override;
    void expect(std::function<std::vector<GenerateRequest>()> usual) override;
    Task<> waitUntilIdle(Duration timeout, std::stop_token stop = {}) override;

    // Takes effect once the current work or load has ended.
    Task<> unload() override;
    Task<> handleMemoryPressure(bool critical) override;
    void forgetPrefix() override;

    // How many tokens a model may hold on such a computer.
    static int maxKVTokens(ModelCatalogue::HardwareTier tier) {
        return tier == ModelCatalogue::HardwareTier::light ? 8192 : 16384;
    }

private:
    using Loaded = std::shared_ptr<LoadedModel>;
    // Keeps the models in memory while a call works with them or is about to.
    class Use;
    class Waiting;

    QString textModel() const;
    QString visionModel() const;
    QString nameOf(const QString& id) const;
    enum class Missing { fails, isDownloaded };
    // Loads the model if it is not in memory. Calls at the same time share one load.
    Task<Loaded> loaded(QString id, std::stop_token stop, Missing missing = Missing::fails);
    Task<> load(QString id);
    Loaded open(const QString& id, const ModelFiles& files, const std::vector<GenerateRequest>& usual,
                const std::stop_token& stop);
    Task<> fetchEyes();
    Task<> stream(GenerateRequest request, RequestScope scope, EventSink<InferenceEvent> sink);

    bool reusesPrefix() const { return m_services.settings.boolean(reusePrefixSetting).value_or(true); }
    // Unloads all but the text model and the picture model.
    void dropOtherModels();
    // Unloads a model that the failure broke. Returns whether loading it again may help.
    bool dropBroken(const Loaded& model, const std::exception_ptr& failure);
    Task<QString> write(GenerateRequest request, RequestScope scope, EventSink<InferenceEvent> sink,
                        std::stop_token stop);
    // Unloads the models if that was put off while a call worked or waited.
    void unloadIfDue();
    // Reads the usual system texts when there is nothing else to do.
    void readAhead();
    Task<> readAheadNow(Loaded model, std::stop_token stop);
    void stopReadingAhead() {
        if (m_readingAhead) m_readingAhead->request_stop();
    }
    Task<> prepareSpeech();
    // Runs on the worker, after its current work.
    void forEachModel(std::function<void(LoadedModel&)> act);

    const Services m_services;
    const Models m_models;
    // The chosen model and, if it cannot read pictures, the one for pictures.
    std::map<QString, Loaded> m_loaded;
    struct Load {
        std::vector<Completion<Loaded>> waiting;
        bool unloadsAtEnd = false;
        // Memory ran out: the load is given up.
        std::stop_source outOfMemory;
    };
    std::map<QString, Load> m_loading;
    int m_uses = 0;
    bool m_unloadsWhenIdle = false;
    std::function<std::vector<GenerateRequest>()> m_usual;
    bool m_hasReadAhead = false;
    std::optional<Duration> m_lastUsed;
    // Reads ahead when no request has used the model for a while.
    Subscription m_later;
    std::optional<std::stop_source> m_readingAhead;
    std::stop_source m_ending;
    GPUGate m_gate;
    Worker m_worker{"model"};
};

} // namespace orvane

// Runs the language models on this computer. Loads the chosen one when it is first needed, once for all who wait,
// keeps it between requests, and lets go of it when asked to or when memory is short. One piece of work at a time.
// Main thread.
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
        // Readies speech recognition along with the model.
        std::function<Task<>()> prepareSpeech = {};
        // Where the model's state after the usual system texts is kept; empty: nowhere.
        QString beginnings = {};
    };
    // Instead of the catalogue's.
    struct Models {
        std::optional<QString> text;
        std::optional<QString> vision;
    };

    // Whether a model goes on from what it has read before.
    static constexpr auto reusePrefixSetting = "orvane.model.reusePrefix";

    explicit NativeProvider(Services services, Models models = {});
    // Ends the work in progress. Only after the event loop, or when idle.
    ~NativeProvider() override;

    EventStream<InferenceEvent> generate(GenerateRequest request, RequestScope scope) override;
    Task<QString> describeImage(QString path, QString prompt, RequestScope scope) override;
    bool isReady() const override { return m_loaded.count(textModel()); }
    std::shared_ptr<const TextMeasure> measure() const override;
    Task<> warmUp() override;
    Task<> download() override;
    void expect(std::function<std::vector<GenerateRequest>()> usual) override;
    Task<> waitUntilIdle(Duration timeout, std::stop_token stop = {}) override;

    // While it works or loads, this happens when that has ended.
    Task<> unload() override;
    Task<> handleMemoryPressure(bool critical) override;
    void forgetPrefix() override;

    // How much a model may read, by what the computer has.
    static int maxKVTokens(ModelCatalogue::HardwareTier tier) {
        return tier == ModelCatalogue::HardwareTier::light ? 8192 : 16384;
    }

private:
    using Loaded = std::shared_ptr<LoadedModel>;
    // Somebody works with the models, or is about to: they stay until nobody does.
    class Use;
    class Waiting;

    QString textModel() const;
    QString visionModel() const;
    QString nameOf(const QString& id) const;
    enum class Missing { fails, isDownloaded };
    // The model in memory. All who need it at the same time wait for one load.
    Task<Loaded> loaded(QString id, std::stop_token stop, Missing missing = Missing::fails);
    Task<> load(QString id);
    Loaded open(const QString& id, const ModelFiles& files, const std::vector<GenerateRequest>& usual,
                const std::stop_token& stop);
    Task<> fetchEyes();
    Task<> stream(GenerateRequest request, RequestScope scope, EventSink<InferenceEvent> sink);

    bool reusesPrefix() const { return m_services.settings.boolean(reusePrefixSetting).value_or(true); }
    // Those that are neither the text model nor the one that sees for it.
    void dropOtherModels();
    // After a failure: whether the next load of the model may do better.
    bool dropBroken(const Loaded& model, const std::exception_ptr& failure);
    Task<QString> write(GenerateRequest request, RequestScope scope, EventSink<InferenceEvent> sink,
                        std::stop_token stop);
    // What was put off while somebody worked or waited.
    void unloadIfDue();
    // The usual system texts, when there is nothing else to do.
    void readAhead();
    Task<> readAheadNow(Loaded model, std::stop_token stop);
    void stopReadingAhead() {
        if (m_readingAhead) m_readingAhead->request_stop();
    }
    Task<> prepareSpeech();
    // On the worker, after what it does now.
    void forEachModel(std::function<void(LoadedModel&)> act);

    const Services m_services;
    const Models m_models;
    // The chosen one and, when that cannot see, the one for pictures.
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

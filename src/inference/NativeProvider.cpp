#include "inference/NativeProvider.h"

#include "base/Deadline.h"
#include "foundation/OrvaneLog.h"

namespace orvane {

class NativeProvider::Use {
public:
    Use(NativeProvider& provider, std::stop_token request, std::stop_token reader = {})
        : m_provider(provider),
          m_onRequest(request, End{m_stop}),
          m_onReader(reader, End{m_stop}),
          m_onEnding(provider.m_ending.get_token(), End{m_stop}) {
        ++m_provider.m_uses;
    }
    Use(const Use&) = delete;
    ~Use() {
        --m_provider.m_uses;
        m_provider.unloadIfDue();
    }

    // Stopped when the request is, when nobody reads the reply any more, and when the provider ends.
    std::stop_token stop() const { return m_stop.get_token(); }

private:
    struct End {
        std::stop_source stop;
        void operator()() { stop.request_stop(); }
    };
    NativeProvider& m_provider;
    std::stop_source m_stop;
    std::stop_callback<End> m_onRequest, m_onReader, m_onEnding;
};

NativeProvider::NativeProvider(Services services, Models models)
    : m_services(std::move(services)), m_models(std::move(models)) {
    OrvaneLog::model.info(QString("[Model] %1 — %2 GiB free now")
                              .arg(textModel())
                              .arg(m_services.catalogue.availableGiB(), 0, 'f', 1));
}

NativeProvider::~NativeProvider() {
    m_ending.request_stop();
    m_loaded.clear();
}

QString NativeProvider::textModel() const {
    return m_models.text ? *m_models.text : m_services.catalogue.text();
}

QString NativeProvider::visionModel() const {
    if (ModelCatalogue::handlesVision(textModel())) return textModel();
    return m_models.vision ? *m_models.vision : m_services.catalogue.vision();
}

Task<NativeProvider::Loaded> NativeProvider::loaded(QString id, std::stop_token stop) {
    if (!m_loadedText.isEmpty() && m_loadedText != textModel()) {
        m_loaded.clear();
        m_loadedText.clear();
    }
    if (m_loaded.count(id)) co_return Loaded(m_loaded[id]);
    Completion<Loaded> done;
    bool isFirst = !m_loading.count(id);
    m_loading[id].push_back(done);
    if (isFirst) spawn(load(id), "NativeProvider");
    co_return co_await outcome(done, stop);
}

Task<> NativeProvider::load(QString id) {
    bool isText = id == textModel();
    if (isText) m_services.status.loadingStarted();
    Loaded model;
    std::exception_ptr failure;
    try {
        GatedHubDownloader::Request request{.id = id};
        request.progress = [&status = m_services.status](const DownloadProgress& progress) {
            status.report(progress);
        };
        ModelFiles files = co_await m_services.downloader.download(request, m_ending.get_token());
        auto open = [this, id, files] { return this->open(id, files); };
        model = co_await m_worker.run(open);
    } catch (...) {
        failure = std::current_exception();
    }
    if (model) {
        m_loaded[id] = model;
        if (isText) m_loadedText = id;
        if (isText) m_services.status.loaded();
    } else if (isText) {
        m_services.status.failed(failure);
    }
    auto waiting = std::move(m_loading[id]);
    m_loading.erase(id);
    for (auto& completion : waiting) {
        if (model) {
            completion.finish(model);
        } else {
            completion.fail(failure);
        }
    }
    unloadIfDue();
}

NativeProvider::Loaded NativeProvider::open(const QString& id, const ModelFiles& files) {
    ModelRuntime::Options options{.capacity = maxKVTokens(m_services.catalogue.hardwareTier())};
    auto model = m_services.runtime.load(files, options, m_ending.get_token());
    // Gigabytes take their time to go, and somebody may still write with them.
    auto close = [this](LoadedModel* model) { m_worker.post([model] { delete model; }); };
    Loaded loaded(new LoadedModel(id, std::move(model)), close);
    // What is slow the first time is done before a request waits for it.
    loaded->model->vocabulary();
    int anyToken = 0;
    loaded->prefix.emptyCache().read({&anyToken, 1}, m_ending.get_token());
    return loaded;
}

EventStream<InferenceEvent> NativeProvider::generate(GenerateRequest request, RequestScope scope) {
    auto [events, sink] = makeEventStream<InferenceEvent>();
    spawn(stream(std::move(request), std::move(scope), sink), "NativeProvider");
    return std::move(events);
}

Task<> NativeProvider::stream(GenerateRequest request, RequestScope scope, EventSink<InferenceEvent> sink) {
    Use use(*this, scope.stop, sink.stop());
    try {
        Loaded model = co_await loaded(textModel(), use.stop());
        Generation::Options options{
            .guided = m_services.settings.boolean("orvane.model.guidedDecoding").value_or(true),
            .reusePrefix = m_services.settings.boolean("orvane.model.reusePrefix").value_or(true),
        };
        auto generation = std::make_shared<Generation>(*model, std::move(request), options, scope.request,
                                                       sink, use.stop());
        auto write = [this, generation] {
            // Without the stop: the gate opens when the model has really ended.
            return m_worker.run([generation] { return generation->run(); });
        };
        QString reason = co_await m_gate.locked(use.stop(), write);
        sink.send({InferenceEvent::Kind::done, reason});
        sink.finish();
    } catch (...) {
        sink.fail(std::current_exception());
    }
}

Task<QString> NativeProvider::describeImage(QString path, QString prompt, RequestScope scope) {
    Use use(*this, scope.stop);
    Loaded model = co_await loaded(visionModel(), use.stop());
    auto look = [this, model, path, prompt, stop = use.stop()] {
        return m_worker.run([=] { return describePicture(*model, path, prompt, stop); });
    };
    co_return co_await m_gate.locked(use.stop(), look);
}

Task<> NativeProvider::warmUp() {
    try {
        co_await loaded(textModel(), m_ending.get_token());
    } catch (const std::exception&) {
        // The status shows it, and the next request tries again.
    }
    if (!m_services.prepareSpeech) co_return;
    try {
        co_await m_services.prepareSpeech();
    } catch (const std::exception&) {
    }
}

Task<> NativeProvider::waitUntilIdle(Duration timeout, std::stop_token stop) {
    auto idle = [this](std::stop_token stop) { return m_gate.idle(stop); };
    try {
        co_await Deadline::run(m_services.clock, timeout, stop, idle);
    } catch (const DeadlineExceeded&) {
    }
}

Task<> NativeProvider::unload() {
    if (m_gate.isBusy()) {
        m_unloadWhenIdle = true;
    } else {
        unloadNow();
    }
    co_return;
}

Task<> NativeProvider::handleMemoryPressure(bool critical) {
    forEachModel([](LoadedModel& model) {
        model.prefix.clear();
        model.grammars.clear();
    });
    if (!critical) co_return;
    m_services.settings.remove("orvane.model.preferStrongest");
    m_services.catalogue.clearResolvedAutomatic();
    m_unloadWhenIdle = true;
    unloadIfDue();
}

void NativeProvider::forgetPrefix() {
    forEachModel([](LoadedModel& model) { model.prefix.clear(); });
}

void NativeProvider::forEachModel(std::function<void(LoadedModel&)> act) {
    for (const auto& [id, model] : m_loaded) m_worker.post([model = model, act] { act(*model); });
}

void NativeProvider::unloadIfDue() {
    if (m_unloadWhenIdle && m_uses == 0 && m_loading.empty()) unloadNow();
}

void NativeProvider::unloadNow() {
    m_unloadWhenIdle = false;
    if (m_loaded.empty()) return;
    m_loaded.clear();
    m_loadedText.clear();
    m_services.status.unloaded();
    OrvaneLog::model.info("[Model] Unloaded to free unified memory.");
}

} // namespace orvane

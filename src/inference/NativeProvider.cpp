#include "inference/NativeProvider.h"

#include "base/Deadline.h"
#include "foundation/OrvaneLog.h"

namespace orvane {

class NativeProvider::Use {
public:
    Use(NativeProvider& provider, std::stop_token request, std::stop_token reader = {})
        : m_provider(provider),
          m_wanted(std::move(request), std::move(reader)),
          m_stop(m_wanted.token(), provider.m_ending.get_token()) {
        ++m_provider.m_uses;
    }
    Use(const Use&) = delete;
    ~Use() {
        --m_provider.m_uses;
        m_provider.unloadIfDue();
    }

    // Stopped when the request is, when nobody reads the reply any more, and when the provider ends.
    std::stop_token stop() const { return m_stop.token(); }

private:
    NativeProvider& m_provider;
    EitherStop m_wanted, m_stop;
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

void NativeProvider::dropOtherModels() {
    auto text = textModel(), vision = visionModel();
    std::erase_if(m_loaded, [&](const auto& entry) { return entry.first != text && entry.first != vision; });
}

Task<NativeProvider::Loaded> NativeProvider::loaded(QString id, std::stop_token stop) {
    dropOtherModels();
    if (m_loaded.count(id)) co_return Loaded(m_loaded[id]);
    Completion<Loaded> done;
    bool isFirst = !m_loading.count(id);
    m_loading[id].waiting.push_back(done);
    if (isFirst) spawn(load(id), "NativeProvider");
    co_return co_await outcome(done, stop);
}

Task<> NativeProvider::load(QString id) {
    // The status shows the chosen text model alone, and the person may choose another one meanwhile.
    auto isShown = [this, id] { return id == textModel(); };
    if (isShown()) m_services.status.loadingStarted();
    Loaded model;
    std::exception_ptr failure;
    try {
        GatedHubDownloader::Request request{.id = id};
        request.progress = [this, id, isShown](const DownloadProgress& progress) {
            // A model takes no memory before it is downloaded, so an earlier shortage no longer matters.
            m_loading[id].unloadsAtEnd = false;
            if (isShown()) m_services.status.report(progress);
        };
        ModelFiles files = co_await m_services.downloader.download(request, m_ending.get_token());
        auto open = [this, id, files] { return this->open(id, files); };
        model = co_await m_worker.run(open);
    } catch (...) {
        failure = std::current_exception();
    }

    auto load = std::move(m_loading[id]);
    m_loading.erase(id);
    if (model) {
        m_loaded[id] = model;
        dropOtherModels();
    }
    m_services.status.refreshSelection();
    if (model && isShown()) m_services.status.loaded();
    if (!model && isShown()) m_services.status.failed(failure);
    for (auto& completion : load.waiting) {
        if (model) {
            completion.finish(model);
        } else {
            completion.fail(failure);
        }
    }
    m_unloadsWhenIdle |= load.unloadsAtEnd;
    unloadIfDue();
}

NativeProvider::Loaded NativeProvider::open(const QString& id, const ModelFiles& files) {
    ModelRuntime::Options options{.capacity = maxKVTokens(m_services.catalogue.hardwareTier())};
    auto model = m_services.runtime.load(files, options, m_ending.get_token());
    // On the worker: freeing gigabytes takes a while, and a reply may still be written with them.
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
    m_unloadsWhenIdle = true;
    for (auto& [id, load] : m_loading) load.unloadsAtEnd = true;
    unloadIfDue();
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
    co_await unload();
}

void NativeProvider::forgetPrefix() {
    forEachModel([](LoadedModel& model) { model.prefix.clear(); });
}

void NativeProvider::forEachModel(std::function<void(LoadedModel&)> act) {
    for (const auto& [id, model] : m_loaded) m_worker.post([model = model, act] { act(*model); });
}

void NativeProvider::unloadIfDue() {
    if (m_uses > 0 || !std::exchange(m_unloadsWhenIdle, false) || m_loaded.empty()) return;
    m_loaded.clear();
    m_services.status.unloaded();
    OrvaneLog::model.info("[Model] Unloaded to free unified memory.");
}

} // namespace orvane

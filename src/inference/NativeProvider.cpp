/*
 * Answers text and picture requests with local models: gets the model through loaded, runs the
 * work on m_worker inside m_gate, and tries once more with a fresh load when the model was lost.
 * The bookkeeping stays on the main thread. Work in progress holds its own shared pointer to the
 * model, so taking it out of m_loaded does not free it under a running reply. A Use spans the
 * request and holds back unloading and reading ahead; when the last one ends, a postponed unload
 * takes place, or else the usual system texts may be read after a quiet spell.
 */
#include "inference/NativeProvider.h"

#include "base/Deadline.h"
#include "foundation/OrvaneLog.h"
#include "inference/Logits.h"

namespace orvane {

// Wait this long before reading ahead: a request often uses the model again soon and continues from its current state.
static constexpr Duration betweenSteps = 10s;

class NativeProvider::Use {
public:
    Use(NativeProvider& provider, std::stop_token request, std::stop_token reader = {})
        : m_provider(provider),
          m_wanted(std::move(request), std::move(reader)),
          m_stop(m_wanted.token(), provider.m_ending.get_token()) {
        ++m_provider.m_uses;
        // Only asks the reading to stop; the request then waits at the gate until the worker has
        // really let go.
        m_provider.stopReadingAhead();
    }
    Use(const Use&) = delete;
    ~Use() {
        // Comes first, because unloadIfDue and readAhead both return at once while the count is
        // above zero.
        --m_provider.m_uses;
        m_provider.m_lastUsed = m_provider.m_services.clock.steady();
        // Before readAhead, so that no reading starts on a model that is about to go.
        m_provider.unloadIfDue();
        m_provider.readAhead();
    }

    // Stopped with the request, when the reply has no reader any more, and when the provider ends.
    std::stop_token stop() const { return m_stop.token(); }

private:
    NativeProvider& m_provider;
    // m_stop is built from m_wanted's token, so m_wanted must stay declared before it.
    EitherStop m_wanted, m_stop;
};

// Marks the request as waiting: for its turn, for the load, and while its prompt is read. Ends on destruction, or when
// the worker calls the function that `end` returns.
class NativeProvider::Waiting {
public:
    explicit Waiting(const RequestScope& scope) {
        spawn(last(m_over, scope->waits.begin()), "NativeProvider");
    }
    Waiting(const Waiting&) = delete;
    ~Waiting() { m_over.finish(); }

    // The function holds its own copy of the completion, so it may be called after this object is
    // gone.
    std::function<void()> end() const {
        return [over = m_over] { over.finish(); };
    }

private:
    // Waits begin and end on the main thread.
    static Task<> last(Completion<> over, Subscription wait) {
        // Both parameters live in the coroutine's frame, so the wait does not depend on the
        // Waiting object.
        co_await over;
        wait.end();
    }
    Completion<> m_over;
};

NativeProvider::NativeProvider(Services services, Models models)
    : m_services(std::move(services)), m_models(std::move(models)) {
    OrvaneLog::model.info(QString("[Model] %1 — %2 GiB free now")
                              .arg(textModel())
                              .arg(m_services.catalogue.availableGiB(), 0, 'f', 1));
}

NativeProvider::~NativeProvider() {
    m_ending.request_stop();
    // The models' deleter posts to m_worker, which is destroyed before m_loaded because it is
    // declared later. So the models are let go here, while the worker still exists.
    m_loaded.clear();
}

QString NativeProvider::textModel() const {
    return m_models.text ? *m_models.text : m_services.catalogue.text();
}

QString NativeProvider::visionModel() const {
    // A text model that can see wins even over a picture model set in m_models, so one model in
    // memory serves both.
    if (ModelCatalogue::handlesVision(textModel())) return textModel();
    return m_models.vision ? *m_models.vision : m_services.catalogue.vision();
}

// The name that people know.
QString NativeProvider::nameOf(const QString& id) const {
    auto file = m_services.downloader.manifest().triedFile(id);
    return file.isEmpty() ? ModelCatalogue::name(id) : file;
}

void NativeProvider::dropOtherModels() {
    auto text = textModel(), vision = visionModel();
    std::erase_if(m_loaded, [&](const auto& entry) { return entry.first != text && entry.first != vision; });
}

// A model that was lost with the graphics processor is then loaded on the main processor.
bool NativeProvider::dropBroken(const Loaded& model, const std::exception_ptr& failure) {
    bool isDamaged = false;
    try {
        std::rethrow_exception(failure);
    } catch (const DamagedModel&) {
        isDamaged = true;
    } catch (const std::exception&) {
    }
    // After any other failure the model stays in memory and the caller passes the failure on.
    if (!isDamaged && !model->model->isLost()) return false;
    auto held = m_loaded.find(model->id);
    // Another call may have dropped this model and loaded the same id again; that new copy must
    // stay.
    if (held != m_loaded.end() && held->second == model) {
        m_loaded.erase(held);
        if (model->id == textModel()) m_services.status.unloaded();
        // The check that comes with a load finds the damage, and the settings offer a new download.
        if (isDamaged) {
            m_services.downloader.distrust(model->id);
            spawn(warmUp(), "Checking a damaged model");
        }
    }
    // True for a lost model even if another call has already dropped it, so that each request it
    // failed gets its second attempt.
    return !isDamaged;
}

Task<NativeProvider::Loaded> NativeProvider::loaded(QString id, std::stop_token stop, Missing missing) {
    dropOtherModels();
    if (m_loaded.count(id)) {
        // The status may still show a failed download of another model.
        if (id == textModel()) m_services.status.loaded();
        co_return Loaded(m_loaded[id]);
    }
    // Only download() allows fetching. The check comes before joining a load, so a request fails
    // here, rather than waits, for as long as the files are not cached.
    if (missing == Missing::fails && !m_services.downloader.isCached(id)) {
        if (id != textModel()) m_services.status.pictureModelMissing.send();
        throw InferenceError(InferenceError::Kind::unavailable,
                             "no model: " + id + " is not on this computer.");
    }
    Completion<Loaded> done;
    // Must be read before the next line, which creates the entry.
    bool isFirst = !m_loading.count(id);
    m_loading[id].waiting.push_back(done);
    // The load does not get the caller's stop: one caller that gives up must not end it for the
    // others.
    if (isFirst) spawn(load(id), "NativeProvider");
    co_return co_await outcome(done, stop);
}

Task<> NativeProvider::load(QString id) {
    // The status shows only the chosen text model, and the person may choose another one meanwhile.
    auto isShown = [this, id] { return id == textModel(); };
    // isShown is asked anew at each step, since the choice can change during any co_await.
    if (isShown()) m_services.status.loadingStarted();
    Loaded model;
    std::exception_ptr failure;
    try {
        GatedHubDownloader::Request request{.id = id};
        request.progress = [this, id, isShown](const DownloadProgress& progress) {
            // A model takes no memory before it is downloaded, so an earlier shortage no longer matters.
            m_loading[id].unloadsAtEnd = false;
            m_loading[id].outOfMemory = std::stop_source();
            if (isShown()) m_services.status.report(progress);
        };
        ModelFiles files = co_await m_services.downloader.download(request, m_ending.get_token());
        // Taken after the download, because each progress report replaces the source and an
        // earlier token would belong to an old one.
        EitherStop stop(m_ending.get_token(), m_loading[id].outOfMemory.get_token());
        // Reads ahead only when no request is waiting.
        bool isAhead = isShown() && m_usual && m_uses == 0 && reusesPrefix();
        // m_usual is called here on the main thread; the worker gets only the finished list, which
        // is empty when requests are waiting.
        auto usual = isAhead ? m_usual() : std::vector<GenerateRequest>();
        auto open = [this, id, files, usual, stop = stop.token()] {
            return this->open(id, files, usual, stop);
        };
        model = co_await m_worker.run(open);
    } catch (const VerificationError&) {
        failure = std::current_exception();
    } catch (const Error& error) {
        // The runtime's own words are for developers.
        bool isRuntimes = error.domain == "model runtime";
        failure = isRuntimes ? std::make_exception_ptr(
                      Error(error.domain, error.code,
                            "The model " + nameOf(id) + " cannot be loaded: " + error.description))
                             : std::current_exception();
    } catch (...) {
        failure = std::current_exception();
    }
    // Tells those who wait the real reason instead of a mere stop. A load that was complete before
    // it noticed the stop is kept.
    if (!model && m_loading[id].outOfMemory.stop_requested())
        failure = std::make_exception_ptr(
            InferenceError(InferenceError::Kind::unavailable, "Out of memory: the model was not loaded."));

    // The entry goes before anyone is resumed, so that a caller who asks again after a failure
    // starts a new load instead of joining this one.
    auto load = std::move(m_loading[id]);
    m_loading.erase(id);
    if (model) {
        m_loaded[id] = model;
        // The flag spoke for the model that was in memory before.
        m_hasReadAhead = false;
        // If the person chose another model meanwhile, this drops the one just loaded; those who
        // wait still get it through their completions.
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
    // Keeps a request to unload that came during the load. Callers that still hold a Use put it
    // off further.
    m_unloadsWhenIdle |= load.unloadsAtEnd;
    unloadIfDue();
    readAhead();
}

NativeProvider::Loaded NativeProvider::open(const QString& id, const ModelFiles& files,
                                            const std::vector<GenerateRequest>& usual,
                                            const std::stop_token& stop) {
    ModelRuntime::Options options{.capacity = maxKVTokens(m_services.catalogue.hardwareTier())};
    // The stop may have come while this job queued behind other work on the worker.
    throwIfStopped(stop);
    auto model = m_services.runtime.load(files, options, stop);
    // On the worker: freeing gigabytes takes a while, and a reply may still be written with them.
    auto close = [this](LoadedModel* model) { m_worker.post([model] { delete model; }); };
    Loaded loaded(new LoadedModel(id, std::move(model), m_services.beginnings), close);
    // The first read is slow, so do it before a request waits for it.
    int anyToken = 0;
    loaded->prefix.emptyCache().read({&anyToken, 1}, stop);
    loadSystemTexts(*loaded, usual, stop);
    return loaded;
}

// Adds the model's name to a DamagedModel.
static std::exception_ptr named(const std::exception_ptr& failure, const QString& model) {
    try {
        std::rethrow_exception(failure);
    } catch (const DamagedModel&) {
        return std::make_exception_ptr(DamagedModel(model));
    } catch (...) {
        return failure;
    }
}

EventStream<InferenceEvent> NativeProvider::generate(GenerateRequest request, RequestScope scope) {
    auto [events, sink] = makeEventStream<InferenceEvent>();
    // The caller gets the stream at once; failures, those of loading included, arrive through the
    // sink.
    spawn(stream(std::move(request), std::move(scope), sink), "NativeProvider");
    return std::move(events);
}

Task<> NativeProvider::stream(GenerateRequest request, RequestScope scope, EventSink<InferenceEvent> sink) {
    // Lives until the sink has its end or its failure, so no unload can slip in between loading
    // and writing.
    Use use(*this, scope.stop, sink.stop());
    try {
        auto reason = co_await write(std::move(request), std::move(scope), sink, use.stop());
        sink.send({InferenceEvent::Kind::done, reason});
        sink.finish();
    } catch (...) {
        sink.fail(std::current_exception());
    }
}

Task<QString> NativeProvider::write(GenerateRequest request, RequestScope scope,
                                    EventSink<InferenceEvent> sink, std::stop_token stop) {
    Generation::Options options{
        .guided = m_services.settings.boolean("orvane.model.guidedDecoding").value_or(true),
        .reusePrefix = reusesPrefix(),
    };
    for (int attempt = 1;; ++attempt) {
        // One for each attempt: a second load makes the request wait again.
        Waiting waiting(scope);
        Loaded model = co_await loaded(textModel(), stop);
        // Takes a copy of the request, since a second attempt needs it whole.
        auto generation = std::make_shared<Generation>(*model, request, options, scope.request, sink, stop);
        generation->onBegin = waiting.end();
        auto run = [this, generation] {
            // Without the stop: the gate must stay closed until the model has really ended.
            return m_worker.run([generation] { return generation->run(); });
        };
        std::exception_ptr failure;
        try {
            co_return co_await m_gate.locked(stop, run);
        } catch (const Error&) {
            failure = named(std::current_exception(), nameOf(model->id));
        }
        // dropBroken runs first even on the second attempt, so a model that breaks again is
        // dropped although the request now fails.
        if (!dropBroken(model, failure) || attempt == 2) std::rethrow_exception(failure);
        // Parts of the first attempt's reply may already have been sent; the reply now begins
        // anew.
        sink.send({InferenceEvent::Kind::restart, {}});
    }
}

Task<QString> NativeProvider::describeImage(QString path, QString prompt, RequestScope scope) {
    Use use(*this, scope.stop);
    for (int attempt = 1;; ++attempt) {
        Waiting waiting(scope);
        Loaded model = co_await loaded(visionModel(), use.stop());
        // Holds the model by shared pointer through the whole job. No restart event is needed on a
        // second attempt, as the description is returned in one piece.
        auto look = [this, model, path, prompt, begun = waiting.end(), stop = use.stop()] {
            return m_worker.run([=] { return describePicture(*model, path, prompt, begun, stop); });
        };
        std::exception_ptr failure;
        try {
            co_return co_await m_gate.locked(use.stop(), look);
        } catch (const Error&) {
            failure = named(std::current_exception(), nameOf(model->id));
        }
        if (!dropBroken(model, failure) || attempt == 2) std::rethrow_exception(failure);
    }
}

std::shared_ptr<const TextMeasure> NativeProvider::measure() const {
    auto model = m_loaded.find(textModel());
    // Until the text model is in memory, the base class's measure has to do.
    if (model == m_loaded.end()) return InferenceProvider::measure();
    return model->second->vocabulary;
}

Task<> NativeProvider::warmUp() {
    try {
        // Missing::fails applies here, so warming up never starts a download.
        co_await loaded(textModel(), m_ending.get_token());
    } catch (const std::exception&) {
        // The status shows the failure, and the next request tries again.
    }
    co_await prepareSpeech();
}

Task<> NativeProvider::download() {
    std::exception_ptr blindness;
    try {
        try {
            co_await fetchEyes();
        } catch (const Error&) {
            // The text model does not wait for the picture model.
            blindness = std::current_exception();
        }
        co_await loaded(textModel(), m_ending.get_token(), Missing::isDownloaded);
        // Shown again, because loading the text model has since replaced the status that fetchEyes
        // set.
        if (blindness) m_services.status.failed(blindness);
    } catch (const std::exception&) {
        // The status shows the failure.
    }
    co_await prepareSpeech();
}

// The model that reads pictures for one that cannot.
Task<> NativeProvider::fetchEyes() {
    auto text = textModel(), eyes = visionModel();
    bool needsNone =
        eyes == text || ModelCatalogue::usesOCROnlyVision(m_services.catalogue.physicalGiB(), text);
    if (needsNone || m_services.downloader.isCached(eyes)) co_return;
    m_services.status.loadingStarted();
    GatedHubDownloader::Request request{.id = eyes};
    request.progress = [this](const DownloadProgress& progress) {
        m_services.status.report(progress, ModelStatus::Part::eyes);
    };
    std::exception_ptr failure;
    try {
        co_await m_services.downloader.download(request, m_ending.get_token());
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure) {
        // Ends the progress display if the text model is in memory; otherwise its own load sets
        // the status next.
        if (isReady()) m_services.status.loaded();
        co_return;
    }
    m_services.status.failed(failure);
    std::rethrow_exception(failure);
}

Task<> NativeProvider::prepareSpeech() {
    if (!m_services.prepareSpeech) co_return;
    try {
        co_await m_services.prepareSpeech();
    } catch (const std::exception&) {
    }
}

Task<> NativeProvider::waitUntilIdle(Duration timeout, std::stop_token stop) {
    // Prevents reading ahead meanwhile.
    Use use(*this, stop);
    auto idle = [this](std::stop_token stop) { return m_gate.idle(stop); };
    try {
        // Running out of time is no error: the caller returns normally and cannot tell it from an
        // idle model.
        co_await Deadline::run(m_services.clock, timeout, stop, idle);
    } catch (const DeadlineExceeded&) {
    }
}

Task<> NativeProvider::unload() {
    m_unloadsWhenIdle = true;
    // Loads need their own mark, because unloadIfDue uses up m_unloadsWhenIdle even when no model
    // is in memory yet.
    for (auto& [id, load] : m_loading) load.unloadsAtEnd = true;
    unloadIfDue();
    co_return;
}

Task<> NativeProvider::handleMemoryPressure(bool critical) {
    // Posted to the worker, so the caches are emptied between jobs and not during a reply.
    forEachModel([](LoadedModel& model) {
        model.prefix.clear();
        model.grammars.clear();
    });
    if (!critical) co_return;
    // Stops the opening of a model, not a download: the next progress report there replaces the
    // source.
    for (auto& [id, load] : m_loading) load.outOfMemory.request_stop();
    m_services.settings.remove(ModelCatalogue::preferStrongestSetting);
    m_services.catalogue.clearResolvedAutomatic();
    co_await unload();
}

void NativeProvider::forgetPrefix() {
    forEachModel([](LoadedModel& model) { model.prefix.clear(); });
    // Other tools mean other system texts.
    stopReadingAhead();
    m_hasReadAhead = false;
    // Returns at once if a reading is still being stopped; readAheadNow calls it again when that
    // has ended.
    readAhead();
}

// Ahead of requests

void NativeProvider::expect(std::function<std::vector<GenerateRequest>()> usual) {
    m_usual = std::move(usual);
    stopReadingAhead();
    m_hasReadAhead = false;
    readAhead();
}

void NativeProvider::readAhead() {
    // Called whenever one of these conditions may have changed, so returning early loses nothing.
    if (!m_usual || m_hasReadAhead || m_readingAhead || m_uses > 0) return;
    auto model = m_loaded.find(textModel());
    if (model == m_loaded.end() || !reusesPrefix()) return;
    // With a last use 4 s ago, calm is 4 s and the timer runs for 6 s. Without any use yet, calm
    // is the full 10 s and reading starts now.
    auto calm = m_lastUsed ? m_services.clock.steady() - *m_lastUsed : betweenSteps;
    if (calm < betweenSteps) {
        m_later = m_services.clock.after(betweenSteps - calm, [this] { readAhead(); });
        return;
    }
    // Set before the spawn, as it also marks that a reading is under way.
    m_readingAhead.emplace();
    spawn(readAheadNow(model->second, m_readingAhead->get_token()), "Reading ahead");
}

Task<> NativeProvider::readAheadNow(Loaded model, std::stop_token stop) {
    // Let the caller finish first.
    co_await nextTurn();
    EitherStop either(stop, m_ending.get_token());
    auto usual = m_usual ? m_usual() : std::vector<GenerateRequest>();
    auto read = [this, model, usual, stop = either.token()] {
        return m_worker.run([=] { readSystemTexts(*model, usual, stop); });
    };
    try {
        co_await m_gate.locked(either.token(), read);
        m_hasReadAhead = true;
    } catch (const Cancelled&) {
        // A request came first; what was read by then serves it.
    } catch (const Error& error) {
        OrvaneLog::model.warning("[Model] Could not read ahead: " + error.description);
        // Counts as done despite the failure; otherwise the call below would start the same
        // reading again at once.
        m_hasReadAhead = true;
    }
    // Must precede readAhead, which does nothing while this is set.
    m_readingAhead.reset();
    readAhead();
}

void NativeProvider::forEachModel(std::function<void(LoadedModel&)> act) {
    // Each job has its own shared pointer, so the model outlasts an unload that comes before the
    // job runs.
    for (const auto& [id, model] : m_loaded) m_worker.post([model = model, act] { act(*model); });
}

void NativeProvider::unloadIfDue() {
    // The order matters: while a Use exists, the exchange is not reached and the wish to unload is
    // kept.
    if (m_uses > 0 || !std::exchange(m_unloadsWhenIdle, false) || m_loaded.empty()) return;
    // The reading holds the model too, and its memory is freed only when the last holder lets go.
    stopReadingAhead();
    m_loaded.clear();
    m_services.status.unloaded();
    OrvaneLog::model.info("[Model] Unloaded to free unified memory.");
}

} // namespace orvane

/*
 * Keeps one speech model in memory and transcribes with it, while that model may be fetched,
 * replaced or unloaded between any two suspensions. prepare starts or joins a shared Load, which
 * downloads the file, opens it on one worker and publishes the model at the end; listen
 * transcribes on the other worker. The engine's own stop token ends waiting callers, and the token
 * of a Load ends that attempt. When no model is loaded and the chosen one is not on disk, listen
 * hands the sound to a second engine.
 */
#include "voice/SpeechEngine.h"

#include "foundation/OrvaneLog.h"

namespace orvane {

// One attempt to fetch and load a model. All callers that need the model share it.
struct SpeechEngine::Load {
    QString name;
    std::stop_source stop;
    Signal<double> progress;
    Signal<> ended;
    bool hasEnded = false;
    // Another model was chosen in the meantime.
    bool isReplaced = false;
    std::exception_ptr error;
};

QString SpeechEngine::chosenModel(const Settings& settings) {
    auto chosen = settings.text(modelSetting).value_or("");
    return chosen.isEmpty() ? forRequests[0] : chosen;
}

SpeechEngine::SpeechEngine(QString model, GatedHubDownloader& downloader, SpeechRecogniser& recogniser)
    : m_name(std::move(model)), m_downloader(downloader), m_recogniser(recogniser) {}

double SpeechEngine::missingGigabytes() const {
    if (isInstalled()) return 0;
    static const std::map<QString, double> sizes{
        {wakeModel, 0.1}, {forRequests[0], 0.5}, {forRequests[1], 1.6}};
    auto size = sizes.find(m_name);
    // A model that is not in the table also gives 0, so 0 alone does not show that the model is
    // installed.
    return size == sizes.end() ? 0 : size->second;
}

SpeechEngine::~SpeechEngine() {
    m_life.request_stop();
    if (m_load) m_load->stop.request_stop();
}

Task<> SpeechEngine::prepare(std::function<void(double)> onProgress, std::stop_token stop) {
    EitherStop either(stop, m_life.get_token());
    // A loaded model keeps working after its file was deleted, but only until the program ends.
    while (!isReady() || !isInstalled()) {
        if (!m_load || m_load->hasEnded) {
            m_load = std::make_shared<Load>(Load{.name = m_name});
            spawn(load(m_load), "Speech model");
        }
        // This copy keeps the attempt alive, because unload and switchModel reset m_load while
        // callers wait.
        auto running = m_load;
        // The ended signal is sent once, so waiting for an attempt that is already over would not
        // finish.
        if (!running->hasEnded) {
            // A caller that stops means the download itself.
            std::stop_callback passOn(stop, [&] { running->stop.request_stop(); });
            Completion<> ended;
            auto ending = running->ended.connect([ended] { ended.finish(); });
            auto reporting = running->progress.connect([&](double fraction) {
                if (onProgress) onProgress(fraction);
            });
            co_await outcome(ended, either.token());
        }
        throwIfStopped(either.token());
        // When switchModel replaces an attempt, its error is not passed on: the loop goes round
        // again with the new name.
        if (running->error && !running->isReplaced) std::rethrow_exception(running->error);
    }
    if (onProgress) onProgress(1);
}

// After a stop the engine may be destroyed, so nothing of it is used then.
Task<> SpeechEngine::load(std::shared_ptr<Load> load) {
    auto stop = load->stop.get_token();
    try {
        GatedHubDownloader::Request request{.id = load->name};
        request.progress = [load](const DownloadProgress& progress) {
            if (progress.total) load->progress.send(double(progress.received) / double(*progress.total));
        };
        auto files = co_await m_downloader.download(request, stop);
        throwIfStopped(stop);
        auto open = [&recogniser = m_recogniser, weights = files.weights, stop] {
            return std::shared_ptr<SpeechModel>(recogniser.load(weights, stop));
        };
        auto model = co_await m_loader.run(open, stop);
        throwIfStopped(stop);
        // Until here the old model serves listen, and a failed attempt leaves it in place.
        m_model = std::move(model);
        m_loadedName = load->name;
        if (m_standIn) m_standIn->unload();
    } catch (...) {
        load->error = std::current_exception();
    }
    // Set before the signal, so that a caller woken by it starts a new attempt instead of joining
    // this one.
    load->hasEnded = true;
    load->ended.send();
}

Task<SpeechEngine::Heard> SpeechEngine::listen(Samples samples, SpeechModel::Options options,
                                               std::stop_token stop) {
    EitherStop either(stop, m_life.get_token());
    // Memory may run short while the model loads. Try again, because somebody who spoke is waiting.
    for (int tries = 0; !m_model && tries < 3; ++tries) {
        if (!isInstalled()) {
            auto other = standInOnDisk();
            if (!other) throw Error("speech", 0, "The speech model is not loaded.");
            if (!m_standIn) m_standIn = std::make_unique<SpeechEngine>(*other, m_downloader, m_recogniser);
            m_standIn->switchModel(*other);
            co_return co_await m_standIn->listen(std::move(samples), options, stop);
        }
        try {
            co_await prepare({}, stop);
        } catch (const Cancelled&) {
            // The cancellation may come from unload or from another caller that shared the load.
            // It ends this call only if this caller or the engine was stopped; otherwise the next
            // try loads again.
            throwIfStopped(either.token());
        }
    }
    if (!m_model) throw Error("speech", 0, "There is no memory for the speech model.");
    if (samples.empty()) co_return Heard{.noSpeechProbability = 1};
    // The job holds its own reference to the model, so neither unload nor a newly loaded model can
    // free it during the transcription.
    auto transcribe = [model = m_model, samples = std::move(samples), options, stop = either.token()] {
        return model->transcribe(samples, options, stop);
    };
    co_return co_await m_worker.run(transcribe, either.token());
}

std::optional<QString> SpeechEngine::standInOnDisk() const {
    // The small model only recognises the name.
    if (m_name == wakeModel) return {};
    for (auto* other : forRequests) {
        if (other != m_name && m_downloader.isCached(other)) return other;
    }
    return {};
}

void SpeechEngine::unload() {
    if (m_standIn) m_standIn->unload();
    // A download uses no memory, so it continues.
    if (m_load && isInstalled()) {
        m_load->stop.request_stop();
        m_load.reset();
    }
    if (!m_model) return;
    // The engine's reference moves into an empty job, so that the model is let go on the worker
    // that uses it and not here on the main thread.
    m_worker.post([model = std::move(m_model)] {});
    m_model.reset();
    OrvaneLog::voice.info("[Speech] The recogniser of " + m_loadedName + " was unloaded.");
}

static Task<> prepareQuietly(SpeechEngine& engine) {
    try {
        co_await engine.prepare();
    } catch (const Error& error) {
        OrvaneLog::voice.warning("[Speech] The chosen model cannot be used: " + error.description);
    }
}

void SpeechEngine::switchModel(const QString& name) {
    if (name == m_name) return;
    m_name = name;
    if (m_load) {
        // Marked before the stop, because request_stop runs its callbacks at once and prepare must
        // find the mark when it looks at the error.
        m_load->isReplaced = true;
        m_load->stop.request_stop();
        m_load.reset();
    }
    if (isInstalled()) spawn(prepareQuietly(*this), "Speech model");
}

} // namespace orvane

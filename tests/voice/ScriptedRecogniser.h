// Speech models on the disk, and a recogniser that understands what a test wants.
#pragma once

#include "base/Files.h"
#include "base/JsonValue.h"
#include "support/Await.h"
#include "voice/SpeechEngine.h"

#include <QDateTime>
#include <QDir>

#include <atomic>
#include <cmath>

namespace orvane {

// Understands every sound as `text`, or what `listen` makes of it.
class ScriptedRecogniser : public SpeechRecogniser {
public:
    using Heard = SpeechModel::Heard;
    using Listen = std::function<Heard(const QString& model, const Samples&, const SpeechModel::Options&)>;

    void understands(const QString& text) {
        understands([text](auto&...) { return Heard{.text = text, .language = "en"}; });
    }
    void understands(Listen listen) {
        std::lock_guard lock(m_mutex);
        m_listen = std::move(listen);
    }
    // How often it was asked.
    std::atomic<int> asked = 0, loads = 0;
    // Set, it works on until somebody stops it.
    std::atomic<bool> hangs = false, hangsLoading = false;

    std::unique_ptr<SpeechModel> load(const QString& weights, const std::stop_token& stop) override {
        hang(hangsLoading, stop);
        ++loads;
        return std::make_unique<Model>(*this, weights.section('/', -1));
    }

private:
    struct Model : SpeechModel {
        Model(ScriptedRecogniser& owner, QString name) : owner(owner), name(std::move(name)) {}
        Heard transcribe(const Samples& samples, const Options& options,
                         const std::stop_token& stop) override {
            ++owner.asked;
            hang(owner.hangs, stop);
            std::lock_guard lock(owner.m_mutex);
            return owner.m_listen(name, samples, options);
        }
        ScriptedRecogniser& owner;
        QString name;
    };
    static void hang(const std::atomic<bool>& hangs, const std::stop_token& stop) {
        while (hangs) {
            throwIfStopped(stop);
            std::this_thread::yield();
        }
        throwIfStopped(stop);
    }

    std::mutex m_mutex;
    Listen m_listen = [](auto&...) { return Heard(); };
};

struct SpeechModels {
    HubCache cache;
    Clock& clock;
    Settings settings;
    HubClient hub{cache, clock, QUrl("http://127.0.0.1:9")};
    GatedHubDownloader downloader{NetworkGate::closed(), hub, clock};
    ScriptedRecogniser recogniser;
    SpeechEngine speech{SpeechEngine::chosenModel(settings), downloader, recogniser};
    SpeechEngine wakeSpeech{SpeechEngine::wakeModel, downloader, recogniser};

    SpeechModels(const QString& folder, Clock& clock) : cache{folder}, clock(clock) { install(); }
    // What still reads a model needs the downloader.
    ~SpeechModels() {
        speech.unload();
        wakeSpeech.unload();
        await(downloader.stopDownloads());
    }

    void install() { install(cache); }
    static void install(const HubCache& cache,
                        std::vector<QString> names = {"ggml-tiny.bin", "ggml-small.bin"}) {
        auto repository = cache.repositoryFolder("ggerganov/whisper.cpp"),
             folder = repository + "/snapshots/commit";
        Files::write(repository + "/refs/main", "commit");
        for (const auto& name : names) Files::write(folder + "/" + name, "a model");
        // As if they had been verified before: they are no real ones.
        JsonObject stamps;
        for (const auto& file : QDir(folder).entryInfoList({"ggml-*"})) {
            auto modified = double(file.lastModified().toMSecsSinceEpoch()) / 1000;
            stamps.set(file.fileName(),
                       JsonObject{{"size", file.size()}, {"mtime", modified}, {"sha256", "known"}});
        }
        Files::write(folder + "/.orvane-shard-digests.json", JsonValue(stamps).toJson());
    }
    void remove() { Files::remove(cache.root); }
};

// A voice as far as its loudness and pitch go, and silence.
inline Samples sound(Duration length, float loudness = 0.3f) {
    Samples samples(size_t(seconds(length) * samplesPerSecond));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = loudness * std::sin(2 * float(M_PI) * 300 * float(i) / samplesPerSecond);
    return samples;
}

// In the pieces in which a microphone brings it, as time goes on.
template <class Take>
void inPieces(ManualClock& clock, const Samples& samples, Take take) {
    constexpr size_t piece = 640;
    for (size_t at = 0; at < samples.size(); at += piece) {
        auto end = std::min(at + piece, samples.size());
        clock.advance(40ms);
        take(Samples(samples.begin() + long(at), samples.begin() + long(end)));
        settle();
    }
}

} // namespace orvane

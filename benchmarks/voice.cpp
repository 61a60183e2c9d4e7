// Measures listening for the name in a quiet room, beside a bare look at the same sound; and turning speech into text,
// beside the bare recogniser. The model is small, but built like real ones.
#include "base/Files.h"
#include "inference/whisper/WhisperRecogniser.h"
#include "support/Comparison.h"
#include "support/Finished.h"
#include "voice/VoiceInput.h"
#include "voice/VoiceListeningGate.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>

#include <cmath>
#include <random>
#include <thread>

using namespace orvane;

// A steady tone of 300 Hz in place of speech; its peak of 0.3 is a hundred times the spread of the
// noise in room().
static Samples voice(Duration length) {
    Samples samples(size_t(seconds(length) * samplesPerSecond));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = 0.3f * std::sin(2 * float(M_PI) * 300 * float(i) / samplesPerSecond);
    return samples;
}

// The fixed seed gives the same noise on every run, so that rounds and runs can be compared.
static Samples room(Duration length) {
    std::mt19937 random(1);
    std::normal_distribution<float> value(0, 0.003f);
    Samples samples(size_t(seconds(length) * samplesPerSecond));
    for (float& sample : samples) sample = value(random);
    return samples;
}

// The whole way of the sound, from the gate on. Its clock follows the sound and not real time.
struct Listener {
    // The order of these members matters: most are built from the ones above them, and are
    // destroyed before them.
    QTemporaryDir folder;
    ManualClock clock;
    HubCache cache{folder.path()};
    HubClient hub{cache, clock, QUrl("http://127.0.0.1:9")};
    // Nobody publishes this model, so it has no digest.
    ModelManifest manifest{
        {{"openai_whisper-small", "ggerganov/whisper.cpp", "main", {{"ggml-small.bin", ""}}}}};
    // With the gate closed, the model has to come from the cache that the constructor fills.
    GatedHubDownloader downloader{NetworkGate::closed(), hub, clock, manifest};
    WhisperRecogniser recogniser;
    SpeechEngine speech{"openai_whisper-small", downloader, recogniser};
    SpeechEngine wakeSpeech{SpeechEngine::wakeModel, downloader, recogniser};
    // The gate writes into both sinks. The stream of sound goes to input in the constructor, while
    // nothing here reads that of bargeIn.
    std::pair<SoundStream, SoundSink> sound = makeEventStream<SoundPiece>(),
                                      bargeIn = makeEventStream<SoundPiece>();
    VoiceListeningGate gate{sound.second, bargeIn.second};
    VoiceInput input{speech, wakeSpeech, clock, VADMode::adaptive, AppLanguage::en};
    // Set by onEvent and cleared by understand(), which waits for it.
    std::optional<VoiceInput::Event> last;

    // Lays out a cache as if the model had been downloaded: refs/main names the snapshot folder,
    // and the file in it has the name from the manifest. These names must stay in step.
    Listener() {
        auto repository = cache.repositoryFolder("ggerganov/whisper.cpp");
        Files::write(repository + "/refs/main", "commit");
        Files::makeFolder(repository + "/snapshots/commit");
        // An absolute path, since a relative link would be resolved from the folder of the link.
        QFile::link(QFileInfo(TEST_SPEECH_MODEL).absoluteFilePath(),
                    repository + "/snapshots/commit/ggml-small.bin");
        // Set before run() starts, so that no event is lost.
        input.onEvent = [this](const VoiceInput::Event& event) { last = event; };
        spawn(input.run(std::move(sound.first)), "benchmark");
    }

    // At 16,000 samples a second, 683 samples last 42.7 ms, which the clock follows in steps of 43
    // ms. A second makes 24 pieces, the last with 291 samples. The events are processed after each
    // piece so that the input can work on it before the next arrives.
    void hear(const Samples& samples) {
        constexpr size_t piece = 683;
        for (size_t at = 0; at < samples.size(); at += piece) {
            auto end = std::min(at + piece, samples.size());
            clock.advance(43ms);
            gate.take(Samples(samples.begin() + long(at), samples.begin() + long(end)), clock.steady());
            QCoreApplication::processEvents();
        }
    }
};

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    Comparison bench("Listening");
    Listener listener;

    const auto second = room(1s);
    // Volatile, so that the compiler cannot drop the reference as work without a result.
    volatile float level = 0;
    bench.row(
        "a second of a quiet room", [&] { listener.hear(second); }, [&] { level = soundLevel(second); },
        {.atMost = 10ms});

    // Long enough to be looked at once.
    const auto said = voice(5s), pause = room(1s);
    // A model of its own from the same file, for the bare reference and the stops.
    auto model = listener.recogniser.load(TEST_SPEECH_MODEL, {});
    // Prepares the engine ahead, so that loading does not count in the first round. The lambda
    // makes a Task<bool> of it, whose result finished() can keep.
    finished([](SpeechEngine& engine) -> Task<bool> {
        co_await engine.prepare();
        co_return true;
    }(listener.speech));
    auto understand = [&] {
        listener.input.wakeUp();
        // Without this, the event of an earlier round would end the wait below at once.
        listener.last.reset();
        listener.hear(said);
        // A real clock, because the listener's own moves only when hear() advances it. It starts
        // after the speech, and the pause is fed as fast as it is taken, so its second is not
        // waited for.
        SystemClock clock;
        auto start = clock.steady();
        listener.hear(pause);
        while (!listener.last) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        return clock.steady() - start;
    };
    // Transcribes the same six seconds, speech and pause, in one call. They are joined before the
    // clock starts, so the copying does not count.
    auto transcribe = [&] {
        SystemClock clock;
        auto all = said;
        all.insert(all.end(), pause.begin(), pause.end());
        auto start = clock.steady();
        model->transcribe(all, {.language = "en"}, {});
        return clock.steady() - start;
    };
    bench.rowOfTimes("from the end of a request to its text", understand, transcribe, {.moreAtMost = 50ms},
                     10);

    // As long as a request can be.
    const auto speech = voice(15s);
    // Measures from the request to stop until transcribe() has returned. The transcription must
    // still be running after the 10 ms, or the difference would be negative.
    auto stopped = [&] {
        std::stop_source stop;
        SystemClock clock;
        Duration asked{0};
        std::thread person([&] {
            std::this_thread::sleep_for(10ms);
            asked = clock.steady();
            stop.request_stop();
        });
        // Being cancelled is the expected end here and not an error.
        try {
            model->transcribe(speech, {.language = "en"}, stop.get_token());
        } catch (const Cancelled&) {
        }
        auto end = clock.steady();
        // The other thread writes asked, so it may be read only after the join. The end was noted
        // before, so that joining does not count.
        person.join();
        return end - asked;
    };
    // The reference is a whole transcription of six seconds, there just for scale; the goal is on
    // the time alone.
    bench.rowOfTimes("a stop while it is being understood", stopped, transcribe, {.atMost = 200ms}, 5);
    return bench.exitCode();
}

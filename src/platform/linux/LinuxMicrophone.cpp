/*
 * Records the default input on a thread of its own and hands the sound to a listener in pieces.
 * start closes what ran before, puts a new door before the listener and runs listen on a new
 * thread. listen connects to the sound server, opens a Recording and then loops around a wait, in
 * which sound is read and changes are noticed. It swaps the source while the echo canceller is at
 * work, and ends after reporting a lost stream or server.
 */
#include "platform/linux/LinuxMicrophone.h"

#include <condition_variable>

namespace orvane {

namespace {

class Recording {
public:
    // Without a `source`, the default input follows the person's choice.
    Recording(SoundServer& server, const char* source, const Microphone::Listener& listener)
        : m_listener(listener) {
        constexpr pa_sample_spec format{
            .format = PA_SAMPLE_FLOAT32NE, .rate = samplesPerSecond, .channels = 1};
        // The first channel alone: a mix of several would cancel parts of a voice.
        pa_channel_map first;
        pa_channel_map_init(&first);
        first.channels = 1;
        first.map[0] = PA_CHANNEL_POSITION_FRONT_LEFT;
        constexpr uint32_t anySize = uint32_t(-1);
        const pa_buffer_attr pieces{.maxlength = anySize,
                                    .tlength = anySize,
                                    .prebuf = anySize,
                                    .minreq = anySize,
                                    .fragsize = pieceLength * sizeof(float)};
        m_stream = pa_stream_new(server.context(), "Voice", &format, &first);
        bool isAsked =
            m_stream && pa_stream_connect_record(m_stream, source, &pieces, PA_STREAM_ADJUST_LATENCY) == 0;
        bool isAnswered = isAsked && server.waitUntil([this] {
            return pa_stream_get_state(m_stream) != PA_STREAM_CREATING;
        });
        if (isAnswered && isRunning()) return;
        // A constructor that throws gets no destructor call, so the stream is released here.
        end();
        throw Error("sound", isAsked && !isAnswered ? Microphone::tooSlow : 0,
                    "The microphone cannot be opened.");
    }
    Recording(const Recording&) = delete;
    ~Recording() { end(); }

    bool isRunning() const { return pa_stream_get_state(m_stream) == PA_STREAM_READY; }

    // Passes the sound on in longer pieces: some servers deliver tiny ones, which tell nothing of a voice.
    void read() {
        const void* data = nullptr;
        size_t size = 0;
        while (isRunning() && pa_stream_readable_size(m_stream) > 0
               && pa_stream_peek(m_stream, &data, &size) == 0 && size > 0) {
            // No data means a gap.
            auto* samples = static_cast<const float*>(data);
            if (samples) m_piece.insert(m_piece.end(), samples, samples + size / sizeof(float));
            // A gap must be dropped too, or the next peek would return it again.
            pa_stream_drop(m_stream);
            // Pieces may be longer than pieceLength: if that is 2048, deliveries of 480 samples
            // are passed on with the fifth, as 2400. A shorter rest waits for the next read.
            if (m_piece.size() >= pieceLength) m_listener(std::exchange(m_piece, {}));
        }
    }

private:
    void end() {
        if (!m_stream) return;
        pa_stream_disconnect(m_stream);
        pa_stream_unref(m_stream);
    }

    // Some 40 ms.
    static constexpr uint32_t pieceLength = 2048 * samplesPerSecond / 48'000;

    const Microphone::Listener& m_listener;
    pa_stream* m_stream = nullptr;
    Samples m_piece;
};

bool hasMicrophone(SoundServer& server) {
    auto input = server.defaults().input;
    if (input.isEmpty()) return false;
    bool is = false;
    // The callback comes once more at the end, with a null info. For an unknown name the answer
    // stays false.
    server.finish(pa_context_get_source_info_by_name(
        server.context(), input,
        [](pa_context*, const pa_source_info* info, int, void* is) {
            // Other sources only repeat what an output plays.
            if (info) *static_cast<bool*>(is) = info->monitor_of_sink == PA_INVALID_INDEX;
        },
        &is));
    return is;
}

// The sound server starts a moment after login, and restarts after an update.
void waitForServer(const std::stop_token& stop) {
    std::mutex mutex;
    std::condition_variable_any never;
    while (!SoundServer(stop).isConnected()) {
        std::unique_lock lock(mutex);
        // Nothing notifies this condition: only the two seconds or a stop request end the wait.
        never.wait_for(lock, stop, 2s, [] { return false; });
        throwIfStopped(stop);
    }
}

} // namespace

void LinuxMicrophone::listen(const Options& options, const Listener& listener, const Completion<>& started,
                             std::stop_token stop) {
    auto tellOfChange = [this] {
        auto tell = [this] { configurationChanged.send(); };
        QMetaObject::invokeMethod(&m_mainThread, tell, Qt::QueuedConnection);
    };
    SoundServer server(stop);
    if (!server.isConnected()) {
        started.fail(std::make_exception_ptr(Error("sound", 0, "No sound service runs.")));
        waitForServer(stop);
        return tellOfChange();
    }
    std::optional<Recording> recording;
    // Runs before the recording and then the server are destroyed, because locals go in reverse
    // order.
    auto end = qScopeGuard([this] { m_canceller.end(); });
    try {
        if (!hasMicrophone(server)) throw Error("sound", 0, "There is no microphone.");
        // Without an output there is no echo. A new output counts as a change.
        m_canceller.begin(server, options.voiceProcessing && !server.defaults().output.isEmpty());
        recording.emplace(server, nullptr, listener);
        started.finish();
    } catch (const Error&) {
        started.fail(std::current_exception());
    }

    // Also without a microphone: one may be plugged in.
    bool mayHaveChanged = true;
    // The callback only sets the flag; the loop below does the work. The flag begins true, so the
    // first wait ends at once.
    pa_context_set_subscribe_callback(
        server.context(),
        [](pa_context*, pa_subscription_event_type_t, uint32_t, void* changed) {
            *static_cast<bool*>(changed) = true;
        },
        &mayHaveChanged);
    constexpr auto changes =
        pa_subscription_mask_t(PA_SUBSCRIPTION_MASK_SERVER | PA_SUBSCRIPTION_MASK_SINK_INPUT);
    server.finish(pa_context_subscribe(server.context(), changes, nullptr, nullptr));
    auto defaults = server.defaults();
    // Sound is passed on from inside the wait's condition, so it flows although the wait itself
    // may last up to an hour.
    auto somethingHappens = [&] {
        if (recording) recording->read();
        return mayHaveChanged || !server.isConnected() || (recording && !recording->isRunning());
    };
    bool isCancelling = false;
    m_canceller.rest(server);
    while (true) {
        // The canceller waits two seconds before it stops, because Orvane pauses between sentences.
        bool isCalm = !server.waitUntil(somethingHappens, isCancelling ? Duration(2s) : Duration(1h));
        if (!server.isConnected() || (recording && !recording->isRunning())) return tellOfChange();
        mayHaveChanged = false;
        bool speaks = options.voiceProcessing && recording && m_canceller.isAtWork();
        // Switching to the canceller happens at once, switching back only after a wait without
        // events. When playback ends, its event wakes the wait, so isCalm is false; the next two
        // seconds without an event make it true.
        if (speaks != isCancelling && (speaks || isCalm)) {
            isCancelling = speaks;
            try {
                recording.reset();
                recording.emplace(server, speaks ? EchoCanceller::input : nullptr, listener);
            } catch (const Error&) {
                return tellOfChange();
            }
            if (!speaks) m_canceller.rest(server);
        }
        auto now = server.defaults();
        // Some servers make the newest microphone the default one, even the canceller's.
        bool isCanceller = now.input == EchoCanceller::input || now.output == EchoCanceller::output;
        // The canceller's devices are not stored as defaults. If the input goes from a microphone
        // to the canceller and back, the comparison finds nothing new.
        if (!isCanceller && now != std::exchange(defaults, now)) tellOfChange();
    }
}

Task<bool> LinuxMicrophone::exists() {
    return m_looking.run([] {
        SoundServer server;
        return server.isConnected() && hasMicrophone(server);
    });
}

Task<> LinuxMicrophone::start(Options options, Listener listener) {
    // Closes the old door before the new one exists, so late sound of the old thread does not
    // reach a listener.
    stop();
    Completion<> started;
    m_door = std::make_shared<Door>();
    Listener throughDoor = [door = m_door, listener = std::move(listener)](const Samples& samples) {
        // The lock is held during the call, so stop waits for a running call to end. The listener
        // must therefore not call stop itself, which would lock the mutex twice.
        std::lock_guard lock(door->mutex);
        if (door->isOpen) listener(samples);
    };
    // m_thread is empty after the move, so assigning the new thread below does not join the old
    // one on the caller's thread.
    auto run = [this, options, started, listener = std::move(throughDoor),
                before = std::move(m_thread)](std::stop_token stop) mutable {
        if (before.joinable()) before.join();
        try {
            listen(options, listener, started, stop);
        } catch (...) {
            started.fail(std::current_exception());
        }
    };
    m_thread = std::jthread(std::move(run));
    co_await outcome(started);
}

void LinuxMicrophone::stop() {
    m_thread.request_stop();
    if (!m_door) return;
    std::lock_guard lock(m_door->mutex);
    m_door->isOpen = false;
}

LinuxMicrophone::~LinuxMicrophone() {
    stop();
    // Joins the thread here, while m_mainThread still lives: that member is declared after
    // m_thread and would be destroyed first.
    m_thread = {};
}

} // namespace orvane

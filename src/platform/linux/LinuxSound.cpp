#include "platform/linux/LinuxSound.h"

#include <QDeadlineTimer>

#include <pulse/pulseaudio.h>

namespace orvane {

namespace {

struct Output {
    QByteArray name;
    pa_cvolume volume{};
    bool muted = false;
};

// One short visit to the sound server. Blocks; every wait is bounded.
class Visit {
public:
    Visit() : m_loop(pa_mainloop_new()), m_context(pa_context_new(pa_mainloop_get_api(m_loop), "Orvane")) {
        if (pa_context_connect(m_context, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr) < 0) return;
        waitUntil([this] {
            auto state = pa_context_get_state(m_context);
            return state == PA_CONTEXT_READY || !PA_CONTEXT_IS_GOOD(state);
        });
    }
    ~Visit() {
        pa_context_disconnect(m_context);
        pa_context_unref(m_context);
        pa_mainloop_free(m_loop);
    }

    std::optional<Output> output() {
        if (pa_context_get_state(m_context) != PA_CONTEXT_READY) return {};
        QByteArray name;
        finish(pa_context_get_server_info(
            m_context,
            [](pa_context*, const pa_server_info* info, void* name) {
                if (info) *static_cast<QByteArray*>(name) = info->default_sink_name;
            },
            &name));
        // What the server pretends to have while nothing is plugged in.
        if (name.isEmpty() || name == "auto_null") return {};
        std::optional<Output> output;
        finish(pa_context_get_sink_info_by_name(
            m_context, name,
            [](pa_context*, const pa_sink_info* info, int, void* output) {
                if (info)
                    static_cast<std::optional<Output>*>(output)->emplace(
                        Output{info->name, info->volume, info->mute != 0});
            },
            &output));
        return output;
    }

    bool setVolume(const Output& output) {
        return succeeds([&](auto... end) {
            return pa_context_set_sink_volume_by_name(m_context, output.name, &output.volume, end...);
        });
    }
    bool setMuted(const Output& output, bool muted) {
        return succeeds([&](auto... end) {
            return pa_context_set_sink_mute_by_name(m_context, output.name, muted, end...);
        });
    }

private:
    template <class Condition>
    bool waitUntil(Condition condition) {
        QDeadlineTimer patience(2000);
        while (!condition()) {
            if (patience.hasExpired() || pa_mainloop_prepare(m_loop, int(patience.remainingTime()) * 1000) < 0
                || pa_mainloop_poll(m_loop) < 0 || pa_mainloop_dispatch(m_loop) < 0)
                return false;
        }
        return true;
    }
    void finish(pa_operation* operation) {
        if (!operation) return;
        bool ended = waitUntil([&] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; });
        if (!ended) pa_operation_cancel(operation);
        pa_operation_unref(operation);
    }
    template <class Start>
    bool succeeds(Start start) {
        int done = 0;
        pa_context_success_cb_t end = [](pa_context*, int success, void* done) {
            *static_cast<int*>(done) = success;
        };
        finish(start(end, static_cast<void*>(&done)));
        return done != 0;
    }

    pa_mainloop* m_loop;
    pa_context* m_context;
};

} // namespace

Task<std::optional<Sound::State>> LinuxSound::state() {
    return m_worker.run([]() -> std::optional<State> {
        auto output = Visit().output();
        if (!output) return {};
        return State{.level = double(pa_cvolume_max(&output->volume)) / PA_VOLUME_NORM,
                     .muted = output->muted};
    });
}

Task<bool> LinuxSound::setLevel(double level) {
    return m_worker.run([level] {
        Visit visit;
        auto output = visit.output();
        if (!output) return false;
        // Keeps the balance between left and right.
        pa_cvolume_scale(&output->volume, pa_volume_t(level * PA_VOLUME_NORM + 0.5));
        return visit.setVolume(*output);
    });
}

Task<bool> LinuxSound::setMuted(bool muted) {
    return m_worker.run([muted] {
        Visit visit;
        auto output = visit.output();
        return output && visit.setMuted(*output, muted);
    });
}

} // namespace orvane

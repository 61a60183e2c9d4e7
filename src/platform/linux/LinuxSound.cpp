/*
 * Reads and changes the volume and the mute state of the default output. Each request runs on the
 * worker and opens a connection of its own, a Visit, which looks the output up and then changes it
 * by name. Without a connection or a default output, callers get an empty state or false.
 */
#include "platform/linux/LinuxSound.h"

#include "platform/linux/SoundServer.h"

namespace orvane {

namespace {

struct Output {
    QByteArray name;
    pa_cvolume volume{};
    bool muted = false;
};

class Visit : public SoundServer {
public:
    std::optional<Output> output() {
        if (!isConnected()) return {};
        auto name = defaults().output;
        if (name.isEmpty()) return {};
        std::optional<Output> output;
        finish(pa_context_get_sink_info_by_name(
            context(), name,
            [](pa_context*, const pa_sink_info* info, int, void* output) {
                // The server ends its answer with one more call, whose info is null.
                if (info)
                    static_cast<std::optional<Output>*>(output)->emplace(
                        Output{info->name, info->volume, info->mute != 0});
            },
            &output));
        return output;
    }

    bool setVolume(const Output& output) {
        return succeeds([&](auto... end) {
            return pa_context_set_sink_volume_by_name(context(), output.name, &output.volume, end...);
        });
    }
    bool setMuted(const Output& output, bool muted) {
        return succeeds([&](auto... end) {
            return pa_context_set_sink_mute_by_name(context(), output.name, muted, end...);
        });
    }

private:
    template <class Start>
    bool succeeds(Start start) {
        int done = 0;
        pa_context_success_cb_t end = [](pa_context*, int success, void* done) {
            *static_cast<int*>(done) = success;
        };
        // A callback that never runs leaves done at 0, which counts as a failure.
        finish(start(end, static_cast<void*>(&done)));
        return done != 0;
    }
};

} // namespace

Task<std::optional<Sound::State>> LinuxSound::state() {
    return m_worker.run([]() -> std::optional<State> {
        auto output = Visit().output();
        if (!output) return {};
        // The loudest channel counts: left 65536 and right 32768 give 1.0.
        return State{.level = double(pa_cvolume_max(&output->volume)) / PA_VOLUME_NORM,
                     .muted = output->muted};
    });
}

// The loudest channel gets the level and the others follow in proportion: 0.5 turns 65536 and
// 32768 into 32768 and 16384. Adding 0.5 rounds to the nearest step.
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

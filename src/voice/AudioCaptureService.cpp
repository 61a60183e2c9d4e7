/*
 * Opens the microphone and reopens it after a device change, waking, a changed setting, a granted
 * permission or a slow start. All these paths lead to `begin`, which cancels the previous run and
 * its timers before it spawns a new `run`, so only the latest run may change the state. `run`
 * tries voice processing first and then the raw microphone. A meter, shared with the sound
 * service's thread, then shows whether the processed sound really arrives.
 */
#include "voice/AudioCaptureService.h"

#include "foundation/OrvaneLog.h"
#include "platform/Permissions.h"
#include "platform/Power.h"

#include <atomic>

namespace orvane {

// Measures one run of the microphone. The sound service's thread writes it.
struct AudioCaptureService::Meter {
    // Atomic because `watchForSilence` reads it on the main thread. The other two fields are used
    // only by the thread that calls `count`.
    std::atomic<int> delivered = 0;
    float peak = 0;
    int sincePeak = 0;

    void count(const Samples& samples) {
        delivered += int(samples.size());
        for (float sample : samples) peak = std::max(peak, std::abs(sample));
        sincePeak += int(samples.size());
        if (sincePeak < 10 * samplesPerSecond) return;
        OrvaneLog::voice.debug("[AudioCapture] Peak over 10 s: " + QString::number(peak, 'f', 4));
        peak = 0;
        sincePeak = 0;
    }
};

AudioCaptureService::AudioCaptureService(Platform computer, Settings& settings, Clock& clock,
                                         Microphone::Listener listener)
    : m_computer(computer),
      m_settings(settings),
      m_clock(clock),
      m_listener(std::move(listener)),
      m_configurationChanges(computer.microphone.configurationChanged.connect(
          [this] { beginAfter(200ms, "Audio device configuration changed"); })),
      m_waking(computer.power.woke.connect([this] { beginAfter(300ms, "System woke"); })),
      m_settingsChanges(settings.observe([this](const QString& key) {
          if (key == processingSetting || key == unsupportedSetting) followSettings();
      })) {}

void AudioCaptureService::start() {
    // Does nothing after a failure, when the state is `failed` and not `stopped`. Retries then
    // come from the timers and the subscriptions.
    if (m_state.get() == State::stopped) begin(true);
}

void AudioCaptureService::stop() {
    if (m_state.get() == State::stopped) return;
    // Comes first, so that a run still waiting for the microphone ends at its next check instead
    // of setting a state.
    m_run.request_stop();
    m_restart.end();
    m_silenceWatch.end();
    m_computer.microphone.stop();
    m_state.set(State::stopped);
}

void AudioCaptureService::begin(bool mayProcess) {
    m_run.request_stop();
    // A stopped source stays stopped, so the new run needs a fresh one. The old run keeps its own
    // stopped token.
    m_run = {};
    m_restart.end();
    m_silenceWatch.end();
    m_state.set(State::starting);
    spawn(run(mayProcess, m_run.get_token()), "Microphone");
}

// The delay is needed because several devices may come and go at once.
void AudioCaptureService::beginAfter(Duration delay, const char* why) {
    if (m_state.get() == State::stopped) return;
    // Replaces a pending restart, so a burst of changes leads to one. The wait for permission uses
    // the same timer, and the last to set it wins.
    m_restart = m_clock.after(delay, [this, why] {
        OrvaneLog::voice.info("[AudioCapture] " + QString(why) + " — restarting the microphone.");
        begin(true);
    });
}

Task<bool> AudioCaptureService::isAllowed() {
    auto& permissions = m_computer.permissions;
    auto status = permissions.status(SystemPermission::microphone);
    if (status == Permissions::Status::notDetermined)
        status = co_await permissions.request(SystemPermission::microphone);
    co_return status == Permissions::Status::granted;
}

// Nothing reports when the permission comes, from the person or from a sound service that was still starting. So ask again.
void AudioCaptureService::awaitPermission() {
    m_restart = m_clock.after(2s, [this] {
        auto status = m_computer.permissions.status(SystemPermission::microphone);
        // Only reads the status and never asks the person again. Repeats every 2 s until `begin`
        // or `stop` ends the timer.
        status == Permissions::Status::granted ? begin(true) : awaitPermission();
    });
}

bool AudioCaptureService::wantsProcessing() const {
    // Absent settings mean that processing is wanted and not known to be unsupported.
    return m_settings.boolean(processingSetting).value_or(true)
           && !m_settings.boolean(unsupportedSetting).value_or(false);
}

// A changed setting takes effect at once, not at the next start.
void AudioCaptureService::followSettings() {
    // `run` itself writes `unsupportedSetting` once the raw microphone works. By then both sides
    // are false, so that write causes no restart.
    if (m_state.get() != State::stopped && wantsProcessing() != m_isProcessing) begin(true);
}

// After each wait it checks `stop` before it touches the service, which may have been stopped,
// restarted or destroyed in the meantime.
Task<> AudioCaptureService::run(bool mayProcess, std::stop_token stop) {
    bool allowed = co_await isAllowed();
    throwIfStopped(stop);
    if (!allowed) {
        OrvaneLog::voice.warning("[AudioCapture] Microphone access denied. "
                                 + m_computer.permissions.reason(SystemPermission::microphone));
        awaitPermission();
        co_return m_state.set(State::failed);
    }
    auto meter = std::make_shared<Meter>();
    // Captures copies and not `this`, so the sound service's thread never reaches into the
    // service.
    Microphone::Listener listener = [meter, heard = m_listener](const Samples& samples) {
        meter->count(samples);
        heard(samples);
    };
    bool cannotProcess = false, wasTooSlow = false;
    // The raw microphone is always the last resort, and the only way if processing is unwanted or
    // `mayProcess` is false.
    std::vector<bool> ways{false};
    if (mayProcess && wantsProcessing()) ways = {true, false};
    for (bool processes : ways) {
        m_isProcessing = processes;
        try {
            const Microphone::Options options{.voiceProcessing = processes};
            co_await m_computer.microphone.start(options, listener);
        } catch (const Error& error) {
            throwIfStopped(stop);
            OrvaneLog::voice.warning("[AudioCapture] The microphone did not start"
                                     + QString(processes ? " with voice processing: " : ": ")
                                     + error.description);
            // Slowness does not prove that the computer cannot process, so it leads to a later
            // retry and not to the lasting setting.
            if (error.code == Microphone::tooSlow) {
                wasTooSlow = true;
            } else if (processes) {
                cannotProcess = true;
            }
            continue;
        }
        throwIfStopped(stop);
        // Only now is it certain that the microphone works, and that voice processing was the problem.
        if (cannotProcess) m_settings.set(unsupportedSetting, true);
        // Here processing was too slow but the raw microphone started. The restart in a minute
        // tries processing again.
        if (wasTooSlow) beginAfter(1min, "The sound service was slow");
        OrvaneLog::voice.info(processes ? "[AudioCapture] Listening, without echo and noise."
                                        : "[AudioCapture] Listening to the raw microphone.");
        m_state.set(State::running);
        // Raw sound is not watched, as there is nothing further to fall back to.
        if (processes) watchForSilence(meter);
        co_return;
    }
    m_state.set(State::failed);
    // After other errors no timer is set. A device change, waking or a changed setting can still
    // start a new run.
    if (wasTooSlow) beginAfter(2s, "The sound service was slow");
}

// Some echo cancellers start but deliver nothing.
void AudioCaptureService::watchForSilence(std::shared_ptr<Meter> meter) {
    m_silenceWatch = m_clock.after(3s, [this, meter] {
        int delivered = meter->delivered;
        // One second's worth of samples within the three seconds is enough to pass.
        if (delivered >= samplesPerSecond) return;
        OrvaneLog::voice.info("[AudioCapture] Voice processing off — it delivered "
                              + QString::number(delivered) + " samples in 3 s. Using the raw microphone.");
        // Skips processing for this run only. The setting stays untouched, so the next
        // `begin(true)` tries it again.
        begin(false);
    });
}

} // namespace orvane

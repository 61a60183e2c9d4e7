// Keeps the microphone running while it is wanted, across sleep and changes of the device. Removes echo and noise if the
// computer can. Main thread.
#pragma once

#include "base/Clock.h"
#include "base/Observable.h"
#include "base/Settings.h"
#include "platform/Microphone.h"
#include "platform/Platform.h"

namespace orvane {

class AudioCaptureService {
public:
    // Whether to remove echo and noise, and whether the computer turned out to be unable to.
    static constexpr auto processingSetting = "OrvaneVoiceProcessing",
                          unsupportedSetting = "orvane.voice.processingUnsupported";

    // `failed`: no usable microphone. A new one is tried as soon as it appears.
    enum class State { stopped, starting, running, failed };

    // The listener is called on the sound service's thread.
    AudioCaptureService(Platform computer, Settings& settings, Clock& clock, Microphone::Listener listener);
    ~AudioCaptureService() { stop(); }

    void start();
    void stop();
    const Observable<State>& state() const { return m_state; }

private:
    struct Meter;

    void begin(bool mayProcess);
    void beginAfter(Duration delay, const char* why);
    Task<> run(bool mayProcess, std::stop_token stop);
    Task<bool> isAllowed();
    void awaitPermission();
    bool wantsProcessing() const;
    void followSettings();
    void watchForSilence(std::shared_ptr<Meter> meter);

    Platform m_computer;
    Settings& m_settings;
    Clock& m_clock;
    const Microphone::Listener m_listener;
    Observable<State> m_state{State::stopped};
    // How the microphone was last opened.
    bool m_isProcessing = false;
    // Stops the current run.
    std::stop_source m_run;
    Subscription m_restart, m_silenceWatch;
    Subscription m_configurationChanges, m_waking, m_settingsChanges;
};

} // namespace orvane

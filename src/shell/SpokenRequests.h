// Everything that Orvane hears: the name, requests, "stop" over an answer, and the key that is held to talk. The microphone
// is open only while it is needed and a speech model is there. Main thread.
//
//     requests.onRequest = [&](const QString& text) { client.send(text, RequestChannel::voice); };
//     requests.begin();
#pragma once

#include "base/Lifetime.h"
#include "shell/KernelClient.h"
#include "shell/SpokenReplies.h"
#include "voice/AudioCaptureService.h"
#include "voice/BargeInListener.h"
#include "voice/PushToTalkKey.h"
#include "voice/VoiceInput.h"
#include "voice/VoiceListeningGate.h"

namespace orvane {

class SpokenRequests {
public:
    struct Services {
        Platform computer;
        Clock& clock;
        Settings& settings;
        LanguageMode& language;
        SpeechEngine& speech;
        SpeechEngine& wakeSpeech;
        KernelClient& client;
        SpokenReplies& replies;
    };

    // Orvane listens only while the key is held.
    static constexpr auto pushToTalkOnlySetting = "orvane.voice.pushToTalkOnly";

    explicit SpokenRequests(Services services);
    ~SpokenRequests();

    std::function<void(const QString& text)> onRequest;
    // The person wants to talk, but there is no speech model, or it has just failed its check.
    std::function<void()> onModelMissing;
    // The same, but no microphone can be used.
    std::function<void()> onMicrophoneMissing;
    // The person was not understood for another reason.
    std::function<void(const QString& reason)> onFailure;
    // Plays one of the desktop's sounds.
    std::function<void(const char* sound)> onCue;

    // Listens from now on, as soon as there are speech models.
    void begin();
    // Releases the key, and closes the microphone for good.
    void end();
    // Call this when a speech model has come or gone.
    void refreshModels();
    // As if the name had been called.
    void startListening();
    void setMicMuted(bool muted);
    // While the person tests the microphone, Orvane reports the loudness and hears its name, even in push-to-talk mode.
    void setTrying(bool trying);
    // Whether there is a speech model.
    bool canUnderstand() const { return m_services.speech.canListen(); }

    Observable<bool> isListening, isHoldingToTalk;
    Observable<bool> isMicMuted;
    // The microphone can be wanted and still be missing or broken.
    const Observable<AudioCaptureService::State>& microphone() const { return m_capture.state(); }
    // 0 while Orvane does not listen, unless the person tests the microphone.
    Observable<float> listeningLevel;

    // Call this for every event of the conversation's requests, after SpokenReplies has handled it.
    void handleKernelEvent(const AgentEvent::Event& event);
    // The key to hold; nothing while another program has it.
    const Observable<std::optional<QKeyCombination>>& talkKey() const { return m_key.key(); }

private:
    void handle(const VoiceInput::Event& event);
    void handleText(const QString& text);
    Task<> prepare(SpeechEngine& engine, std::stop_token life);
    void pushToTalkBegan();
    void pushToTalkEnded();
    void fellSilent(bool toTheEnd);

    // Whether the person can talk now. If not, Orvane plays a sound or shows why.
    bool isReady();
    bool canHear() const { return m_hasBegun && canUnderstand(); }
    bool isPushToTalkOnly() const;
    // Opens the microphone if it is needed, or closes it.
    void updateCapture();
    void updateLevel();
    void showLevel();
    // Returns whether the sound is played.
    bool cue(const char* sound) const;
    void watch(Subscription subscription) { m_subscriptions.push_back(std::move(subscription)); }

    Services m_services;
    std::pair<SoundStream, SoundSink> m_voiceSound = makeEventStream<SoundPiece>(256);
    std::pair<SoundStream, SoundSink> m_bargeInSound = makeEventStream<SoundPiece>(64);
    VoiceListeningGate m_gate{m_voiceSound.second, m_bargeInSound.second};
    AudioCaptureService m_capture;
    VoiceInput m_voice;
    BargeInListener m_bargeIn;
    PushToTalkKey m_key;

    bool m_hasBegun = false;
    bool m_isTrying = false;
    // The answer asked a question: listen again once it was spoken.
    bool m_followUpAfterSpeech = false;
    float m_level = 0;
    Subscription m_levelTimer;
    std::vector<Subscription> m_subscriptions;
    Lifetime m_life;
};

} // namespace orvane

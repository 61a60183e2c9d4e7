// Everything that Orvane hears: the name, requests, "stop" over an answer, and the key that is held to talk. It opens the
// microphone only while that is wanted and something on this computer can understand it. Main thread.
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

    // They listen only while the key is held.
    static constexpr auto pushToTalkOnlySetting = "orvane.voice.pushToTalkOnly";

    explicit SpokenRequests(Services services);
    ~SpokenRequests();

    // What the person asked for by voice.
    std::function<void(const QString& text)> onRequest;
    // They would like to ask, and there is no speech model yet, or it has just failed its check.
    std::function<void()> onModelMissing;
    // The same, and no microphone may be used.
    std::function<void()> onMicrophoneMissing;
    // They asked, and were not understood for another reason.
    std::function<void(const QString& reason)> onFailure;
    // One of the desktop's sounds is to be heard.
    std::function<void(const char* sound)> onCue;

    // From now on, as soon as there are speech models.
    void begin();
    // The key is the desktop's again, and the microphone is closed for good.
    void end();
    // Another speech model has come or gone.
    void refreshModels();
    // As if the name had been called.
    void startListening();
    void setMicMuted(bool muted);
    // The person tries whether they are heard: the level is told from now on, and the name heard, however they otherwise
    // talk with Orvane.
    void setTrying(bool trying);
    // Whether there is a model that understands them.
    bool canUnderstand() const { return m_services.speech.canListen(); }

    // A request waits for the person's voice; the key is held.
    Observable<bool> isListening, isHoldingToTalk;
    Observable<bool> isMicMuted;
    // Whether there is a microphone that works: it may be wanted, and missing.
    const Observable<AudioCaptureService::State>& microphone() const { return m_capture.state(); }
    // 0 while nobody listens, unless the person tries it out.
    Observable<float> listeningLevel;

    // For every event of the conversation's requests, once the replies have had it.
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

    // Whether the person can talk now; else they hear that they cannot, or see why.
    bool isReady();
    bool canHear() const { return m_hasBegun && canUnderstand(); }
    bool isPushToTalkOnly() const;
    // Opens or closes the microphone, as things are now.
    void updateCapture();
    void updateLevel();
    void showLevel();
    // Whether it can be heard.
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
    // The answer asked something: listen again once it was said.
    bool m_followUpAfterSpeech = false;
    float m_level = 0;
    Subscription m_levelTimer;
    std::vector<Subscription> m_subscriptions;
    Lifetime m_life;
};

} // namespace orvane

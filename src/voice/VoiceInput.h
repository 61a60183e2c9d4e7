// Turns the microphone's sound into requests: for a few seconds after the name or a button, or while the person holds the
// talk key. Main thread.
//
//     voice.onEvent = [&](const VoiceInput::Event& event) { … };
//     spawn(voice.run(std::move(sound)), "Voice input");
#pragma once

#include "foundation/AppLanguage.h"
#include "voice/SoundPiece.h"
#include "voice/WakeWordListener.h"

namespace orvane {

class VoiceInput {
public:
    // Waiting for the name, waiting for a request, or the person holds the key.
    enum class Mode { dormant, listening, holding };
    struct Event {
        enum class Kind {
            heard,
            // A window for a request opened, or closed without one.
            woke,
            fellAsleep,
            // The person said something that is no request.
            missed,
            // The speech could not be transcribed.
            failed
        };
        Kind kind;
        // The request, or the reason for the failure.
        QString text = {};
        bool operator==(const Event&) const = default;
    };

    VoiceInput(SpeechEngine& speech, SpeechEngine& wakeSpeech, Clock& clock, VADMode vadMode,
               AppLanguage language);
    ~VoiceInput();

    std::function<void(const Event&)> onEvent;

    // Runs until the stream ends or this object is destroyed.
    Task<> run(SoundStream sound);

    Mode mode() const { return m_mode; }
    // Opens a window as if the name had been called.
    void wakeUp();
    void sleep();
    // Call this when Orvane has answered. If it asked something, the person can reply without the name.
    void answered(bool expectsReply);
    // The talk key was pressed or released.
    void beginHold();
    void endHold();
    // The language of requests from now on.
    void setLanguage(AppLanguage language) { m_language = language; }

    // The level of the loud parts, in decibels below full scale. -120 for silence.
    static float level(const Samples& samples);

private:
    using Kind = Event::Kind;

    Task<> feed(SoundPiece piece);
    Task<> takeCall(WakeWordListener::Wake wake);
    Task<> consider(Samples utterance);
    Task<SpeechEngine::Heard> hearRequest(Samples samples, std::stop_token stop);
    Task<> hearAhead(Samples samples, std::stop_token stop, Completion<SpeechEngine::Heard> heard);
    void dropAhead();

    // Also ends the current mode.
    void enter(Mode mode);
    void open(std::optional<float> callerLevel, bool isFollowUp);
    void accept(const QString& text);
    void close(Kind event);
    void watchWindow();
    void send(Kind kind, const QString& text = {}) const;

    void remember(const SoundPiece& piece);
    void hold(const SoundPiece& piece);
    void finishHold();
    Task<> judgeHold(Samples audio, Duration spoken, std::stop_token stop);

    SpeechEngine& m_speech;
    Clock& m_clock;
    WakeWordListener m_wake;
    UtteranceSegmenter m_segmenter;
    AppLanguage m_language;

    Mode m_mode = Mode::dormant;
    // Stopped when the mode ends, so that its unfinished transcriptions do not count.
    std::stop_source m_current;
    std::stop_source m_life;
    // A piece of sound is being processed, which can take seconds.
    bool m_isBusy = false;

    // The open window.
    Duration m_deadline{0};
    Subscription m_windowWatch;
    std::optional<float> m_callerLevel;
    bool m_turnedAway = false;
    // Orvane may have asked something.
    bool m_expectsAnswer = false;
    int m_followUps = 0;
    bool m_inConversation = false;

    // A transcription that starts early, during a pause that may still end.
    std::optional<Completion<SpeechEngine::Heard>> m_ahead;
    std::stop_source m_aheadStop;

    // The latest sound without a gap, and the time of its end.
    Samples m_recent;
    Duration m_recentEnd{0};

    // The hold: its sound, and how much of it came before the key press.
    Samples m_held;
    size_t m_heldBefore = 0;
    Duration m_holdBegan{0};
    std::optional<Duration> m_released;
    Subscription m_holdEnd;
    // Finished holds that are still being transcribed. A new hold does not stop them.
    std::stop_source m_judgingHolds;
};

} // namespace orvane

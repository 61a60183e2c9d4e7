// Turns what the microphone hears into requests: after the name was called or a button pressed, within a few seconds, or
// for as long as the person holds the talk key. Main thread.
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
    // Waits for the name; waits for a request; the person holds the key.
    enum class Mode { dormant, listening, holding };
    struct Event {
        enum class Kind {
            heard,
            // A window opened for a request, and closed with nothing said.
            woke,
            fellAsleep,
            // Something was said that is no request.
            missed,
            // Something was said, and no speech model could make words of it.
            failed
        };
        Kind kind;
        // Of a request, or why it failed.
        QString text = {};
        bool operator==(const Event&) const = default;
    };

    VoiceInput(SpeechEngine& speech, SpeechEngine& wakeSpeech, Clock& clock, VADMode vadMode,
               AppLanguage language);
    ~VoiceInput();

    std::function<void(const Event&)> onEvent;

    // Until the stream ends, or this object does.
    Task<> run(SoundStream sound);

    Mode mode() const { return m_mode; }
    // Opens a window as if the name had been called.
    void wakeUp();
    void sleep();
    // Orvane has answered. When it asked something back, the person need not call it again.
    void answered(bool expectsReply);
    // The talk key went down, and came up.
    void beginHold();
    void endHold();
    // Of the requests from now on.
    void setLanguage(AppLanguage language) { m_language = language; }

    // In decibels below full scale, of the loud parts; -120 for silence.
    static float level(const Samples& samples);

private:
    using Kind = Event::Kind;

    Task<> feed(SoundPiece piece);
    Task<> takeCall(WakeWordListener::Wake wake);
    Task<> consider(Samples utterance);
    Task<SpeechEngine::Heard> hearRequest(Samples samples, std::stop_token stop);
    Task<> hearAhead(Samples samples, std::stop_token stop, Completion<SpeechEngine::Heard> heard);
    void dropAhead();

    // Ends what is under way.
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
    // Requested when the mode ends: what was still being transcribed for it does not count.
    std::stop_source m_current;
    std::stop_source m_life;
    // A piece of sound is being looked at, which can take seconds.
    bool m_isBusy = false;

    // The window.
    Duration m_deadline{0};
    Subscription m_windowWatch;
    std::optional<float> m_callerLevel;
    bool m_turnedAway = false;
    // Orvane may have asked something.
    bool m_expectsAnswer = false;
    int m_followUps = 0;
    bool m_inConversation = false;

    // What was said is being understood while its pause may still end.
    std::optional<Completion<SpeechEngine::Heard>> m_ahead;
    std::stop_source m_aheadStop;

    // The latest sound without a gap, and when it ended.
    Samples m_recent;
    Duration m_recentEnd{0};

    // The hold: its sound, and how much of that was before the key went down.
    Samples m_held;
    size_t m_heldBefore = 0;
    Duration m_holdBegan{0};
    std::optional<Duration> m_released;
    Subscription m_holdEnd;
    // Holds that are over and still being transcribed: another one does not end them.
    std::stop_source m_judgingHolds;
};

} // namespace orvane

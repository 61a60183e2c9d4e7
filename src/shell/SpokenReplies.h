// Reads Orvane's answers aloud, from their first sentence on while the rest is still being written. Main thread.
//
//     replies.speakUnlessMuted("Good morning.");
#pragma once

#include "agent/AgentEvent.h"
#include "base/Observable.h"
#include "base/Settings.h"
#include "foundation/AppLanguage.h"
#include "platform/SpeechOutput.h"

#include <deque>

namespace orvane {

class SpokenReplies {
public:
    // The speed: 1 is the voice's own pace.
    static constexpr auto rateSetting = "orvane.voice.rate";

    SpokenReplies(SpeechOutput& output, Settings& settings, Clock& clock);
    ~SpokenReplies() { m_speech.request_stop(); }

    // Replaces what is being spoken. False if the text has nothing to speak; the present speech then goes on.
    bool speak(const QString& text, AppLanguage language);
    // The same in the person's language, unless speech is muted or the person is talking.
    bool speakUnlessMuted(const QString& text);
    // Speaks a sample with the chosen voice.
    void preview(AppLanguage language);

    // Call this for every event of the conversation's requests.
    void handleKernelEvent(const AgentEvent::Event& event);

    // Stops speaking, also for the rest of an answer that is still being written.
    void stop();
    // Orvane is silent while it is muted or the person talks.
    void setMuted(bool muted);
    void setHoldingToTalk(bool holding);

    Observable<bool> isSpeaking;
    // Called before the sentences can be heard.
    std::function<void(const std::vector<QString>& sentences, AppLanguage language)> onSpeaking;
    // Everything was said, or it was cut off.
    std::function<void(bool toTheEnd)> onSilent;

private:
    // Speak the answer as far as it is written, and then the rest.
    void showDraft(const QString& text);
    void finish(const QString& answer);
    void say(const std::vector<QString>& sentences, AppLanguage language);
    Task<> readAloud(std::stop_token stop);
    void fallSilent(bool toTheEnd);
    bool isQuiet() const { return m_isMuted || m_isHoldingToTalk; }

    struct Sentence {
        QString text;
        AppLanguage language;
    };
    // The answer that is being written, and its sentences that went to the voice.
    struct Draft {
        AppLanguage language;
        std::vector<QString> spoken = {};
        // The person has heard enough of it.
        bool isCutOff = false;
    };

    SpeechOutput& m_output;
    Settings& m_settings;
    Clock& m_clock;
    std::deque<Sentence> m_waiting;
    std::optional<Draft> m_draft;
    bool m_isMuted = false;
    bool m_isHoldingToTalk = false;
    // Stops the present speech, so that none of it runs into the next.
    std::stop_source m_speech;
};

} // namespace orvane

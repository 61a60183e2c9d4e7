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
    // How fast: 1 is the voice's own pace.
    static constexpr auto rateSetting = "orvane.voice.rate";

    SpokenReplies(SpeechOutput& output, Settings& settings, Clock& clock);
    ~SpokenReplies() { m_speech.request_stop(); }

    // Begins at once, in place of what is being said. False when there is nothing in it to say: then that goes on.
    bool speak(const QString& text, AppLanguage language);
    // The same in the person's language, unless they want no speech now.
    bool speakUnlessMuted(const QString& text);
    // How the chosen voice sounds.
    void preview(AppLanguage language);

    // For every event of the conversation's requests.
    void handleKernelEvent(const AgentEvent::Event& event);

    // Silent at once, and for the rest of an answer that is still being written.
    void stop();
    // Nothing is said while the person wants none, or talks.
    void setMuted(bool muted);
    void setHoldingToTalk(bool holding);

    Observable<bool> isSpeaking;
    // Told before they can be heard.
    std::function<void(const std::vector<QString>& sentences, AppLanguage language)> onSpeaking;
    // Everything was said, or it was cut off.
    std::function<void(bool toTheEnd)> onSilent;

private:
    // The answer as far as it is written, and whole.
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
    // The answer that is being written, and what of it was handed to the voice.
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
    // Requested when what is being said does not count any more: nothing of it reaches what comes next.
    std::stop_source m_speech;
};

} // namespace orvane

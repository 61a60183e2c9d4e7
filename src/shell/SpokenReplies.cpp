/*
 * Turns the growing drafts of an answer into speech, sentence by sentence, and remembers what the
 * voice already got, so that the finished answer adds only the rest. The sentences pass through
 * one queue: say fills it, and a readAloud task empties it. Speech ends in fallSilent, which
 * clears the queue, stops the task and reports the silence. Muting and the held key keep drafts
 * and finished answers out of the queue.
 */
#include "shell/SpokenReplies.h"

#include "foundation/LanguageMode.h"
#include "foundation/OrvaneLog.h"
#include "voice/SpeechScript.h"
#include "voice/VoiceCatalog.h"

#include <algorithm>

namespace orvane {

SpokenReplies::SpokenReplies(SpeechOutput& output, Settings& settings, Clock& clock)
    : m_output(output), m_settings(settings), m_clock(clock) {}

bool SpokenReplies::speak(const QString& text, AppLanguage language) {
    auto sentences = SpeechScript::sentences(text, language);
    if (sentences.empty()) return false;
    // The draft is left as it is. If some of its sentences were spoken already, its next ones
    // queue up behind this text instead of replacing it.
    fallSilent(false);
    say(sentences, language);
    return true;
}

bool SpokenReplies::speakUnlessMuted(const QString& text) {
    return !isQuiet() && speak(text, LanguageMode::stored(m_settings));
}

// Goes through speak, which does not ask isQuiet, so the sample is heard even while answers are
// muted.
void SpokenReplies::preview(AppLanguage language) {
    speak(language == AppLanguage::en ? "Hi, I'm Orvane. What can I help you with today?"
                                      : "Xin chào, mình là Orvane. Hôm nay mình có thể giúp gì cho bạn?",
          language);
}

// ---- The answer

void SpokenReplies::showDraft(const QString& text) {
    // The language is fixed with the first draft, so that a change of the setting does not split
    // one answer between two voices.
    if (!m_draft) m_draft = Draft{.language = LanguageMode::stored(m_settings)};
    if (isQuiet() || m_draft->isCutOff) return;
    // Leaves out a code block that is still being written.
    const QString fence = "```";
    // An odd number of fences means that the last one is still open. With one or three fences the
    // text ends before the last; with two it is kept whole.
    auto readable = text.count(fence) % 2 ? text.first(text.lastIndexOf(fence)) : text;
    auto sentences = SpeechScript::sentences(readable, m_draft->language);
    // The last sentence may still grow.
    if (!sentences.empty()) sentences.pop_back();
    auto& spoken = m_draft->spoken;
    // Only the number is compared here. Whether the wording of earlier sentences has changed is
    // left to finish.
    if (sentences.size() <= spoken.size()) return;
    // If the draft has four sentences, the last was dropped above; if one was spoken, the second
    // and third are fresh.
    const std::vector<QString> fresh(sentences.begin() + long(spoken.size()), sentences.end());
    // The first sentence of an answer cuts off older speech. Later ones must not, or they would
    // cut off their own beginning.
    if (spoken.empty()) fallSilent(false);
    spoken.insert(spoken.end(), fresh.begin(), fresh.end());
    say(fresh, m_draft->language);
}

void SpokenReplies::finish(const QString& answer) {
    // Takes the draft away even if nothing will be spoken, so that the next answer starts without
    // its sentences or its cut-off mark.
    auto draft = std::exchange(m_draft, std::nullopt);
    if (isQuiet() || (draft && draft->isCutOff)) return;
    auto language = draft ? draft->language : LanguageMode::stored(m_settings);
    const auto spoken = draft ? draft->spoken : std::vector<QString>();
    auto sentences = SpeechScript::sentences(answer, language);
    // The spoken sentences must be the beginning of the answer. After A and B, the answer A, B, C
    // goes on with C, but A, X, C starts again. The size is tested first, because std::equal would
    // read past the end of a shorter answer.
    bool goesOn = !spoken.empty() && spoken.size() <= sentences.size()
                  && std::equal(spoken.begin(), spoken.end(), sentences.begin());
    // Nothing was spoken yet, or the answer has changed since, so it is spoken from the beginning.
    if (!goesOn) {
        speak(answer, language);
        return;
    }
    const std::vector<QString> rest(sentences.begin() + long(spoken.size()), sentences.end());
    if (!rest.empty()) say(rest, language);
}

void SpokenReplies::handleKernelEvent(const AgentEvent::Event& event) {
    if (auto* draft = std::get_if<AgentEvent::AnswerDraft>(&event)) {
        showDraft(draft->text);
    } else if (auto* answer = std::get_if<AgentEvent::Answer>(&event)) {
        finish(answer->text);
    } else if (std::holds_alternative<AgentEvent::Failed>(event)) {
        // Sentences that are already queued are still spoken; only the draft is forgotten.
        m_draft.reset();
    }
}

// ---- The voice

void SpokenReplies::say(const std::vector<QString>& sentences, AppLanguage language) {
    for (const auto& sentence : sentences) m_waiting.push_back({sentence, language});
    if (onSpeaking) onSpeaking(sentences, language);
    // The running readAloud takes the new sentences from the queue. A second task would speak at
    // the same time.
    if (isSpeaking.get()) return;
    isSpeaking.set(true);
    // A stop source that was used stays stopped, so each speech needs a new one.
    m_speech = {};
    spawn(readAloud(m_speech.get_token()), "Speaking");
}

Task<> SpokenReplies::readAloud(std::stop_token stop) {
    try {
        // People install voices while Orvane runs.
        auto voices = co_await m_output.voices();
        throwIfStopped(stop);
        co_await m_clock.sleep(80ms, stop);
        while (!m_waiting.empty()) {
            auto sentence = std::move(m_waiting.front());
            m_waiting.pop_front();
            // Voice and speed are looked up for each sentence, so a changed setting is heard from
            // the next sentence on.
            auto voice = VoiceCatalog::best(voices, sentence.language, m_settings);
            auto sound = SpeechVoice::of(sentence.language,
                                         voice ? VoiceCatalog::quality(*voice) : VoiceQuality::compact);
            double speed = m_settings.number(rateSetting).value_or(1);
            // Without a fitting voice, the language code takes the place of the voice's id. The
            // rate is kept within 0 and 1: a rate of 0.5 at three times the speed gives 1.5 and
            // becomes 1.
            const SpeechOutput::Utterance utterance{.text = sentence.text,
                                                    .voice = voice ? voice->id : sound.languageCode,
                                                    .rate = std::clamp(float(sound.rate * speed), 0.0f, 1.0f),
                                                    .pitch = sound.pitch};
            co_await m_output.say(utterance, stop);
            throwIfStopped(stop);
            co_await m_clock.sleep(140ms, stop);
        }
    } catch (const Error& error) {
        // A stopped task must leave here. If it went on to fallSilent, it would end the speech
        // that has replaced it.
        throwIfStopped(stop);
        OrvaneLog::voice.warning("[Voice] The answer cannot be spoken: " + error.description);
    }
    fallSilent(true);
}

void SpokenReplies::fallSilent(bool toTheEnd) {
    m_waiting.clear();
    // Without speech there is no onSilent, so listeners get it once for each speech.
    if (!isSpeaking.get()) return;
    m_speech.request_stop();
    isSpeaking.set(false);
    if (onSilent) onSilent(toTheEnd);
}

void SpokenReplies::stop() {
    // The mark makes showDraft and finish pass over the rest of this answer.
    if (m_draft) m_draft->isCutOff = true;
    fallSilent(false);
}

void SpokenReplies::setMuted(bool muted) {
    m_isMuted = muted;
    // The draft is not cut off, unlike in stop: if the sound returns while the answer is being
    // written, its further sentences are spoken.
    if (muted) fallSilent(false);
}

void SpokenReplies::setHoldingToTalk(bool holding) {
    m_isHoldingToTalk = holding;
    // Uses stop, so the old answer does not resume when the key is released.
    if (holding) stop();
}

} // namespace orvane

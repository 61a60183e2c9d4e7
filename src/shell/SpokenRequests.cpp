/*
 * Decides when the microphone is open, what becomes of the words that were understood, and when a
 * spoken reply is awaited. Sound goes from the capture through the gate, which feeds one stream
 * for requests and one for words spoken over an answer. What is recognised comes back through
 * handle or the barge-in hook. The hooks of SpokenReplies tell the gate when Orvane itself is
 * speaking, and m_followUpAfterSpeech carries a question's wait for a reply over to the end of
 * that speech.
 */
#include "shell/SpokenRequests.h"

#include "foundation/OrvaneLog.h"
#include "platform/Memory.h"
#include "voice/LifecycleCommand.h"
#include "voice/SpokenText.h"

namespace orvane {

using State = AudioCaptureService::State;

static constexpr auto microphoneOff = "orvane.voice.micMuted";

SpokenRequests::SpokenRequests(Services services)
    : m_services(services),
      m_capture(services.computer, services.settings, services.clock,
                [this](const Samples& samples) { m_gate.take(samples, m_services.clock.steady()); }),
      m_voice(services.speech, services.wakeSpeech, services.clock, vadMode(services.settings),
              services.language.language()),
      m_bargeIn(services.speech, vadMode(services.settings)),
      m_key(services.computer.hotKeys, services.clock) {
    // Restores the stored choice directly. setMicMuted would write it back and drive the voice
    // input, which has not begun.
    if (services.settings.boolean(microphoneOff).value_or(false)) {
        isMicMuted.set(true);
        m_gate.setMicMuted(true);
    }
    m_voice.onEvent = [this](const VoiceInput::Event& event) { handle(event); };
    m_bargeIn.onStop = [this](const QString&) { m_services.client.stopAll(); };
    m_key.onBegin = [this] { pushToTalkBegan(); };
    m_key.onEnd = [this] { pushToTalkEnded(); };

    auto& replies = services.replies;
    // Runs before the first sound, so the gate and the barge-in listener know of the speech in
    // time.
    replies.onSpeaking = [this](const std::vector<QString>& sentences, AppLanguage language) {
        m_gate.setSpeaking(true);
        m_bargeIn.speaking(sentences, language);
    };
    replies.onSilent = [this](bool toTheEnd) { fellSilent(toTheEnd); };

    watch(services.language.observe([this](AppLanguage language) { m_voice.setLanguage(language); }));
    watch(services.settings.observe([this](const QString& key) {
        if (key == pushToTalkOnlySetting) updateCapture();
    }));
    watch(services.computer.memory.pressed.connect([this](Memory::Pressure pressure) {
        // Only critical pressure is worth the cost of loading the models again.
        if (pressure != Memory::Pressure::critical) return;
        m_services.speech.unload();
        m_services.wakeSpeech.unload();
    }));
    auto sleep = [this] {
        // Cleared first, so that the end of a speech cannot open the microphone for a reply after
        // Orvane was sent to sleep.
        m_followUpAfterSpeech = false;
        m_voice.sleep();
    };
    watch(services.client.stopped.connect([this, sleep] {
        m_services.replies.stop();
        sleep();
    }));
    watch(services.client.fellAsleep.connect(sleep));
    watch(services.client.woke.connect([this] {
        // Only for a typed "wake up": after a spoken call Orvane listens already.
        if (m_voice.mode() == VoiceInput::Mode::dormant && m_capture.state().get() == State::running)
            m_voice.wakeUp();
    }));
}

SpokenRequests::~SpokenRequests() {
    // The replies belong to someone else and may go on speaking, while these hooks point to this
    // object.
    m_services.replies.onSpeaking = nullptr;
    m_services.replies.onSilent = nullptr;
}

// Uses only models on the disk, because only the person starts a download.
Task<> SpokenRequests::prepare(SpeechEngine& engine, std::stop_token life) {
    try {
        if (engine.isInstalled()) {
            co_await engine.prepare();
        } else {
            co_await engine.listen({}, {});
        }
    } catch (const Error& error) {
        OrvaneLog::voice.warning("[Voice] Speech model unavailable, voice input is off: "
                                 + error.description);
    }
    // The wait may have taken long, so the end of life is checked before the engine or a member is
    // used.
    if (life.stop_requested() || engine.canListen()) co_return;
    // Closes the microphone, because nothing can understand the person.
    updateCapture();
    if (onModelMissing) onModelMissing();
}

void SpokenRequests::begin() {
    // Must come before refreshModels, because canHear is false until then and neither a model
    // would be loaded nor the microphone opened.
    m_hasBegun = true;
    m_key.start(L10n::text(L10n::Key::suShortcutTalk, m_services.language.language()));
    // The streams are moved into the two tasks, so begin can be called only once.
    spawn(m_voice.run(std::move(m_voiceSound.first)), "Voice input");
    spawn(m_bargeIn.run(std::move(m_bargeInSound.first)), "Barge-in");
    refreshModels();
}

void SpokenRequests::end() {
    // Makes canHear false, so the updateCapture below closes the microphone whatever else wants
    // it.
    m_hasBegun = false;
    m_key.stop();
    updateCapture();
}

void SpokenRequests::refreshModels() {
    for (auto* engine : {&m_services.speech, &m_services.wakeSpeech}) {
        // Loads the models now, so that the first request need not wait.
        if (canHear() && engine->canListen()) spawn(prepare(*engine, m_life.stop()), "Speech model");
    }
    // Does not wait for the models. If one turns out to be unusable, prepare calls updateCapture
    // again.
    updateCapture();
}

bool SpokenRequests::isPushToTalkOnly() const {
    return m_services.settings.boolean(pushToTalkOnlySetting).value_or(false);
}

void SpokenRequests::updateCapture() {
    // In push-to-talk mode the microphone stays open after the key is released as long as
    // isListening is true, so the request can be completed. Outside that mode it is wanted all the
    // time, to hear the name.
    bool isWanted = isHoldingToTalk.get() || isListening.get() || m_isTrying || !isPushToTalkOnly();
    if (canHear() && !isMicMuted.get() && isWanted) {
        m_capture.start();
    } else {
        m_capture.stop();
    }
}

// ---- What was heard

void SpokenRequests::handle(const VoiceInput::Event& event) {
    using Kind = VoiceInput::Event::Kind;
    switch (event.kind) {
    case Kind::woke:
        OrvaneLog::voice.info("[Voice] Wake word heard — listening.");
        // The sound would disturb a person who goes on speaking after the name, and must not be heard as a request.
        if (auto now = m_services.clock.steady(); !m_gate.hearsSpeech(now) && cue("message"))
            m_gate.setEchoTail(now + 350ms);
        m_services.client.wake();
        isListening.set(true);
        break;
    case Kind::heard:
        // The request is handed on while isListening is still true; only then does listening end.
        handleText(event.text);
        isListening.set(false);
        break;
    case Kind::fellAsleep:
    case Kind::missed:
        OrvaneLog::voice.debug("[Voice] Nothing to act on — waiting for the name.");
        isListening.set(false);
        break;
    case Kind::failed:
        isListening.set(false);
        cue("dialog-error");
        // The failure may have made the model unusable. Then the person is told about the model
        // instead of the single failure.
        if (!canUnderstand() && onModelMissing) {
            onModelMissing();
        } else if (onFailure) {
            onFailure(event.text);
        }
        break;
    }
    // Every kind of event may have changed isListening, on which both the loudness display and the
    // microphone depend.
    updateLevel();
    updateCapture();
}

// Commands skip the echo check: "Turn on gestures" resembles Orvane's own "Hand gestures are on."
void SpokenRequests::handleText(const QString& text) {
    // Comes before the echo check, so that a stop still works when Orvane's own answer contains
    // the same word.
    if (SpokenText::isStop(text)) {
        OrvaneLog::voice.info("[Voice] Stop: '" + personal(text) + "'");
        m_services.client.stopAll();
    } else if (!LifecycleCommand::match(text)
               && SpokenText::isEcho(text, m_services.client.recentReplies())) {
        OrvaneLog::voice.debug("[Voice] Own voice, discarded: '" + personal(text.left(60)) + "'");
    } else {
        OrvaneLog::voice.info("[Voice] Heard: '" + personal(text) + "'");
        if (onRequest) onRequest(text);
    }
}

bool SpokenRequests::isReady() {
    // Only a failed capture counts as missing. A stopped one is normal in push-to-talk mode before
    // the key is pressed.
    bool hasMicrophone = m_capture.state().get() != State::failed;
    if (canHear() && !isMicMuted.get() && hasMicrophone) return true;
    // If the microphone is merely muted, this sound is the only sign; neither callback below is
    // called.
    cue("dialog-error");
    if (!canHear() && onModelMissing) onModelMissing();
    if (!hasMicrophone && onMicrophoneMissing) onMicrophoneMissing();
    return false;
}

void SpokenRequests::startListening() {
    if (!isReady()) return;
    // Orvane falls silent first, so that its own voice is not taken for the request.
    m_services.replies.stop();
    m_voice.wakeUp();
}

void SpokenRequests::setMicMuted(bool muted) {
    m_services.settings.set(microphoneOff, muted);
    isMicMuted.set(muted);
    m_gate.setMicMuted(muted);
    updateCapture();
    if (!muted) return;
    // While the microphone is off, Orvane waits for no reply.
    m_followUpAfterSpeech = false;
    // A request that is being listened to is dropped. In the other modes, the voice input learns
    // that no reply will come.
    if (m_voice.mode() == VoiceInput::Mode::listening) {
        m_voice.sleep();
    } else {
        m_voice.answered(false);
    }
}

void SpokenRequests::setTrying(bool trying) {
    m_isTrying = trying;
    updateCapture();
    updateLevel();
}

// ---- The key

void SpokenRequests::pushToTalkBegan() {
    // isHoldingToTalk then stays false, so releasing the key does nothing either.
    if (!isReady()) return;
    OrvaneLog::voice.info("[PushToTalk] Listening while the key is held.");
    // Must be set before the replies are silenced below. Silencing calls fellSilent, which would
    // otherwise set a new echo tail over the first words of the person.
    isHoldingToTalk.set(true);
    m_gate.setHoldingToTalk(true);
    // Removes the tail of an earlier speech or sound, which would fall on the words spoken with
    // the key held.
    m_gate.setEchoTail(0s);
    m_followUpAfterSpeech = false;
    m_services.replies.setHoldingToTalk(true);
    // The hold begins before the microphone opens, so the first sound already belongs to it.
    m_voice.beginHold();
    updateCapture();
    cue("audio-volume-change");
    isListening.set(true);
    m_services.client.wake();
    updateLevel();
}

void SpokenRequests::pushToTalkEnded() {
    // A key press that isReady refused has nothing to end.
    if (!isHoldingToTalk.get()) return;
    OrvaneLog::voice.info("[PushToTalk] Key released.");
    isHoldingToTalk.set(false);
    m_gate.setHoldingToTalk(false);
    m_services.replies.setHoldingToTalk(false);
    cue("audio-volume-change");
    // isListening stays true, because the words still have to be understood. handle clears it when
    // the result comes, and closes the microphone if nothing else needs it.
    m_voice.endHold();
    updateLevel();
}

// ---- Answers

void SpokenRequests::handleKernelEvent(const AgentEvent::Event& event) {
    auto* answer = std::get_if<AgentEvent::Answer>(&event);
    // Drafts and other events say nothing about a reply; only an answer or a failure ends the
    // request.
    if (!answer && !std::holds_alternative<AgentEvent::Failed>(event)) return;
    // A person who typed the request will not speak the reply.
    bool expectsReply = answer && answer->asksBack && m_services.client.channel() == RequestChannel::voice;
    // SpokenReplies must have seen the event already, or isSpeaking would not yet tell whether the
    // question is being spoken. If it is, fellSilent reports the wait for a reply later. If
    // replies are muted, the wait begins at once.
    m_followUpAfterSpeech = expectsReply && m_services.replies.isSpeaking.get();
    if (!m_followUpAfterSpeech) m_voice.answered(expectsReply);
}

void SpokenRequests::fellSilent(bool toTheEnd) {
    // At 10 s on the clock, a speech that was finished has a tail until 10.5 s, and one that was
    // cut off until 10.3 s.
    m_gate.setSpeaking(false);
    // The speech still echoes in the room.
    if (!isHoldingToTalk.get()) m_gate.setEchoTail(m_services.clock.steady() + (toTheEnd ? 500ms : 300ms));
    m_bargeIn.quiet();
    // The flag is cleared in both cases, but only a question that was spoken to its end invites a
    // reply.
    if (std::exchange(m_followUpAfterSpeech, false) && toTheEnd) m_voice.answered(true);
}

// ---- Sounds and loudness

bool SpokenRequests::cue(const char* sound) const {
    // The result matters to handle, which sets an echo tail only for a sound that is really
    // played.
    if (!onCue || m_services.client.isMuted.get()) return false;
    onCue(sound);
    return true;
}

void SpokenRequests::updateLevel() {
    if (!isListening.get() && !isHoldingToTalk.get() && !m_isTrying) {
        // Ending the timer breaks the chain in showLevel. The smoothed value is reset too, so the
        // next listening does not begin with old loudness.
        m_levelTimer.end();
        m_gate.forgetLevel();
        m_level = 0;
        listeningLevel.set(0);
    } else if (!m_levelTimer) {
        // Only without a running timer, because a second chain would smooth and report twice as
        // often.
        showLevel();
    }
}

// Fifteen times a second, smoothed.
void SpokenRequests::showLevel() {
    // From silence, a steady loudness of 1 is shown as 0.4, then 0.64, then 0.784.
    m_level = 0.4f * m_gate.level() + 0.6f * m_level;
    listeningLevel.set(m_level);
    // Each call plans the next one, until updateLevel ends the timer.
    m_levelTimer = m_services.clock.after(66ms, [this] { showLevel(); });
}

} // namespace orvane

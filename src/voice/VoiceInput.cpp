/*
 * Routes each piece of sound by mode. While dormant it goes to the wake word listener, and a call
 * leads to takeCall; while listening it goes to the segmenter, and a finished utterance to
 * consider; while holding it is collected until finishHold hands it to judgeHold. Modes change
 * through enter, which stops the token of the mode before. A coroutine therefore takes its token
 * before it waits and checks it afterwards, or it would act on a mode that is over. Results leave
 * as events through send.
 */
#include "voice/VoiceInput.h"

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "voice/LifecycleCommand.h"
#include "voice/SpokenText.h"
#include "voice/WakeWord.h"

#include <algorithm>
#include <cmath>

namespace orvane {

namespace {

// How long a window waits for a request, and how many may open in a row without the name.
constexpr Duration requestWindow = 5s;
constexpr int mostFollowUps = 2;
// A speaker who is this much quieter than the caller is somebody else.
constexpr float quieterThanCaller = 10;
// People start to speak before they press the key, and release it before they finish.
constexpr Duration beforeHold = 500ms, afterHold = 250ms;
constexpr size_t longestHold = 60 * samplesPerSecond;

// Less than the segmenter's usual minimum of 4,800 samples, so that a quick "yes" is not dropped.
constexpr int shortAnswer = 1'920;
QStringList likelyAnswers(AppLanguage language) {
    if (language == AppLanguage::en) return {"Yes.", "No."};
    return {"Có.", "Không.", "Vâng.", "Dạ."};
}

constexpr size_t samplesIn(Duration duration) { return size_t(seconds(duration) * samplesPerSecond); }
QString decibels(float level) { return QString::number(int(level)) + " dB"; }

} // namespace

VoiceInput::VoiceInput(SpeechEngine& speech, SpeechEngine& wakeSpeech, Clock& clock, VADMode vadMode,
                       AppLanguage language)
    : m_speech(speech),
      m_clock(clock),
      m_wake(speech, wakeSpeech, vadMode),
      m_segmenter({.vadMode = vadMode}),
      m_language(language) {}

// Each source guards work that the others do not reach: the loop in run, the current mode, the
// early transcription and the finished holds.
VoiceInput::~VoiceInput() {
    m_life.request_stop();
    m_current.request_stop();
    m_aheadStop.request_stop();
    m_judgingHolds.request_stop();
}

Task<> VoiceInput::run(SoundStream sound) {
    auto life = m_life.get_token();
    while (true) {
        auto piece = co_await sound.next(life);
        if (!piece) co_return;
        m_isBusy = true;
        // A key press or a call to sleep can end the mode while feed waits. Only this piece is
        // given up then, and the loop goes on.
        try {
            co_await feed(std::move(*piece));
        } catch (const Cancelled&) {
            // Another mode began in the meantime.
        }
        // This must come before m_isBusy is touched: the object may have been destroyed during the
        // wait, and the local token still tells.
        throwIfStopped(life);
        m_isBusy = false;
    }
}

Task<> VoiceInput::feed(SoundPiece piece) {
    remember(piece);
    if (m_mode == Mode::holding) {
        hold(piece);
        co_return;
    }
    // The time of the sound counts, not the time of processing, and speech that has begun may run
    // past the deadline. After close the mode is dormant, so this same piece goes on to the wake
    // word listener below.
    if (m_mode == Mode::listening && piece.at > m_deadline && !m_segmenter.isInSpeech())
        close(m_turnedAway ? Kind::missed : Kind::fellAsleep);
    if (m_mode == Mode::listening) {
        auto utterance = m_segmenter.append(piece.samples);
        if (utterance) {
            co_await consider(std::move(*utterance));
        } else if (!m_segmenter.isPausing()) {
            // The person went on speaking, so a transcription of the beginning is out of date.
            dropAhead();
        } else if (!m_ahead) {
            // A pause is noticed at 6,400 silent samples, but the utterance ends at 11,200 by
            // default. Transcribing now gains the time of the 4,800 samples between. While m_ahead
            // is set, no second one starts.
            m_ahead.emplace();
            spawn(hearAhead(m_segmenter.current(), m_aheadStop.get_token(), *m_ahead), "Request");
        }
        co_return;
    }
    auto stop = m_current.get_token();
    auto wake = co_await m_wake.feed(std::move(piece.samples), m_language, stop);
    throwIfStopped(stop);
    if (wake) co_await takeCall(std::move(*wake));
}

void VoiceInput::remember(const SoundPiece& piece) {
    // After a gap (the microphone was off, or Orvane spoke), earlier sound must not be continued.
    if (piece.at - m_recentEnd > beforeHold) {
        m_recent.clear();
        m_segmenter.reset();
        m_wake.reset();
    }
    m_recentEnd = piece.at;
    m_recent.insert(m_recent.end(), piece.samples.begin(), piece.samples.end());
    constexpr size_t kept = samplesIn(beforeHold);
    // Trimming waits until a second has gathered and then leaves half a second, so the front is
    // not erased for each piece.
    if (m_recent.size() > 2 * kept) m_recent.erase(m_recent.begin(), m_recent.end() - kept);
}

// ---- Modes

void VoiceInput::enter(Mode mode) {
    m_current.request_stop();
    // A stop source cannot be used again after a request, so the new mode needs a fresh one.
    m_current = {};
    dropAhead();
    m_mode = mode;
    m_segmenter.reset();
    m_wake.reset();
    m_expectsAnswer = false;
    m_windowWatch.end();
    m_holdEnd.end();
}

void VoiceInput::send(Kind kind, const QString& text) const {
    if (onEvent) onEvent({kind, text});
}

void VoiceInput::open(std::optional<float> callerLevel, bool isFollowUp) {
    enter(Mode::listening);
    // An answer such as "yes" is short. After the name a longer request follows.
    m_expectsAnswer = isFollowUp || !callerLevel;
    // The segmenter keeps this value, so it is set for both cases each time a window opens.
    m_segmenter.setMinimumSpeech(m_expectsAnswer ? shortAnswer : UtteranceSegmenter::Options().minimumSpeech);
    m_deadline = m_clock.steady() + requestWindow;
    // This outlasts the window, so that answered can hold the reply to the same caller's level.
    m_callerLevel = callerLevel;
    m_turnedAway = false;
    m_inConversation = true;
    if (!isFollowUp) m_followUps = 0;
    watchWindow();
    send(Kind::woke);
}

// The conversation stays open here, unlike in close, so that answered may open a window for a
// reply. The mode changes before the event goes out, so a handler that calls back finds it
// dormant.
void VoiceInput::accept(const QString& text) {
    enter(Mode::dormant);
    send(Kind::heard, text);
}

void VoiceInput::close(Kind event) {
    enter(Mode::dormant);
    m_inConversation = false;
    m_followUps = 0;
    send(event);
}

// Sound closes the window when its time is over. This timer closes it when no sound comes, as with a muted microphone.
void VoiceInput::watchWindow() {
    m_windowWatch = m_clock.after(1s, [this] {
        // For example, the window ends at 5 s and the last sound came at 4.8 s. The check at 5 s
        // sees only 0.2 s without sound and tries again; the one at 6 s closes the window. While a
        // piece is being processed it stays open.
        auto now = m_clock.steady();
        if (!m_isBusy && now > m_deadline && now - m_recentEnd >= 1s) {
            close(m_turnedAway ? Kind::missed : Kind::fellAsleep);
        } else {
            watchWindow();
        }
    });
}

void VoiceInput::wakeUp() {
    if (m_mode != Mode::holding) open({}, false);
}

// Also gives up finished holds that are still being transcribed. A key that is held down now is
// left alone.
void VoiceInput::sleep() {
    m_judgingHolds.request_stop();
    m_judgingHolds = {};
    m_inConversation = false;
    m_followUps = 0;
    if (m_mode == Mode::listening) close(Kind::fellAsleep);
}

void VoiceInput::answered(bool expectsReply) {
    if (m_mode == Mode::holding) return;
    // With a limit of 2, a third question in a row opens no window, and the person must call
    // again.
    if (m_inConversation && m_mode == Mode::dormant && expectsReply && m_followUps < mostFollowUps) {
        ++m_followUps;
        return open(m_callerLevel, true);
    }
    m_inConversation = false;
    if (m_mode == Mode::dormant) m_followUps = 0;
}

// ---- Requests after the name

Task<> VoiceInput::takeCall(WakeWordListener::Wake wake) {
    auto loudness = level(wake.audio);
    OrvaneLog::voice.info("[Voice] Woke on '" + personal(wake.transcript.left(80)) + "' at "
                          + decibels(loudness));
    // Opening replaces m_current, so the token is taken after it. One taken before would already
    // be stopped.
    open(loudness, false);
    auto stop = m_current.get_token();
    auto call = WakeWord::match(wake.transcript);
    // Only the name was said. The window stays open for the request.
    if (!call || call->request.isEmpty()) co_return;
    // The request came in one breath with the name. If the person speaks another language, transcribe it again.
    auto request = call->request;
    const SpeechModel::Options inLanguage{.language = whisperCode(m_language),
                                          .prompt = callPrompt(m_language)};
    if (inLanguage.language != WakeWordListener::language) {
        try {
            auto heard = co_await m_speech.listen(padded(wake.audio, 4'800, 4'800), inLanguage, stop);
            auto better = WakeWord::match(heard.text);
            // The second transcription counts only if it has the name and a request in it too.
            if (SpokenText::isPlausibleRequest(heard) && better && !better->request.isEmpty())
                request = better->request;
        } catch (const Error&) {
            // The first transcription is good enough.
        }
        throwIfStopped(stop);
    }
    request = request.simplified();
    // If this is no request, the window stays open and the person can say it again.
    if (!SpokenText::isHallucination(request) && SpokenText::hasEnoughWords(request)) accept(request);
}

Task<> VoiceInput::consider(Samples utterance) {
    auto stop = m_current.get_token();
    auto loudness = level(utterance);
    // A caller at -20 dB sets the limit at -30 dB, so a voice at -31 dB is turned away. Without a
    // caller's level, as after wakeUp, any loudness will do.
    if (m_callerLevel && loudness < *m_callerLevel - quieterThanCaller) {
        OrvaneLog::voice.debug("[Voice] Not the caller: " + decibels(loudness) + " against "
                               + decibels(*m_callerLevel) + ".");
        m_turnedAway = true;
        co_return;
    }
    SpeechEngine::Heard heard;
    try {
        bool isAhead = m_ahead.has_value();
        // Taking the early transcription out of m_ahead lets the next pause start its own.
        auto hearing = isAhead ? outcome(*std::exchange(m_ahead, {}), stop) : hearRequest(utterance, stop);
        heard = co_await std::move(hearing);
        // If the beginning gave no text, try the whole sound.
        if (isAhead && heard.text.trimmed().isEmpty())
            heard = co_await hearRequest(std::move(utterance), stop);
    } catch (const Error& error) {
        OrvaneLog::voice.warning("[Voice] It could not be transcribed: " + error.description);
        // If the mode has ended meanwhile, this leaves before enter can end the new one.
        throwIfStopped(stop);
        enter(Mode::dormant);
        co_return send(Kind::failed, error.description);
    }
    throwIfStopped(stop);
    if (SpokenText::isPlausibleRequest(heard)) co_return accept(heard.text.simplified());
    OrvaneLog::voice.info("[Voice] Not a request (" + heard.language + ", logprob "
                          + QString::number(heard.averageLogProbability) + "): '"
                          + personal(heard.text.left(60)) + "'");
    // The window stays open. If it runs out, it now closes with missed instead of fellAsleep.
    m_turnedAway = true;
}

Task<> VoiceInput::hearAhead(Samples samples, std::stop_token stop, Completion<SpeechEngine::Heard> heard) {
    try {
        auto result = co_await hearRequest(std::move(samples), stop);
        heard.finish(std::move(result));
    } catch (...) {
        // The error is passed on to whoever waits for the result in consider.
        heard.fail(std::current_exception());
    }
}

void VoiceInput::dropAhead() {
    m_ahead.reset();
    // A source of its own lets the early transcription stop while the window stays open.
    m_aheadStop.request_stop();
    m_aheadStop = {};
}

// "Tiếng Việt", said to an English Orvane, asks for Vietnamese. Such a command is short.
Task<SpeechEngine::Heard> VoiceInput::hearRequest(Samples samples, std::stop_token stop) {
    constexpr size_t longestSwitch = 4 * samplesPerSecond, mostWords = 8;
    auto language = m_language;
    samples = padded(samples, 4'800, 4'800);
    const SpeechModel::Options here{.language = whisperCode(language),
                                    .answers = m_expectsAnswer ? likelyAnswers(language) : QStringList()};
    const SpeechModel::Options there{.language = whisperCode(other(language))};
    auto heard = co_await m_speech.listen(samples, here, stop);
    throwIfStopped(stop);
    // A second transcription costs time, so it is made only for short sound with few words that
    // seemed to be in another language and is not a command already.
    if (heard.soundsLike == here.language || samples.size() > longestSwitch
        || Text::words(heard.text).size() > mostWords || LifecycleCommand::match(heard.text))
        co_return heard;
    try {
        auto again = co_await m_speech.listen(std::move(samples), there, stop);
        auto command = LifecycleCommand::match(again.text);
        // In the other language only a command to switch counts. Anything else there may be a
        // misreading, and the first text stands.
        if (command && std::holds_alternative<LifecycleCommand::SwitchLanguage>(*command)) co_return again;
    } catch (const Error&) {
        // Keep the first transcription.
    }
    co_return heard;
}

// ---- Requests while the key is held

void VoiceInput::beginHold() {
    enter(Mode::holding);
    m_inConversation = false;
    m_followUps = 0;
    m_released.reset();
    m_holdBegan = m_clock.steady();
    m_held.clear();
    // Sound from before a longer gap does not belong to this request.
    if (m_holdBegan - m_recentEnd < beforeHold) {
        auto count = std::min(m_recent.size(), samplesIn(beforeHold));
        m_held.assign(m_recent.end() - long(count), m_recent.end());
    }
    m_heldBefore = m_held.size();
}

void VoiceInput::hold(const SoundPiece& piece) {
    // Old sound may arrive late.
    if (piece.at < m_holdBegan - beforeHold) return;
    // The limit is checked before adding, so the last piece may go a little beyond it.
    if (m_held.size() < longestHold) m_held.insert(m_held.end(), piece.samples.begin(), piece.samples.end());
    // Pieces that ended by the key press count as sound from before it.
    if (piece.at <= m_holdBegan) m_heldBefore = m_held.size();
    // With a release at 10 s, the piece that ends at 10.25 s or later finishes the hold.
    if (m_released && piece.at >= *m_released + afterHold) finishHold();
}

void VoiceInput::endHold() {
    if (m_mode != Mode::holding || m_released) return;
    m_released = m_clock.steady();
    // In case the microphone delivers nothing more.
    m_holdEnd = m_clock.after(600ms, [this] { finishHold(); });
}

void VoiceInput::finishHold() {
    auto audio = std::exchange(m_held, {});
    // Sound from before the key press does not count as spoken: 0.5 s before and 0.2 s after give
    // 0.2 s, which judgeHold takes for an accidental press.
    auto spoken = std::chrono::duration_cast<Duration>(
        std::chrono::duration<double>(double(audio.size() - m_heldBefore) / samplesPerSecond));
    enter(Mode::dormant);
    // The token is not that of the mode, so a new window or hold does not stop this request.
    spawn(judgeHold(std::move(audio), spoken, m_judgingHolds.get_token()), "Held request");
}

Task<> VoiceInput::judgeHold(Samples audio, Duration spoken, std::stop_token stop) {
    constexpr float silence = 0.003f;
    auto length = QString::number(seconds(spoken), 'f', 1) + " s at " + decibels(level(audio));
    if (spoken < 300ms || soundLevel(audio) < silence) {
        OrvaneLog::voice.debug("[Voice] Key held, but nothing was said (" + length + ").");
        co_return send(Kind::missed);
    }
    OrvaneLog::voice.info("[Voice] Held " + length + " — transcribing.");
    SpeechEngine::Heard heard;
    try {
        heard = co_await hearRequest(std::move(audio), stop);
    } catch (const Error& error) {
        OrvaneLog::voice.warning("[Voice] Key held, but it could not be transcribed: " + error.description);
        // A hold that was given up sends no event, not even a failure.
        throwIfStopped(stop);
        co_return send(Kind::failed, error.description);
    }
    throwIfStopped(stop);
    if (SpokenText::isPlausibleRequest(heard)) co_return send(Kind::heard, heard.text.simplified());
    OrvaneLog::voice.info("[Voice] Key held, but not a request (" + heard.language + ", logprob "
                          + QString::number(heard.averageLogProbability) + "): '"
                          + personal(heard.text.left(60)) + "'");
    send(Kind::missed);
}

float VoiceInput::level(const Samples& samples) {
    constexpr size_t frame = samplesPerSecond / 50;
    std::vector<float> levels;
    for (size_t at = 0; at + frame <= samples.size(); at += frame)
        levels.push_back(soundLevel(Samples(samples.begin() + long(at), samples.begin() + long(at + frame))));
    if (levels.empty()) return -120;
    // Nine tenths of the way up the sorted frames: of 100 frames, the one at index 90. Pauses
    // between words thus do not lower the level, and a few loud clicks do not set it.
    auto loud = levels.begin() + long(levels.size() * 9 / 10);
    std::nth_element(levels.begin(), loud, levels.end());
    // The floor of 1e-6 gives -120 dB and avoids the logarithm of zero. A level of 0.1 gives -20
    // dB.
    return 20 * std::log10(std::max(*loud, 1e-6f));
}

} // namespace orvane

/*
 * Turns a stream of sound into calls by name. `feed` gives samples to the segmenter, which keeps
 * its state between calls, and goes on only when a segment is complete. `transcriptOfCall` then
 * lets the fast engine reject the segment cheaply before the better engine listens up to twice.
 */
#include "voice/WakeWordListener.h"

#include "foundation/OrvaneLog.h"
#include "voice/WakeWord.h"

namespace orvane {

Samples padded(const Samples& samples, int before, int after) {
    Samples all(size_t(before) + samples.size() + size_t(after));
    std::copy(samples.begin(), samples.end(), all.begin() + before);
    return all;
}

// Both engines are kept as references, so they must outlive the listener.
WakeWordListener::WakeWordListener(SpeechEngine& speech, SpeechEngine& fastGate, VADMode vadMode)
    : m_speech(speech),
      m_fastGate(fastGate),
      m_segmenter(
          {.speechThreshold = 0.012f, .trailingSilence = 8'000, .minimumSpeech = 3'200, .vadMode = vadMode}) {
}

Task<std::optional<WakeWordListener::Wake>> WakeWordListener::feed(Samples samples, AppLanguage persons,
                                                                   std::stop_token stop) {
    auto segment = m_segmenter.append(samples);
    if (!segment) co_return std::nullopt;
    // The padding is for the recognisers alone; the returned `Wake` carries the segment without
    // it.
    auto transcript = co_await transcriptOfCall(padded(*segment, 4'800, 4'800), persons, stop);
    if (!transcript) co_return std::nullopt;
    co_return Wake{*transcript, std::move(*segment)};
}

Task<std::optional<QString>> WakeWordListener::transcriptOfCall(Samples audio, AppLanguage persons,
                                                                std::stop_token stop) {
    // A fixed language, because the name is the same in all, and detecting the language takes as long as listening.
    SpeechModel::Options expectingName{.language = language, .prompt = "Hey Orvane. Orvane."};
    // Without an installed gate, the better engine hears every segment.
    if (m_fastGate.isInstalled()) {
        try {
            auto heard = co_await m_fastGate.listen(audio, expectingName, stop);
            throwIfStopped(stop);
            bool mayBeCall = WakeWord::hasCandidate(heard.text);
            OrvaneLog::voice.debug("[Voice] " + QString(mayBeCall ? "A call?" : "No call:") + " '"
                                   + personal(heard.text.left(60)) + "'");
            if (!mayBeCall) co_return std::nullopt;
        } catch (const Error&) {
            // A gate that fails counts as "no call", so the better engine is not asked.
            co_return std::nullopt;
        }
    }
    // Both the prompt and the quick mode can mislead, so the second try has neither.
    expectingName.isQuick = true;
    // The first try expects the name in the fixed language, with prompt and quick mode; the second
    // uses the person's own language. The first transcript that matches is returned whole, not
    // just its request.
    const SpeechModel::Options tries[] = {expectingName, {.language = whisperCode(persons)}};
    for (const auto& options : tries) {
        try {
            auto heard = co_await m_speech.listen(audio, options, stop);
            throwIfStopped(stop);
            if (WakeWord::match(heard.text)) co_return heard.text;
        } catch (const Error&) {
            // The next try may work.
        }
    }
    co_return std::nullopt;
}

} // namespace orvane

/*
 * Collects pieces of sound and decides after each one whether an utterance has ended. Until a
 * piece counts as speech, only a short lead is kept; then everything goes into m_current until the
 * pause or the length reaches its limit. Pieces must come in order, because the pause is counted
 * across calls.
 */
#include "voice/UtteranceSegmenter.h"

namespace orvane {

VADMode vadMode(const Settings& settings) {
    bool byEnergy = settings.text("orvane.voice.vadMode").value_or("").toLower() == "energy";
    return byEnergy ? VADMode::energy : VADMode::adaptive;
}

bool UtteranceSegmenter::isSpeech(const Samples& samples) {
    return m_options.vadMode == VADMode::adaptive ? m_detector.isSpeech(samples, m_options.speechThreshold)
                                                  : soundLevel(samples) >= m_options.speechThreshold;
}

std::optional<Samples> UtteranceSegmenter::append(const Samples& samples) {
    if (samples.empty()) return {};
    const int count = int(samples.size());
    bool speech = isSpeech(samples);
    if (!m_isInSpeech) {
        m_lead.insert(m_lead.end(), samples.begin(), samples.end());
        if (speech) {
            m_isInSpeech = true;
            // The lead already contains this piece, so the utterance begins with at most preRoll
            // samples from before it.
            m_current.swap(m_lead);
            m_speechSamples = count;
        } else if (int(m_lead.size()) > m_options.preRoll) {
            m_lead.erase(m_lead.begin(), m_lead.end() - m_options.preRoll);
        }
        return {};
    }

    m_current.insert(m_current.end(), samples.begin(), samples.end());
    if (speech) m_speechSamples += count;
    m_silentSamples = speech ? 0 : m_silentSamples + count;
    if (m_silentSamples < m_options.trailingSilence && int(m_current.size()) < m_options.maximumLength)
        return {};
    bool isLongEnough = m_speechSamples >= m_options.minimumSpeech;
    std::optional<Samples> utterance;
    // With too little speech nothing is returned, but the reset below still makes room for the
    // next utterance.
    if (isLongEnough) utterance = std::move(m_current);
    reset();
    return utterance;
}

void UtteranceSegmenter::reset() {
    m_lead.clear();
    m_current.clear();
    m_speechSamples = m_silentSamples = 0;
    m_isInSpeech = false;
}

} // namespace orvane

#include "platform/linux/EchoCanceller.h"

#include "platform/Microphone.h"

namespace orvane {

void EchoCanceller::load(SoundServer& server) {
    const Error isSlow("sound", Microphone::tooSlow, "The sound server takes its time.");
    auto defaults = server.defaults();
    if (defaults.input.isEmpty() || defaults.output.isEmpty()) throw isSlow;
    auto arguments = "aec_method=webrtc source_name=" + QByteArray(input) + " sink_name=" + output
                     + " source_master=" + defaults.input + " sink_master=" + defaults.output
                     + (defaults.isPipeWire ? " aec_args=webrtc.gain_control=false"
                                            : " aec_args=\"analog_gain_control=0 digital_gain_control=0\"");
    uint32_t module = PA_INVALID_INDEX;
    bool isAnswered = server.finish(pa_context_load_module(
        server.context(), "module-echo-cancel", arguments,
        [](pa_context*, uint32_t index, void* module) { *static_cast<uint32_t*>(module) = index; }, &module));
    if (!isAnswered) throw isSlow;
    if (module == PA_INVALID_INDEX) throw Error("sound", 0, "The sound server cancels no echo.");
}

void EchoCanceller::unload(SoundServer& server) {
    std::vector<uint32_t> modules;
    server.finish(pa_context_get_module_info_list(
        server.context(),
        [](pa_context*, const pa_module_info* info, int, void* modules) {
            if (info && QByteArray(info->argument).contains(input))
                static_cast<std::vector<uint32_t>*>(modules)->push_back(info->index);
        },
        &modules));
    for (auto module : modules)
        server.finish(pa_context_unload_module(server.context(), module, nullptr, nullptr));
}

void EchoCanceller::begin(SoundServer& server, bool isWanted) {
    std::lock_guard lock(m_mutex);
    if (!m_isLoaded) {
        // The canceller of an Orvane that was killed would go on listening.
        unload(server);
        // Reports a missing canceller now, and not when Orvane speaks.
        if (isWanted) load(server);
        m_isLoaded = isWanted;
    }
    m_isWanted = isWanted;
}

void EchoCanceller::end() {
    std::lock_guard lock(m_mutex);
    m_isWanted = false;
    if (!m_isLoaded) return;
    // A connection of its own: the listener's may be closed already.
    SoundServer server;
    unloadInSilence(server);
}

void EchoCanceller::rest(SoundServer& server) {
    std::lock_guard lock(m_mutex);
    unloadInSilence(server);
}

void EchoCanceller::unloadInSilence(SoundServer& server) {
    if (!m_isLoaded || m_speeches > 0) return;
    unload(server);
    m_isLoaded = false;
}

const char* EchoCanceller::beginSpeech(SoundServer& server) {
    std::lock_guard lock(m_mutex);
    if (m_isWanted && !m_isLoaded) {
        try {
            load(server);
            m_isLoaded = true;
        } catch (const Error&) {
            // Speaking matters more than the echo.
        }
    }
    ++m_speeches;
    return m_isLoaded ? output : nullptr;
}

void EchoCanceller::endSpeech() {
    std::lock_guard lock(m_mutex);
    --m_speeches;
    if (m_isWanted || !m_isLoaded) return;
    SoundServer server;
    unloadInSilence(server);
}

bool EchoCanceller::isAtWork() const {
    std::lock_guard lock(m_mutex);
    return m_isLoaded && m_speeches > 0;
}

} // namespace orvane

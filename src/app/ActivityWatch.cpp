#include "app/ActivityWatch.h"

namespace orvane {

ActivityWatch::ActivityWatch(Sources sources) : m_sources(sources) {
    auto changed = [this](auto&&...) {
        if (!m_turn)
            m_turn = m_sources.clock.after(0s, [this] {
                m_turn.end();
                isActive.set(look());
            });
    };
    auto watch = [&](auto& source) { m_subscriptions.push_back(source.observe(changed)); };
    watch(m_sources.requests.isListening);
    watch(m_sources.requests.isHoldingToTalk);
    watch(m_sources.replies.isSpeaking);
    watch(m_sources.client.isThinking);
    watch(m_sources.client.pendingApproval);
    watch(m_sources.kernel.state());
    QObject::connect(&m_sources.island, &IslandModel::cardChanged, &m_watching, changed);
    changed();
}

bool ActivityWatch::look() const {
    const auto& [clock, kernel, client, replies, requests, island] = m_sources;
    bool voice = requests.isListening.get() || requests.isHoldingToTalk.get() || replies.isSpeaking.get();
    bool work = client.isThinking.get() || client.pendingApproval.get() || kernel.isBusy();
    return voice || work || island.chatOpen();
}

} // namespace orvane

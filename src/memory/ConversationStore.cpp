/*
 * Queues ordinary requests at the back while fewer than three wait, takes the next one from the
 * front, and drops the oldest remembered reply when a sixth arrives.
 */
#include "memory/ConversationStore.h"

namespace orvane {

std::optional<int> ConversationStore::enqueue(QString text, RequestChannel channel) {
    if (!canEnqueue()) return {};
    m_waitingRequests.push_back({std::move(text), channel});
    return int(m_waitingRequests.size());
}

std::optional<ConversationStore::QueuedRequest> ConversationStore::dequeueNext() {
    if (m_waitingRequests.empty()) return {};
    auto next = std::move(m_waitingRequests.front());
    m_waitingRequests.pop_front();
    return next;
}

void ConversationStore::recordReply(QString text) {
    m_recentReplies.push_back(std::move(text));
    if (m_recentReplies.size() > 5) m_recentReplies.pop_front();
}

} // namespace orvane

// The client's notes on the conversation: waiting requests, the streaming answer, the last replies. Main thread.
#pragma once

#include "request/RequestChannel.h"

#include <QUuid>

#include <deque>
#include <optional>

namespace orvane {

class ConversationStore {
public:
    struct QueuedRequest {
        QString text;
        RequestChannel channel = RequestChannel::typed;
        bool operator==(const QueuedRequest&) const = default;
    };

    bool canEnqueue() const { return m_waitingRequests.size() < 3; }
    // The request's place in the queue, from 1; nothing when the queue is full.
    std::optional<int> enqueue(QString text, RequestChannel channel);
    // The reply to a question goes first, and is accepted even when the queue is full.
    void enqueueReply(QString text, RequestChannel channel) {
        m_waitingRequests.push_front({std::move(text), channel});
    }
    std::optional<QueuedRequest> dequeueNext();
    void clearQueue() { m_waitingRequests.clear(); }
    const std::deque<QueuedRequest>& waitingRequests() const { return m_waitingRequests; }

    // Keeps the last five, oldest first.
    void recordReply(QString text);
    const std::deque<QString>& recentReplies() const { return m_recentReplies; }

    // The chat line that is streaming in. The client keeps it up to date.
    std::optional<QUuid> draftMessageID;

private:
    std::deque<QueuedRequest> m_waitingRequests;
    std::deque<QString> m_recentReplies;
};

} // namespace orvane

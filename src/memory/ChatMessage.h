// One line of the chat.
#pragma once

#include <QDateTime>
#include <QString>
#include <QUuid>

namespace orvane {

struct ChatMessage {
    enum class MessageRole { user, assistant };

    QUuid id = QUuid::createUuid();
    MessageRole role = MessageRole::user;
    QString content;
    // The answer is still streaming in.
    bool isDraft = false;
    // When the line was made or last replaced.
    QDateTime timestamp;

    bool operator==(const ChatMessage&) const = default;
};

} // namespace orvane

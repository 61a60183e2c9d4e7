// The conversations with Orvane: threads of requests and answers, each with a title, a rolling summary of its
// older turns, and a mark up to which it was distilled into long-term memory.
//
// The database lives on a worker of its own; every operation is awaited on the main thread, and throws a
// DatabaseError when it fails.
#pragma once

#include "base/Clock.h"

#include <QDateTime>

#include <vector>

namespace orvane {

class StoreDatabase;

class ThreadStore {
public:
    struct Thread {
        QString id;
        // Empty until the first verified request gives it one.
        QString title;
        QString summary;
        // The app in which the person was working when the thread began.
        QString activeApp;
        QDateTime createdAt;
        QDateTime updatedAt;
        qint64 consolidatedThroughMsgID = 0;
        bool isArchived = false;
        int messageCount = 0;
        bool operator==(const Thread&) const = default;
    };

    struct NewMessage {
        // "user" or "assistant".
        QString role;
        QString content;
        // The tools that the answer used, in short.
        QString toolTrace;
        // Only verified messages title a thread, enter its summary and reach long-term memory.
        bool verified = true;
    };
    struct StoredMessage {
        qint64 id = 0;
        QString conversationID;
        QString role;
        QString content;
        QString toolTrace;
        bool verified = true;
        QDateTime createdAt;
        bool operator==(const StoredMessage&) const = default;
    };

    // Absent fields stay as they are.
    struct Changes {
        std::optional<QString> title;
        std::optional<QString> summary;
        std::optional<QString> activeApp;
        std::optional<bool> isArchived;
        std::optional<QDateTime> updatedAt;
    };

    // Opens or creates threads.sqlite in Orvane's data folder, off the main thread.
    ThreadStore(const QString& dataRoot, Clock& clock);
    ~ThreadStore();

    // Throws when the database could not be opened. Every other operation then throws, too.
    Task<> opened();

    Task<Thread> createThread(QString title, QString activeApp);
    Task<std::optional<Thread>> thread(QString id);
    // Latest update first.
    Task<std::vector<Thread>> listThreads(int limit, bool includeArchived);
    Task<> updateThreadMeta(QString id, Changes changes);
    Task<> deleteThread(QString id);
    Task<> deleteAll();

    Task<StoredMessage> appendMessage(QString threadID, NewMessage message);
    // For what is known only after a message was stored: whether it is verified, and what to hide in it.
    Task<> updateMessage(qint64 id, QString content, bool verified);
    // The newest messages, oldest first.
    Task<std::vector<StoredMessage>> messages(QString threadID, int limit);

    Task<std::vector<StoredMessage>> unconsolidatedVerifiedMessages(QString threadID);
    // Never moves the mark back.
    Task<> markConsolidated(QString threadID, qint64 throughMessageID);

    // Folds the log back into the database file.
    Task<> checkpointWAL();
    Task<> close();

    static QString deriveTitle(const QString& request);
    // Adds the older messages to a summary and keeps its newest lines, at most `maxChars` characters.
    static QString buildRollingSummary(const QString& existing,
                                       const std::vector<StoredMessage>& olderMessages, int maxChars);

private:
    Clock& m_clock;
    std::unique_ptr<StoreDatabase> m_database;
};

} // namespace orvane

// Orvane's memory of a person, for months: short episodes of past requests, facts, and a profile with facts under keys
// ("preferred_language"). Finds them by words and by meaning.
//
//     auto memories = co_await memory.recall(request);
//     co_await memory.upsertProfile({.content = "Firefox", .subject = "Default browser"});
//
// The database lives on a worker of its own; every operation is awaited on the main thread, and throws a
// DatabaseError when it fails.
#pragma once

#include "base/Clock.h"
#include "tools/Tool.h"

#include <QDateTime>

namespace orvane {

class Database;
class StoreDatabase;

class MemoryStore {
public:
    enum class Kind { episode, fact, profile };
    enum class ProfileCategory { identity, preference, habit, project, workflow, contact, general };

    struct Entry {
        qint64 id = 0;
        Kind kind = Kind::episode;
        QString subject;
        QString content;
        QDateTime createdAt;
        // When it was last stored, changed or recalled.
        QDateTime lastUsedAt;
        int useCount = 0;
        ProfileCategory category = ProfileCategory::general;
        std::optional<QString> slotKey;
        double confidence = 1;
        std::optional<QString> sourceThreadID;
        // Set by the person: such an entry stays as it is until the person changes it.
        bool pinned = false;
        // "active", or "superseded" once the person gave the fact up.
        QString status = "active";

        bool operator==(const Entry&) const = default;
    };

    struct Memory {
        QString content;
        QString subject;
        Kind kind = Kind::episode;
        ProfileCategory category = ProfileCategory::general;
        std::optional<QString> slotKey;
        double confidence = 1;
        // Deleted with this conversation.
        std::optional<QString> sourceThreadID;
        bool pinned = false;
        // Computed from the content when empty.
        std::vector<float> embedding;
    };

    struct Recall {
        int limit = 4;
        std::optional<Kind> kind;
        // The least similarity without a shared word. Finds 85 of 100 paraphrases, and 5 of 100 unrelated texts.
        double minSimilarity = 0.3;
        // The share of the query's words that a memory must hold; 0 takes every hit.
        double minTermCoverage = 0.2;
        // Computed from the query when empty.
        std::vector<float> queryEmbedding;
    };

    struct Upsert {
        Entry entry;
        // False when this would change a fact that the person pinned: `entry` is that fact, and nothing was stored.
        bool stored = true;
        // The entry's earlier text, if it was different.
        QString replaced{};
    };

    // Opens or creates memory.sqlite in Orvane's data folder, off the main thread.
    MemoryStore(const QString& dataRoot, Clock& clock);
    ~MemoryStore();

    // Throws when the database could not be opened. Every other operation then throws, too.
    Task<> opened();

    Task<Entry> remember(Memory memory);
    // Adds the fact to those under its key. Replaces only a fact that it changes.
    Task<Upsert> upsertProfile(Memory memory);
    // Gives up a fact; false when there is none. `content` selects one of several under the key.
    Task<bool> invalidateProfile(QString slotKey, QString content = {});
    // The person's own edit. False when nothing was changed.
    Task<bool> updateEntry(qint64 id, QString content, std::optional<ProfileCategory> category = {},
                           std::optional<bool> pinned = {});
    Task<bool> setPinned(qint64 id, bool pinned);

    // The memories that are relevant to a text, best first. Marks them as used.
    Task<std::vector<Entry>> recall(QString query, Recall options);
    Task<std::vector<Entry>> recall(QString query) { return recall(std::move(query), Recall()); }
    Task<std::vector<Entry>> profile(std::optional<ProfileCategory> category, int limit);
    Task<std::vector<Entry>> episodes(int limit);

    Task<bool> forget(qint64 id);
    // Deletes what was learnt from a conversation, except pinned entries.
    Task<int> forgetFromThread(QString threadID);
    // The same for all conversations, including deleted ones.
    Task<int> forgetFromThreads();
    Task<> forgetEverything();
    // How often the person has erased something. Compare it before storing what was learnt a while ago.
    int erasures() const { return m_erasures; }

    // Folds the log back into the database file.
    Task<> checkpointWAL();
    Task<> close();

    // "Preferred Language" is "preferred_language".
    static QString normalizeSlotKey(const QString& text);
    // "remember_profile": the model saves a lasting fact.
    static Tool rememberProfileTool(MemoryStore& memory);

private:
    Entry insert(Database& database, const Memory& memory, const QDateTime& now);

    Clock& m_clock;
    int m_erasures = 0;
    // Used only on the worker.
    int m_writesSincePrune = 0;
    std::unique_ptr<StoreDatabase> m_database;
};

QString rawValue(MemoryStore::Kind kind);
std::optional<MemoryStore::Kind> memoryKind(const QString& rawValue);
QString rawValue(MemoryStore::ProfileCategory category);
std::optional<MemoryStore::ProfileCategory> profileCategory(const QString& rawValue);

} // namespace orvane

/*
 * Keeps threads and their messages in SQLite, through a StoreDatabase that runs each operation on
 * its worker. `prepare` creates the tables and tidies them whenever the file is opened, before an
 * operation sees them. Message ids, not times, give the order of messages:
 * `unconsolidatedVerifiedMessages` returns those beyond a thread's mark, and `markConsolidated`
 * then raises the mark. `buildRollingSummary` works on strings alone; its result reaches a thread
 * only through `updateThreadMeta`.
 */
#include "memory/ThreadStore.h"

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "memory/StoreDatabase.h"
#include "tools/FormatLeak.h"

#include <QRegularExpression>
#include <QUuid>

#include <algorithm>

namespace orvane {

using Thread = ThreadStore::Thread;
using StoredMessage = ThreadStore::StoredMessage;

// StoreDatabase copies the tables of a damaged file in order of creation, so `conversations` has
// to stay before `messages`, which refers to it. AUTOINCREMENT keeps ids from being used again.
// Without it, if message 7 were the newest and were deleted, the next one could get id 7 again and
// be skipped by a mark that already stands at 7.
static void createTables(Database& database) {
    database.runScript(R"(
        CREATE TABLE IF NOT EXISTS conversations (
            id TEXT PRIMARY KEY,
            title TEXT NOT NULL,
            summary TEXT NOT NULL DEFAULT '',
            active_app TEXT NOT NULL DEFAULT '',
            created_at REAL NOT NULL,
            updated_at REAL NOT NULL,
            consolidated_through_msg_id INTEGER NOT NULL DEFAULT 0,
            is_archived INTEGER NOT NULL DEFAULT 0
        );
        CREATE TABLE IF NOT EXISTS messages (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            conversation_id TEXT NOT NULL REFERENCES conversations(id) ON DELETE CASCADE,
            role TEXT NOT NULL,
            content TEXT NOT NULL,
            tool_trace TEXT NOT NULL DEFAULT '',
            verified INTEGER NOT NULL DEFAULT 1,
            created_at REAL NOT NULL
        );
        CREATE INDEX IF NOT EXISTS idx_threads_updated ON conversations(is_archived, updated_at DESC);
        CREATE INDEX IF NOT EXISTS idx_messages_conv ON messages(conversation_id, id);)");
}

// Deletes text about the tool-call format that was once mistaken for an answer. The request before it tells whether the
// person had asked about the format.
static void deleteFormatLeaks(Database& database) {
    // LIKE only narrows the choice; `holdsFormatRepairPhrase` decides. The inner query finds the
    // nearest earlier request in the same thread, verified or not. Only answers are deleted here,
    // so the request found for a later row stays the same.
    auto rows = database.query(R"(
        SELECT id, content,
               (SELECT r.content FROM messages r
                WHERE r.conversation_id = m.conversation_id AND r.id < m.id AND r.role = 'user'
                ORDER BY r.id DESC LIMIT 1)
        FROM messages m
        WHERE role = 'assistant'
          AND (LOWER(content) LIKE '%json%' OR LOWER(content) LIKE '%tool call%'
               OR LOWER(content) LIKE '%final_answer%'))");
    while (rows.next()) {
        if (holdsFormatRepairPhrase(rows.text(1)) && !asksAboutFormat(rows.text(2))) {
            database.run("DELETE FROM messages WHERE id = ?", {rows.integer(0)});
        }
    }
}

// Damage to the file can destroy a conversation's row and leave its messages.
static void restoreThreads(Database& database) {
    // The mark is set to the last surviving message, so nothing that may have been distilled
    // before is distilled again: if messages 12, 15 and 19 are left, only those from 20 on count
    // as new. Summary, app and the archived flag are lost and fall back to their defaults.
    auto lost = database.query(R"(
        SELECT conversation_id, MIN(created_at), MAX(created_at), MAX(id),
               (SELECT r.content FROM messages r
                WHERE r.conversation_id = m.conversation_id AND r.role = 'user' AND r.verified = 1
                ORDER BY r.id LIMIT 1)
        FROM messages m
        WHERE conversation_id NOT IN (SELECT id FROM conversations)
        GROUP BY conversation_id)");
    while (lost.next()) {
        database.run(
            "INSERT INTO conversations (id, title, created_at, updated_at, consolidated_through_msg_id) "
            "VALUES (?, ?, ?, ?, ?)",
            {lost.text(0), ThreadStore::deriveTitle(lost.text(4)), lost.real(1), lost.real(2),
             lost.integer(3)});
    }
}

// The last message's id tells a thread's age. Times do not: an empty battery can set the clock back by years.
static void deleteOldThreads(Database& database) {
    // With 203 threads, three go; archived ones count as well. A thread without messages has a
    // NULL maximum, which SQLite sorts last in descending order, so such threads go first, and
    // among them `updated_at` decides.
    int deleted = database.run(R"(
        DELETE FROM conversations
        WHERE id NOT IN (
            SELECT id FROM conversations c
            ORDER BY (SELECT MAX(m.id) FROM messages m WHERE m.conversation_id = c.id) DESC, updated_at DESC
            LIMIT 200))");
    if (deleted > 0) database.reclaimSpace();
}

// After damage this runs twice: on the empty new file, to make the tables into which rows are
// copied, and again when that file is opened in place of the old one. Only the second run can find
// threads to restore.
static void prepare(Database& database) {
    createTables(database);
    // An error in `createTables` makes the opening fail. An error in here is only logged, and the
    // remaining steps wait until the file is opened again. Restoring comes first, so that restored
    // threads are tidied and counted like the others.
    try {
        restoreThreads(database);
        deleteFormatLeaks(database);
        deleteOldThreads(database);
    } catch (const DatabaseError& error) {
        // Too many threads do no harm.
        OrvaneLog::kernel.warning("[Threads] Not tidied: " + error.description);
    }
}

ThreadStore::ThreadStore(const QString& dataRoot, Clock& clock)
    : m_clock(clock),
      m_database(std::make_unique<StoreDatabase>(
          "threads", dataRoot, "threads.sqlite",
          StoreDatabase::Wording{
              "Could not open thread store: ", "Thread store query failed: ", "thread store closed"},
          prepare)) {}

// Defined here because the header only declares StoreDatabase, and the unique_ptr needs the whole
// type to delete it.
ThreadStore::~ThreadStore() = default;

Task<> ThreadStore::opened() { return m_database->opened(); }
Task<> ThreadStore::checkpointWAL() { return m_database->checkpoint(); }
Task<> ThreadStore::close() { return m_database->close(); }

// `readThreads` reads these columns by position, so both have to change together. The text ends
// before any WHERE, which callers add.
static const QString threadQuery = R"(
    SELECT c.id, c.title, c.summary, c.active_app, c.created_at, c.updated_at,
           c.consolidated_through_msg_id, c.is_archived,
           (SELECT COUNT(*) FROM messages m WHERE m.conversation_id = c.id)
    FROM conversations c)";

static std::vector<Thread> readThreads(DatabaseRows row) {
    std::vector<Thread> threads;
    while (row.next()) {
        threads.push_back({
            .id = row.text(0),
            .title = row.text(1),
            .summary = row.text(2),
            .activeApp = row.text(3),
            .createdAt = row.time(4),
            .updatedAt = row.time(5),
            .consolidatedThroughMsgID = row.integer(6),
            .isArchived = row.boolean(7),
            .messageCount = int(row.integer(8)),
        });
    }
    return threads;
}

// `readMessages` relies on this order.
static const QString messageColumns = "id, conversation_id, role, content, tool_trace, verified, created_at";

static std::vector<StoredMessage> readMessages(DatabaseRows row) {
    std::vector<StoredMessage> messages;
    while (row.next()) {
        messages.push_back({
            .id = row.integer(0),
            .conversationID = row.text(1),
            .role = row.text(2),
            .content = row.text(3),
            .toolTrace = row.text(4),
            .verified = row.boolean(5),
            .createdAt = row.time(6),
        });
    }
    return messages;
}

Task<Thread> ThreadStore::createThread(QString title, QString activeApp) {
    Thread thread{
        .id = QUuid::createUuid().toString(QUuid::WithoutBraces),
        .title = title.trimmed(),
        .activeApp = activeApp,
        .createdAt = m_clock.now(),
        .updatedAt = m_clock.now(),
    };
    // Captured by value, since the function runs later on the worker. The id and times are fixed
    // before that, so a second run after damage inserts the same thread.
    return m_database->run([=](Database& database) {
        database.run("INSERT INTO conversations (id, title, active_app, created_at, updated_at) "
                     "VALUES (?, ?, ?, ?, ?)",
                     {thread.id, thread.title, thread.activeApp, thread.createdAt, thread.updatedAt});
        return thread;
    });
}

Task<std::optional<Thread>> ThreadStore::thread(QString id) {
    return m_database->run([=](Database& database) {
        auto found = readThreads(database.query(threadQuery + " WHERE c.id = ?", {id}));
        return found.empty() ? std::nullopt : std::optional(found.front());
    });
}

Task<std::vector<Thread>> ThreadStore::listThreads(int limit, bool includeArchived) {
    // SQLite takes a negative LIMIT as no limit at all, so 0 and -1 both become 1.
    return m_database->run([=](Database& database) {
        return readThreads(database.query(threadQuery + (includeArchived ? "" : " WHERE c.is_archived = 0")
                                              + " ORDER BY c.updated_at DESC LIMIT ?",
                                          {std::max(limit, 1)}));
    });
}

Task<> ThreadStore::updateThreadMeta(QString id, Changes changes) {
    // COALESCE keeps the stored value where a field arrives as NULL. Unlike `appendMessage`, this
    // can also set `updated_at` back. An unknown id changes nothing and is no error.
    return m_database->run([=](Database& database) {
        database.run(
            R"(
            UPDATE conversations
            SET title = COALESCE(?, title), summary = COALESCE(?, summary),
                active_app = COALESCE(?, active_app), is_archived = COALESCE(?, is_archived),
                updated_at = COALESCE(?, updated_at)
            WHERE id = ?)",
            {changes.title, changes.summary, changes.activeApp, changes.isArchived, changes.updatedAt, id});
    });
}

Task<> ThreadStore::deleteThread(QString id) {
    // Returns the number of rows because `erase` stores the function's result, which therefore
    // cannot be void. The messages go by ON DELETE CASCADE, which SQLite obeys only while
    // `foreign_keys` is on.
    auto remove = [id](Database& database) {
        return database.run("DELETE FROM conversations WHERE id = ?", {id});
    };
    co_await m_database->erase(remove);
}

Task<> ThreadStore::deleteAll() {
    // Messages are deleted by a statement of their own, which also reaches those whose
    // conversation row is missing. The commit has to come before `eraseAll` writes the log back
    // into the file.
    return m_database->eraseAll([](Database& database) {
        Transaction change(database);
        database.run("DELETE FROM messages");
        database.run("DELETE FROM conversations");
        change.commit();
    });
}

Task<StoredMessage> ThreadStore::appendMessage(QString threadID, NewMessage message) {
    return m_database->run([=, now = m_clock.now()](Database& database) {
        bool givesTitle = message.role == "user" && message.verified;
        // The message and the change to its thread are committed together, so no message is stored
        // without its thread moving up in the list.
        Transaction change(database);
        database.run(
            "INSERT INTO messages (conversation_id, role, content, tool_trace, verified, created_at) "
            "VALUES (?, ?, ?, ?, ?, ?)",
            {threadID, message.role, message.content, message.toolTrace, message.verified, now});
        auto id = database.lastInsertedId();
        // MAX keeps a thread from moving down when the clock was set back. An answer or an
        // unverified request passes "" as title, so an untitled thread stays untitled until a
        // later request.
        database.run(R"(
            UPDATE conversations
            SET updated_at = MAX(updated_at, ?), title = CASE WHEN title = '' THEN ? ELSE title END
            WHERE id = ?)",
                     {now, givesTitle ? deriveTitle(message.content) : "", threadID});
        change.commit();
        return StoredMessage{id, threadID, message.role, message.content, message.toolTrace, message.verified,
                             now};
    });
}

Task<> ThreadStore::updateMessage(qint64 id, QString content, bool verified) {
    return m_database->run([=](Database& database) {
        database.run("UPDATE messages SET content = ?, verified = ? WHERE id = ?", {content, verified, id});
    });
}

Task<std::vector<StoredMessage>> ThreadStore::messages(QString threadID, int limit) {
    return m_database->run([=](Database& database) {
        // Descending order makes LIMIT keep the newest: of ids 1 to 9 with a limit of 3 it reads
        // 9, 8, 7, which are then turned round to 7, 8, 9.
        auto newest = readMessages(database.query(
            "SELECT " + messageColumns + " FROM messages WHERE conversation_id = ? ORDER BY id DESC LIMIT ?",
            {threadID, std::max(limit, 1)}));
        std::reverse(newest.begin(), newest.end());
        return newest;
    });
}

Task<std::vector<StoredMessage>> ThreadStore::unconsolidatedVerifiedMessages(QString threadID) {
    return m_database->run([=](Database& database) {
        // The mark itself is excluded, as it names the last message already distilled. For an
        // unknown thread the inner query gives NULL, the comparison is never true, and the result
        // is empty.
        return readMessages(database.query("SELECT " + messageColumns + R"( FROM messages
            WHERE conversation_id = ? AND verified = 1
              AND id > (SELECT consolidated_through_msg_id FROM conversations WHERE id = ?)
            ORDER BY id)",
                                           {threadID, threadID}));
    });
}

Task<> ThreadStore::markConsolidated(QString threadID, qint64 throughMessageID) {
    return m_database->run([=](Database& database) {
        // A mark at 40 stays there when 35 is passed; otherwise messages 36 to 40 would be handed
        // out again.
        database.run(R"(
            UPDATE conversations
            SET consolidated_through_msg_id = MAX(consolidated_through_msg_id, ?)
            WHERE id = ?)",
                     {throughMessageID, threadID});
    });
}

// Line breaks and runs of spaces shrink to single spaces before the cut, so they use up none of
// the 48.
QString ThreadStore::deriveTitle(const QString& request) { return Text::shortened(request.simplified(), 48); }

QString ThreadStore::buildRollingSummary(const QString& existing,
                                         const std::vector<StoredMessage>& olderMessages, int maxChars) {
    // Returned as it is, even if it is longer than `maxChars`.
    if (olderMessages.empty()) return existing;
    std::vector<QString> lines;
    // A line that is there already moves to the end. Otherwise one that an earlier summary had dropped would
    // come back behind newer ones.
    auto add = [&](const QString& line) {
        std::erase(lines, line);
        if (!line.isEmpty()) lines.push_back(line);
    };
    static const QRegularExpression lineBreak(R"(\R)");
    for (const auto& line : existing.split(lineBreak)) add(Text::trimmedSpaces(line));
    for (const auto& message : olderMessages) {
        // A message has to stay on one line, because the next call splits the summary at its line
        // breaks and treats each line as an entry.
        auto text = message.content.simplified();
        if (!message.verified || text.isEmpty()) continue;
        auto line = (message.role == "user" ? "- User: " : "- Orvane: ") + Text::shortened(text, 160);
        add(message.toolTrace.isEmpty() ? line : line + " [" + message.toolTrace + "]");
    }

    // The newest lines that fit; the newest one always does.
    std::vector<QString> kept;
    qsizetype left = maxChars;
    // From the newest line back, with 1 added for the line break before each further line. With
    // `maxChars` 41 and two lines of 20, the first leaves 21, the second needs 21 and leaves 0.
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        if (kept.empty()) {
            kept.push_back(Text::shortened(*line, left));
        } else if (Text::length(*line) + 1 <= left) {
            kept.push_back(*line);
            --left;
        } else {
            // Stops at the first line that does not fit, even if an older one is shorter, so the
            // summary has no gap in the middle.
            break;
        }
        left -= Text::length(kept.back());
    }
    std::reverse(kept.begin(), kept.end());
    return Text::joined(kept, "\n");
}

} // namespace orvane

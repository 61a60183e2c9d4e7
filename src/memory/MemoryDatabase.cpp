/*
 * Prepares the table of memories and its full-text index, turns rows into entries, and keeps the
 * table small. prepare() brings an older file up to date in one transaction: missing columns
 * first, then folded texts, the index with its triggers, and vectors from another source.
 * Afterwards tidy() deletes mistaken answers and prunes old rows. The triggers carry later text
 * changes into the index, so code that writes to the table need not update it.
 */
#include "memory/MemoryDatabase.h"

#include "base/Text.h"
#include "foundation/OrvaneLog.h"
#include "memory/HybridRanker.h"
#include "memory/SentenceEmbedding.h"
#include "memory/WordVectors.h"
#include "tools/FormatLeak.h"

#include <set>

namespace orvane::MemoryDatabase {

static std::optional<QString> unlessEmpty(const QString& text) {
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

// Reads columns by position, so a query must select them in this order, as entryColumns does for
// renewVectors(). An unknown kind becomes an episode, and a NULL confidence counts as 1.
MemoryStore::Entry entry(const DatabaseRows& row) {
    return {
        .id = row.integer(0),
        .kind = memoryKind(row.text(1)).value_or(MemoryStore::Kind::episode),
        .subject = row.text(2),
        .content = row.text(3),
        .createdAt = row.time(4),
        .lastUsedAt = row.time(5),
        .useCount = int(row.integer(6)),
        .category = profileCategory(row.text(7)).value_or(MemoryStore::ProfileCategory::general),
        .slotKey = unlessEmpty(row.text(8)),
        .confidence = row.isNull(9) ? 1 : row.real(9),
        .sourceThreadID = unlessEmpty(row.text(10)),
        .pinned = row.boolean(11),
        .status = unlessEmpty(row.text(12)).value_or("active"),
    };
}

std::vector<MemoryStore::Entry> entries(DatabaseRows rows) {
    std::vector<MemoryStore::Entry> entries;
    while (rows.next()) entries.push_back(entry(rows));
    return entries;
}

// An empty vector is stored as NULL, which also keeps its row out of idx_memories_vectors.
DatabaseValue storedVector(const std::vector<float>& vector) {
    return vector.empty() ? DatabaseValue(std::nullopt) : HybridRanker::encodeVector(vector);
}

// A short fact says little without its subject, so below 8 words the subject goes in front:
// "Firefox" under "Default browser" is embedded as "Default browser. Firefox". Episodes are
// embedded by their content alone.
std::vector<float> meaning(MemoryStore::Kind kind, const QString& subject, const QString& content) {
    bool needsSubject = kind != MemoryStore::Kind::episode && Text::words(content).size() < 8;
    return sentenceEmbedding(needsSubject ? subject + ". " + content : content);
}

static constexpr int schemaVersion = 2;

static void createTable(Database& database) {
    database.runScript(R"(
        CREATE TABLE IF NOT EXISTS memories (
            id INTEGER PRIMARY KEY AUTOINCREMENT,
            kind TEXT NOT NULL,
            subject TEXT NOT NULL,
            content TEXT NOT NULL,
            created_at REAL NOT NULL,
            last_used_at REAL NOT NULL,
            use_count INTEGER NOT NULL DEFAULT 0
        );)");
    // Each of these came with a later version, so each may be missing in an older file.
    const std::pair<const char*, const char*> columns[] = {
        {"embedding", "BLOB"},
        {"category", "TEXT NOT NULL DEFAULT 'general'"},
        {"slot_key", "TEXT"},
        {"confidence", "REAL NOT NULL DEFAULT 1.0"},
        {"source_thread_id", "TEXT"},
        {"pinned", "INTEGER NOT NULL DEFAULT 0"},
        {"status", "TEXT NOT NULL DEFAULT 'active'"},
        {"content_folded", "TEXT NOT NULL DEFAULT ''"},
        {"subject_folded", "TEXT NOT NULL DEFAULT ''"},
        {"embedding_source", "TEXT"},
    };
    std::set<QString> present;
    auto info = database.query("PRAGMA table_info(memories)");
    while (info.next()) present.insert(info.text(1));
    // SQLite adds a NOT NULL column only with a default that is not NULL, because existing rows
    // need a value at once. A new column here must follow that.
    for (const auto& [name, definition] : columns) {
        if (!present.contains(name)) {
            database.run(QString("ALTER TABLE memories ADD COLUMN %1 %2").arg(name, definition));
        }
    }
    // The last index holds everything that recall by meaning reads, so that it need not visit the table.
    database.runScript(R"(
        CREATE INDEX IF NOT EXISTS idx_memories_kind ON memories(kind);
        CREATE INDEX IF NOT EXISTS idx_memories_subject ON memories(subject);
        CREATE INDEX IF NOT EXISTS idx_memories_slot ON memories(kind, slot_key);
        CREATE INDEX IF NOT EXISTS idx_memories_vectors ON memories(last_used_at, kind, embedding)
            WHERE embedding IS NOT NULL AND status = 'active';)");
}

// Since version 2, texts are also searched without accents.
static void foldTexts(Database& database) {
    // createIndex() uses IF NOT EXISTS, so an old index and its triggers would stay as they are
    // unless dropped here. It also means that the updates below fire no trigger; prepare()
    // rebuilds the index afterwards.
    database.runScript(R"(
        DROP TRIGGER IF EXISTS memories_ai;
        DROP TRIGGER IF EXISTS memories_ad;
        DROP TRIGGER IF EXISTS memories_au;
        DROP TABLE IF EXISTS memories_fts;)");
    auto rows = database.query("SELECT id, subject, content FROM memories");
    while (rows.next()) {
        database.run("UPDATE memories SET content_folded = ?, subject_folded = ? WHERE id = ?",
                     {Text::fold(rows.text(2)), Text::fold(rows.text(1)), rows.integer(0)});
    }
}

// The index refers to the texts in memories and keeps no copy. To remove an entry, FTS5 must be
// given the old values exactly as they were indexed, so an update first deletes with old and then
// inserts with new.
static void createIndex(Database& database) {
    // Update the index only when a text changes: each recall updates the memories that it finds, to mark them as used.
    database.runScript(R"(
        CREATE VIRTUAL TABLE IF NOT EXISTS memories_fts USING fts5(
            content, subject, content_folded, subject_folded,
            content='memories', content_rowid='id', tokenize='unicode61 remove_diacritics 2');
        CREATE TRIGGER IF NOT EXISTS memories_ai AFTER INSERT ON memories BEGIN
            INSERT INTO memories_fts(rowid, content, subject, content_folded, subject_folded)
            VALUES (new.id, new.content, new.subject, new.content_folded, new.subject_folded);
        END;
        CREATE TRIGGER IF NOT EXISTS memories_ad AFTER DELETE ON memories BEGIN
            INSERT INTO memories_fts(memories_fts, rowid, content, subject, content_folded, subject_folded)
            VALUES ('delete', old.id, old.content, old.subject, old.content_folded, old.subject_folded);
        END;
        CREATE TRIGGER IF NOT EXISTS memories_au
        AFTER UPDATE OF content, subject, content_folded, subject_folded ON memories BEGIN
            INSERT INTO memories_fts(memories_fts, rowid, content, subject, content_folded, subject_folded)
            VALUES ('delete', old.id, old.content, old.subject, old.content_folded, old.subject_folded);
            INSERT INTO memories_fts(rowid, content, subject, content_folded, subject_folded)
            VALUES (new.id, new.content, new.subject, new.content_folded, new.subject_folded);
        END;)");
}

// Vectors of another source cannot be compared with ours, so compute them again.
static void renewVectors(Database& database) {
    // IS NOT treats NULL as a different source, so rows from before the column existed are renewed
    // too, while given vectors are kept. The source is written even when no vector comes out, so
    // such a row is not tried again at the next start.
    auto rows =
        database.query(QString("SELECT ") + entryColumns
                           + " FROM memories m WHERE embedding_source IS NOT ? AND embedding_source IS NOT ?",
                       {WordVectors::englishSource, givenVector});
    while (rows.next()) {
        auto memory = entry(rows);
        database.run("UPDATE memories SET embedding = ?, embedding_source = ? WHERE id = ?",
                     {storedVector(meaning(memory.kind, memory.subject, memory.content)),
                      WordVectors::englishSource, memory.id});
    }
}

// Deletes text about the tool-call format that was once mistaken for an answer.
static void deleteFormatLeaks(Database& database) {
    auto rows = database.query(R"(
        SELECT id, content FROM memories
        WHERE kind != 'profile'
          AND (LOWER(content) LIKE '%json%' OR LOWER(content) LIKE '%tool call%'
               OR LOWER(content) LIKE '%final_answer%'))");
    static const QString answered = "\nAnswered: ";
    while (rows.next()) {
        auto content = rows.text(1);
        auto at = content.indexOf(answered);
        // Without the "Answered" mark the request is empty and the whole content is judged as the
        // answer. With it, a row whose request asks about the format is kept, even if the answer
        // holds such a phrase.
        auto request = content.first(std::max<qsizetype>(at, 0));
        auto answer = at < 0 ? content : content.sliced(at + answered.size());
        if (holdsFormatRepairPhrase(answer) && !asksAboutFormat(request)) {
            database.run("DELETE FROM memories WHERE id = ?", {rows.integer(0)});
        }
    }
}

void prepare(Database& database, const QDateTime& now) {
    Transaction change(database);
    createTable(database);
    // A new file has user_version 0 and takes the older path as well, which finds no rows to fold.
    bool isOlder = database.integer("PRAGMA user_version") < schemaVersion;
    if (isOlder) foldTexts(database);
    createIndex(database);
    if (isOlder) {
        // The rows were there before the triggers, so the index must be filled from the table
        // once.
        database.run("INSERT INTO memories_fts(memories_fts) VALUES('rebuild')");
        database.run(QString("PRAGMA user_version = %1").arg(schemaVersion));
    }
    renewVectors(database);
    change.commit();
    // Runs after the commit and catches database errors itself, so a failed clean-up neither
    // undoes the new schema nor keeps the memory from opening.
    tidy(database, now);
}

void tidy(Database& database, const QDateTime& now) {
    try {
        deleteFormatLeaks(database);
        prune(database, 90, 5000, now);
    } catch (const DatabaseError& error) {
        OrvaneLog::kernel.warning("[Memory] Not tidied: " + error.description);
    }
}

int prune(Database& database, int maxAgeDays, int maxRows, const QDateTime& now) {
    // Superseded rows go after 30 days without use, whatever their kind and even when pinned. The
    // next two steps spare profile and pinned rows.
    int deleted = database.run("DELETE FROM memories WHERE status = 'superseded' AND last_used_at < ?",
                               {now.addDays(-30)});
    deleted +=
        database.run("DELETE FROM memories WHERE kind != 'profile' AND pinned = 0 AND last_used_at < ?",
                     {now.addDays(-maxAgeDays)});
    // Spared rows do not count towards the limit: with a limit of 5000 and 5003 others, the three
    // that were used longest ago go. SQLite reads a negative LIMIT as no limit, so it is raised to
    // 0.
    deleted += database.run(R"(
        DELETE FROM memories
        WHERE kind != 'profile' AND pinned = 0
          AND id NOT IN (
              SELECT id FROM memories WHERE kind != 'profile' AND pinned = 0
              ORDER BY last_used_at DESC, id DESC
              LIMIT ?))",
                            {std::max(maxRows, 0)});
    if (deleted > 0) database.reclaimSpace();
    return deleted;
}

} // namespace orvane::MemoryDatabase

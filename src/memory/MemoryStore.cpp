/*
 * Turns calls on the memory store into jobs that run on the database's own worker. A call copies
 * its arguments, and the current time where it needs one, into a lambda, and the SQL runs later on
 * the worker. New memories pass through cleaned() and then insert(), while a profile fact is first
 * compared with the active facts under its key and may update one of them instead. Rows are
 * superseded or deleted by separate paths, and the deleting ones also clear the words out of the
 * full-text index. The count of erasures changes at the call, the count of writes only inside
 * jobs.
 */
#include "memory/MemoryStore.h"

#include "base/Text.h"
#include "memory/MemoryDatabase.h"
#include "memory/MemoryRecall.h"
#include "memory/ProfileFact.h"
#include "memory/StoreDatabase.h"
#include "memory/WordVectors.h"

#include <algorithm>
#include <array>

namespace orvane {

using Entry = MemoryStore::Entry;

// In the order of the enum, because values are cast to positions and back: Kind::fact is 1 and
// gives "fact". The names are also stored and compared in SQL, so changing one would lose touch
// with existing rows.
static constexpr std::array kindNames = {"episode", "fact", "profile"};
// Same rule as for kindNames: the order follows ProfileCategory, and the words are what the
// category column holds.
static constexpr std::array categoryNames = {"identity", "preference", "habit",  "project",
                                             "workflow", "contact",    "general"};

// The position of the name is the enum's value: "project" is at 3, which is
// ProfileCategory::project. An unknown name gives nullopt, so callers choose their own fallback.
template <class Value, size_t count>
static std::optional<Value> named(const std::array<const char*, count>& names, const QString& name) {
    auto found = std::find(names.begin(), names.end(), name);
    return found == names.end() ? std::nullopt : std::optional(Value(found - names.begin()));
}

QString rawValue(MemoryStore::Kind kind) { return kindNames[size_t(kind)]; }
std::optional<MemoryStore::Kind> memoryKind(const QString& rawValue) {
    return named<MemoryStore::Kind>(kindNames, rawValue);
}
QString rawValue(MemoryStore::ProfileCategory category) { return categoryNames[size_t(category)]; }
std::optional<MemoryStore::ProfileCategory> profileCategory(const QString& rawValue) {
    return named<MemoryStore::ProfileCategory>(categoryNames, rawValue);
}

// The time is read here and carried into the lambda, so prepare() works with the moment of
// construction. m_database is the last member, hence destroyed first, while the counter that its
// jobs use still exists.
MemoryStore::MemoryStore(const QString& dataRoot, Clock& clock)
    : m_clock(clock),
      m_database(std::make_unique<StoreDatabase>(
          "memory", dataRoot, "memory.sqlite",
          StoreDatabase::Wording{
              "Could not open the memory store: ", "Memory query failed: ", "memory store closed"},
          [now = clock.now()](Database& database) { MemoryDatabase::prepare(database, now); })) {}

// Defined here because the header only declares StoreDatabase, and unique_ptr needs the complete
// type to delete it.
MemoryStore::~MemoryStore() = default;

Task<> MemoryStore::opened() { return m_database->opened(); }
Task<> MemoryStore::checkpointWAL() { return m_database->checkpoint(); }
Task<> MemoryStore::close() { return m_database->close(); }

QString MemoryStore::normalizeSlotKey(const QString& text) {
    // Not Text::fold: "đ" is a letter of its own here, so that stored keys stay what they were.
    QString key;
    // Decomposing splits "é" into "e" and an accent, which is then dropped. " Café -- Size! "
    // becomes "cafe_size", and a key that is already normalized stays the same.
    for (QChar c : text.toCaseFolded().normalized(QString::NormalizationForm_D)) {
        if (c.category() == QChar::Mark_NonSpacing) continue;
        // Marks that take up space of their own are kept, since in some scripts they are part of
        // the spelling. Dots stay, too.
        if (c.isLetterOrNumber() || c.isMark() || c == u'.') {
            // Anything else is a separator. A run of them gives one underscore, and none at the
            // start, where the key is still empty.
            key += c;
        } else if (!key.isEmpty() && !key.endsWith(u'_')) {
            key += u'_';
        }
    }
    // One chop is enough, since the loop never adds two underscores in a row.
    if (key.endsWith(u'_')) key.chop(1);
    // Puts together again what was split but not dropped, such as Korean syllables.
    return key.normalized(QString::NormalizationForm_C);
}

// 1.7 becomes 1 and -0.2 becomes 0. NaN also gives 0, because its comparison is false.
static double clamped(double confidence) { return confidence > 0 ? std::min(confidence, 1.0) : 0; }

// Makes an empty text NULL in the database, so that "no key" and "no conversation" have a single
// form that SQL can test with IS NOT NULL.
static std::optional<QString> unlessEmpty(std::optional<QString> text) {
    return text && text->isEmpty() ? std::nullopt : text;
}

// The memory with its texts as they are stored.
static MemoryStore::Memory cleaned(MemoryStore::Memory memory) {
    memory.content = memory.content.trimmed();
    // Checked after trimming, so that blanks alone are refused as well. This runs inside the job,
    // before anything is written.
    if (memory.content.isEmpty()) throw DatabaseError(DatabaseError::Kind::query, "nothing to remember");
    memory.slotKey = unlessEmpty(MemoryStore::normalizeSlotKey(memory.slotKey.value_or("")));
    memory.sourceThreadID = unlessEmpty(memory.sourceThreadID);
    memory.confidence = clamped(memory.confidence);
    return memory;
}

// Expects a memory that went through cleaned(), and must run on the worker because of the write
// counter.
Entry MemoryStore::insert(Database& database, const Memory& memory, const QDateTime& now) {
    // Decides both the vector and its recorded source: a given vector is stored as it is and
    // marked as given, otherwise one is computed from the texts.
    bool isGiven = !memory.embedding.empty();
    database.run(
        R"(
        INSERT INTO memories (kind, subject, content, created_at, last_used_at, use_count, embedding,
                              embedding_source, category, slot_key, confidence, source_thread_id, pinned, status,
                              content_folded, subject_folded)
        VALUES (?, ?, ?, ?, ?, 0, ?, ?, ?, ?, ?, ?, ?, 'active', ?, ?))",
        {rawValue(memory.kind), memory.subject, memory.content, now, now,
         MemoryDatabase::storedVector(
             isGiven ? memory.embedding
                     : MemoryDatabase::meaning(memory.kind, memory.subject, memory.content)),
         isGiven ? MemoryDatabase::givenVector : WordVectors::englishSource, rawValue(memory.category),
         memory.slotKey, memory.confidence, memory.sourceThreadID, memory.pinned, Text::fold(memory.content),
         Text::fold(memory.subject)});
    // Built from the values just written instead of reading the row again. The use count and
    // status rely on Entry's defaults, 0 and "active", which match the literals in the SQL. The id
    // is read before tidy() can run further statements.
    Entry entry{
        .id = database.lastInsertedId(),
        .kind = memory.kind,
        .subject = memory.subject,
        .content = memory.content,
        .createdAt = now,
        .lastUsedAt = now,
        .category = memory.category,
        .slotKey = memory.slotKey,
        .confidence = memory.confidence,
        .sourceThreadID = memory.sourceThreadID,
        .pinned = memory.pinned,
    };
    // Every hundredth insert tidies the table, so the cost is not paid on each one. Updates do not
    // count, as they add no rows.
    if (++m_writesSincePrune >= 100) {
        m_writesSincePrune = 0;
        MemoryDatabase::tidy(database, now);
    }
    return entry;
}

// The time is taken at the call, so waiting in the worker's queue does not shift createdAt.
Task<Entry> MemoryStore::remember(Memory memory) {
    return m_database->run([this, memory = std::move(memory), now = m_clock.now()](Database& database) {
        return insert(database, cleaned(memory), now);
    });
}

// All active facts under a key, latest first.
static std::vector<Entry> activeProfile(Database& database, const QString& slotKey) {
    // Expects a normalized key, as the stored ones are. The order matters to changedEntry(), which
    // takes the first match.
    return MemoryDatabase::entries(database.query(QString(R"(
        SELECT %1 FROM memories m
        WHERE m.kind = 'profile' AND m.status = 'active' AND m.slot_key = ?
        ORDER BY m.last_used_at DESC)")
                                                      .arg(MemoryDatabase::entryColumns),
                                                  {slotKey}));
}

// The active fact that the new one would replace, or nothing when it should be added beside the
// others. Without a key there is nothing to compare with, so such facts are always added.
static std::optional<Entry> changedEntry(Database& database, const MemoryStore::Memory& memory) {
    if (!memory.slotKey) return {};
    ProfileFact fact(*memory.slotKey, memory.content);
    for (const auto& entry : activeProfile(database, *memory.slotKey)) {
        if (fact.changes(ProfileFact(*memory.slotKey, entry.content))) return entry;
    }
    return {};
}

Task<MemoryStore::Upsert> MemoryStore::upsertProfile(Memory memory) {
    return m_database->run(
        [this, given = std::move(memory), now = m_clock.now()](Database& database) -> Upsert {
            // `given` is kept beside the cleaned copy because the test of the key below needs the
            // key as the caller passed it.
            auto memory = cleaned(given);
            memory.kind = Kind::profile;
            memory.subject = memory.subject.trimmed();
            if (given.slotKey.value_or("").isEmpty())
                memory.slotKey = unlessEmpty(normalizeSlotKey(memory.subject));
            // Comes after the key was derived, so each can stand in for the other. If both are
            // missing, both stay empty.
            if (memory.subject.isEmpty()) memory.subject = memory.slotKey.value_or("");

            auto current = changedEntry(database, memory);
            if (!current) return {insert(database, memory, now)};
            // An unpinned fact never overwrites a pinned one. The caller gets the pinned entry
            // back, and nothing is written.
            if (current->pinned && !memory.pinned) return {*current, false};
            // Here both are pinned, and the confidence may rise but not fall: 0.9 stored and 0.6
            // given stays 0.9.
            if (current->pinned) memory.confidence = std::max(memory.confidence, current->confidence);

            // The row keeps its id, key and creation time. The vector and the folded texts are
            // derived from subject and content, so they must change in the same statement, or
            // searches would still find the old text.
            database.run(R"(
            UPDATE memories
            SET subject = ?, content = ?, last_used_at = ?, use_count = use_count + 1,
                embedding = ?, embedding_source = ?, category = ?, confidence = ?,
                source_thread_id = ?, pinned = ?,
                content_folded = ?, subject_folded = ?
            WHERE id = ?)",
                         {memory.subject, memory.content, now,
                          MemoryDatabase::storedVector(
                              MemoryDatabase::meaning(memory.kind, memory.subject, memory.content)),
                          WordVectors::englishSource, rawValue(memory.category), memory.confidence,
                          memory.sourceThreadID, memory.pinned, Text::fold(memory.content),
                          Text::fold(memory.subject), current->id});
            // Repeats the update on the entry in hand, which saves reading the row again. The old
            // content is taken out at the same time, to report what was replaced.
            current->subject = memory.subject;
            auto replaced = std::exchange(current->content, memory.content);
            current->lastUsedAt = now;
            current->useCount++;
            current->category = memory.category;
            current->confidence = memory.confidence;
            current->sourceThreadID = memory.sourceThreadID;
            current->pinned = memory.pinned;
            return {*current, true, replaced == memory.content ? QString() : replaced};
        });
}

Task<bool> MemoryStore::invalidateProfile(QString slotKey, QString content) {
    return m_database->run([key = normalizeSlotKey(slotKey), content](Database& database) {
        auto facts = key.isEmpty() ? std::vector<Entry>() : activeProfile(database, key);
        // Counted before the filter below, and pinned facts count too. A single fact is given up
        // whatever `content` says; among several, the folded text must match.
        bool isOnly = facts.size() == 1;
        std::erase_if(facts, [&](const Entry& fact) {
            return fact.pinned || (!isOnly && Text::fold(fact.content) != Text::fold(content));
        });
        // The rows stay in the table, but queries for active memories no longer return them.
        for (const auto& fact : facts)
            database.run("UPDATE memories SET status = 'superseded' WHERE id = ?", {fact.id});
        return !facts.empty();
    });
}

Task<bool> MemoryStore::updateEntry(qint64 id, QString content, std::optional<ProfileCategory> category,
                                    std::optional<bool> pinned) {
    return m_database->run([=, content = content.trimmed(), now = m_clock.now()](Database& database) {
        // The subject and kind are needed for the new vector, which depends on both. An unknown id
        // ends here with false.
        auto current = database.query("SELECT kind, subject FROM memories WHERE id = ?", {id});
        if (content.isEmpty() || !current.next()) return false;
        auto kind = memoryKind(current.text(0)).value_or(Kind::episode);
        // A missing category or pin is bound as NULL, and COALESCE then keeps the column's value.
        auto categoryName = category ? std::optional(rawValue(*category)) : std::nullopt;
        return database.run(
                   R"(
            UPDATE memories
            SET content = ?, content_folded = ?, last_used_at = ?, embedding = ?, embedding_source = ?,
                category = COALESCE(?, category), pinned = COALESCE(?, pinned)
            WHERE id = ?)",
                   {content, Text::fold(content), now,
                    MemoryDatabase::storedVector(MemoryDatabase::meaning(kind, current.text(1), content)),
                    WordVectors::englishSource, categoryName, pinned, id})
               > 0;
    });
}

Task<bool> MemoryStore::setPinned(qint64 id, bool pinned) {
    return m_database->run([=](Database& database) {
        // Leaves last_used_at alone, so pinning does not count as use.
        return database.run("UPDATE memories SET pinned = ? WHERE id = ?", {pinned, id}) > 0;
    });
}

Task<std::vector<Entry>> MemoryStore::recall(QString query, Recall options) {
    return m_database->run([=, now = m_clock.now()](Database& database) {
        return MemoryRecall::recall(database, query, options, now);
    });
}

Task<std::vector<Entry>> MemoryStore::profile(std::optional<ProfileCategory> category, int limit) {
    return m_database->run([=](Database& database) {
        // Without a category the column is compared with itself, which lets every profile row
        // through.
        auto categoryName = category ? std::optional(rawValue(*category)) : std::nullopt;
        return MemoryDatabase::entries(database.query(QString(R"(
            SELECT %1 FROM memories m
            WHERE m.kind = 'profile' AND m.status = 'active' AND m.category = COALESCE(?, m.category)
            ORDER BY m.pinned DESC, m.confidence DESC, m.last_used_at DESC LIMIT ?)")
                                                          .arg(MemoryDatabase::entryColumns),
                                                      {categoryName, limit}));
    });
}

Task<std::vector<Entry>> MemoryStore::episodes(int limit) {
    return m_database->run([=](Database& database) {
        // The id settles ties between equal times, newest first. A limit below 1 is raised to 1,
        // since SQLite takes a negative one as no limit.
        return MemoryDatabase::entries(database.query(QString(R"(
            SELECT %1 FROM memories m
            WHERE m.kind = 'episode' AND m.status = 'active'
            ORDER BY m.last_used_at DESC, m.id DESC LIMIT ?)")
                                                          .arg(MemoryDatabase::entryColumns),
                                                      {std::max(limit, 1)}));
    });
}

// The condition goes into the SQL as it stands, so callers pass fixed text and bind what varies.
static int erase(Database& database, const QString& condition, const Database::Values& values = {}) {
    int erased = database.run("DELETE FROM memories WHERE " + condition, values);
    // The index keeps the deleted words until then.
    if (erased > 0) database.run("INSERT INTO memories_fts(memories_fts) VALUES('optimize')");
    return erased;
}

Task<bool> MemoryStore::forget(qint64 id) {
    // Counted at the call, before the job runs and even if it deletes nothing, so that a
    // comparison of erasures() notices it at once.
    ++m_erasures;
    return m_database->erase([=](Database& database) { return erase(database, "id = ?", {id}) > 0; });
}

Task<int> MemoryStore::forgetFromThread(QString threadID) {
    ++m_erasures;
    return m_database->erase([=](Database& database) {
        return erase(database, "source_thread_id = ? AND pinned = 0", {threadID});
    });
}

Task<int> MemoryStore::forgetFromThreads() {
    ++m_erasures;
    // Memories without a conversation have NULL here, because cleaned() stores no empty ids, so
    // they are kept.
    return m_database->erase(
        [](Database& database) { return erase(database, "source_thread_id IS NOT NULL AND pinned = 0"); });
}

Task<> MemoryStore::forgetEverything() {
    ++m_erasures;
    // Pinned entries go as well. The rebuild must follow the delete, as it makes the index anew
    // from the rows that are left.
    return m_database->eraseAll([](Database& database) {
        database.run("DELETE FROM memories");
        database.run("INSERT INTO memories_fts(memories_fts) VALUES('rebuild')");
    });
}

} // namespace orvane

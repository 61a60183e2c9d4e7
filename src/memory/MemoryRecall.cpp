#include "memory/MemoryRecall.h"

#include "base/Text.h"
#include "memory/HybridRanker.h"
#include "memory/MemoryDatabase.h"
#include "memory/SentenceEmbedding.h"
#include "memory/StopWords.h"

#include <QSet>

#include <algorithm>
#include <unordered_map>

namespace orvane::MemoryRecall {

using Entry = MemoryStore::Entry;

// The words to look for: at least two characters long, and not of the kind that every text has.
struct SearchWords {
    std::vector<QString> all, telling;
};

static SearchWords searchWords(const QString& text) {
    SearchWords words;
    // Only in an English text: "me" typed in a Vietnamese one is "mẹ", the mother.
    bool isEnglish = !looksVietnamese(text);
    for (const auto& word : Text::words(text)) {
        if (Text::length(word) < 2) continue;
        words.all.push_back(word);
        auto lower = Text::lower(word);
        bool saysLittle =
            isStopWord(lower) || isStopWord(Text::fold(word)) || (isEnglish && isEnglishParticle(lower));
        if (!saysLittle) words.telling.push_back(word);
    }
    return words;
}

QString searchTerms(const QString& text) {
    auto words = searchWords(text);
    QSet<QString> seen;
    std::vector<QString> terms;
    auto add = [&](const QString& term, const QString& key) {
        if (Text::length(key) < 2 || seen.contains(key)) return;
        seen.insert(key);
        terms.push_back('"' + term + '"');
    };
    for (const auto& word : words.telling.empty() ? words.all : words.telling) {
        add(word, Text::lower(word));
        add(Text::fold(word), Text::fold(word));
    }
    return Text::joined(terms, " OR ");
}

std::vector<QString> contentTerms(const QString& text) {
    std::vector<QString> terms;
    for (const auto& word : searchWords(text).telling) {
        auto folded = Text::fold(word);
        bool isNew = std::find(terms.begin(), terms.end(), folded) == terms.end();
        if (isNew && Text::length(folded) >= 2) terms.push_back(folded);
    }
    return terms;
}

// Whether a memory holds enough of the words, or one that is rare by its looks.
static bool covers(const QString& foldedMemory, const std::vector<QString>& terms, double minimum) {
    auto words = Text::words(foldedMemory);
    int found = 0;
    bool isDistinctive = false;
    for (const auto& term : terms) {
        if (std::find(words.begin(), words.end(), term) == words.end()) continue;
        ++found;
        isDistinctive |= Text::isLongerThan(term, 7)
                         || std::any_of(term.begin(), term.end(), [](QChar c) { return c.isNumber(); });
    }
    return isDistinctive || found >= minimum * double(terms.size());
}

// Adds to an SQL condition when only one kind is wanted.
static QString ofKind(const MemoryStore::Recall& options) { return options.kind ? " AND m.kind = ?" : ""; }

static std::vector<Entry> lexicalMatches(Database& database, const QString& query,
                                         const MemoryStore::Recall& options, int fetched,
                                         const QDateTime& now) {
    auto match = searchTerms(query);
    if (match.isEmpty()) return {};
    Database::Values values{match};
    if (options.kind) values.push_back(rawValue(*options.kind));
    values.push_back(now);
    values.push_back(fetched);
    // The smaller the better. What was used lately or often counts a little more.
    auto rows = database.query(QString(R"(
        SELECT %1, m.subject_folded || ' ' || m.content_folded, bm25(memories_fts, 2.0, 2.5, 1.0, 1.2) AS distance
        FROM memories_fts
        JOIN memories m ON m.id = memories_fts.rowid
        WHERE memories_fts MATCH ? AND m.status = 'active'%2
        ORDER BY distance
            - (0.30 * exp(-(? - m.last_used_at) / 1209600.0))
            - (0.10 * MIN(m.use_count, 10) / 10.0)
        LIMIT ?)")
                                   .arg(MemoryDatabase::entryColumns, ofKind(options)),
                               values);
    auto terms = options.minTermCoverage > 0 ? contentTerms(query) : std::vector<QString>();
    std::vector<Entry> matches;
    while (rows.next()) {
        if (terms.size() >= 2 && !covers(rows.text(13), terms, options.minTermCoverage)) continue;
        matches.push_back(MemoryDatabase::entry(rows));
    }
    return matches;
}

// Looks at the memories used last, so that the time it takes does not grow with their number.
static std::vector<Entry> semanticMatches(Database& database, const QString& query,
                                          const MemoryStore::Recall& options, int fetched) {
    auto wanted = options.queryEmbedding.empty() ? sentenceEmbedding(query) : options.queryEmbedding;
    if (wanted.empty()) return {};
    Database::Values values;
    if (options.kind) values.push_back(rawValue(*options.kind));
    auto rows = database.query(QString(R"(
        SELECT %1, m.embedding FROM memories m
        WHERE m.embedding IS NOT NULL AND m.status = 'active'%2
        ORDER BY m.last_used_at DESC LIMIT 500)")
                                   .arg(MemoryDatabase::entryColumns, ofKind(options)),
                               values);
    std::vector<std::pair<double, Entry>> near;
    while (rows.next()) {
        double similarity = HybridRanker::cosineSimilarity(wanted, HybridRanker::decodeVector(rows.blob(13)));
        if (similarity >= options.minSimilarity) near.emplace_back(similarity, MemoryDatabase::entry(rows));
    }
    std::stable_sort(near.begin(), near.end(),
                     [](const auto& a, const auto& b) { return a.first > b.first; });
    std::vector<Entry> matches;
    for (auto& [similarity, entry] : near) {
        if (int(matches.size()) < fetched) matches.push_back(std::move(entry));
    }
    return matches;
}

static void markUsed(Database& database, const std::vector<Entry>& entries, const QDateTime& now) {
    Database::Values values{now};
    for (const auto& entry : entries) values.push_back(entry.id);
    auto places = QStringList(qsizetype(entries.size()), "?").join(", ");
    database.run("UPDATE memories SET use_count = use_count + 1, last_used_at = ? WHERE id IN (" + places
                     + ")",
                 values);
}

std::vector<Entry> recall(Database& database, const QString& query, const MemoryStore::Recall& options,
                          const QDateTime& now) {
    if (Text::trimmed(query).isEmpty() || options.limit < 1) return {};
    int fetched = 4 * std::max(options.limit, 6);
    std::unordered_map<qint64, Entry> byId;
    auto idsOf = [&](std::vector<Entry> entries) {
        std::vector<qint64> ids;
        for (auto& entry : entries) {
            ids.push_back(entry.id);
            byId.emplace(entry.id, std::move(entry));
        }
        return ids;
    };
    auto lexical = idsOf(lexicalMatches(database, query, options, fetched, now));
    auto semantic = idsOf(semanticMatches(database, query, options, fetched));

    std::vector<Entry> found;
    for (const auto& ranked : HybridRanker::fuseRRF(lexical, semantic)) {
        if (int(found.size()) < options.limit) found.push_back(byId.at(ranked.id));
    }
    if (!found.empty()) markUsed(database, found, now);
    return found;
}

} // namespace orvane::MemoryRecall

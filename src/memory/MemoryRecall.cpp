#include "memory/MemoryRecall.h"

#include "base/Text.h"
#include "memory/HybridRanker.h"
#include "memory/MemoryDatabase.h"
#include "memory/PlainCommand.h"
#include "memory/SentenceEmbedding.h"
#include "memory/StopWords.h"

#include <QSet>

#include <algorithm>

namespace orvane::MemoryRecall {

using Entry = MemoryStore::Entry;

// The words to search for, at least two characters long. `telling` leaves out stop words.
struct SearchWords {
    std::vector<QString> all, telling;
};

static SearchWords searchWords(const QString& text) {
    SearchWords words;
    StopWords stopWords(text);
    for (const auto& word : Text::words(text)) {
        if (Text::length(word) < 2) continue;
        words.all.push_back(word);
        if (!stopWords.contains(Phrases::wordsOf(word).front())) words.telling.push_back(word);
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

// Whether a memory holds enough of the words, or one that is distinctive: long, or with a digit.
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

// The kinds of memory that may be relevant to the query, as an SQL condition.
static QString ofWantedKind(const QString& query, const MemoryStore::Recall& options) {
    using Kind = MemoryStore::Kind;
    QStringList wanted;
    for (auto kind : {Kind::episode, Kind::fact, Kind::profile}) {
        if (options.kind.value_or(kind) != kind) continue;
        // Old conversations do not help with a plain command such as "open Firefox".
        if (kind == Kind::episode && isPlainCommand(query)) continue;
        wanted.push_back('\'' + rawValue(kind) + '\'');
    }
    // The plus keeps SQLite from using its index of kinds, since it would then have to sort all memories.
    return "+m.kind IN (" + wanted.join(", ") + ")";
}

// Both orders return ids, best first. They read only the columns that they need.
static std::vector<qint64> lexicalOrder(Database& database, const QString& query,
                                        const MemoryStore::Recall& options, int most, const QDateTime& now) {
    auto match = searchTerms(query);
    if (match.isEmpty()) return {};
    Database::Values values{now, match};
    // Smaller is better. Recent and frequent use count a little. Only the first rows are read: with a LIMIT, or with
    // the texts as further columns, SQLite would build a table for each search.
    auto rows = database.query(QString(R"(
        SELECT m.id,
               bm25(memories_fts, 2.0, 2.5, 1.0, 1.2)
                   - (0.30 * exp(-(? - m.last_used_at) / 1209600.0))
                   - (0.10 * MIN(m.use_count, 10) / 10.0) AS distance
        FROM memories_fts
        JOIN memories m ON m.id = memories_fts.rowid
        WHERE memories_fts MATCH ? AND m.status = 'active' AND %1
        ORDER BY distance)")
                                   .arg(ofWantedKind(query, options)),
                               values);
    auto terms = options.minTermCoverage > 0 ? contentTerms(query) : std::vector<QString>();
    auto isAboutIt = [&](qint64 id) {
        if (terms.size() < 2) return true;
        auto text =
            database.query("SELECT subject_folded || ' ' || content_folded FROM memories WHERE id = ?", {id});
        return text.next() && covers(text.text(0), terms, options.minTermCoverage);
    };
    std::vector<qint64> order;
    for (int read = 0; read < most && rows.next(); ++read) {
        if (isAboutIt(rows.integer(0))) order.push_back(rows.integer(0));
    }
    return order;
}

// Looks at the memories used last, so that the time it takes does not grow with their number.
static std::vector<qint64> semanticOrder(Database& database, const QString& query,
                                         const MemoryStore::Recall& options,
                                         const HybridRanker::Vector& meaning, size_t most) {
    if (meaning.empty()) return {};
    auto rows = database.query(QString(R"(
        SELECT m.id, m.embedding FROM memories m
        WHERE m.embedding IS NOT NULL AND m.status = 'active' AND %1
        ORDER BY m.last_used_at DESC LIMIT 500)")
                                   .arg(ofWantedKind(query, options)));
    std::vector<HybridRanker::Ranked> near;
    while (rows.next()) {
        double similarity = HybridRanker::cosineSimilarity(meaning, HybridRanker::decodeVector(rows.blob(1)));
        if (similarity >= options.minSimilarity) near.push_back({rows.integer(0), similarity});
    }
    std::stable_sort(near.begin(), near.end(),
                     [](const auto& a, const auto& b) { return a.score > b.score; });
    if (near.size() > most) near.resize(most);
    std::vector<qint64> order;
    for (const auto& one : near) order.push_back(one.id);
    return order;
}

std::vector<Entry> recall(Database& database, const QString& query, const MemoryStore::Recall& options,
                          const QDateTime& now) {
    if (query.trimmed().isEmpty() || options.limit < 1) return {};
    int most = 4 * std::max(options.limit, 6);
    auto meaning = options.queryEmbedding.empty() ? sentenceEmbedding(query) : options.queryEmbedding;
    Transaction change(database);
    auto ranked = HybridRanker::fuseRRF(lexicalOrder(database, query, options, most, now),
                                        semanticOrder(database, query, options, meaning, size_t(most)));
    if (ranked.size() > size_t(options.limit)) ranked.resize(size_t(options.limit));
    if (ranked.empty()) return {};

    auto places = QStringList(qsizetype(ranked.size()), "?").join(", ");
    Database::Values ids;
    for (const auto& one : ranked) ids.push_back(one.id);
    auto found = MemoryDatabase::entries(database.query(
        QString("SELECT %1 FROM memories m WHERE m.id IN (%2)").arg(MemoryDatabase::entryColumns, places),
        ids));
    auto place = [&](const Entry& entry) {
        return std::find_if(ranked.begin(), ranked.end(),
                            [&](const auto& one) { return one.id == entry.id; });
    };
    std::sort(found.begin(), found.end(),
              [&](const Entry& a, const Entry& b) { return place(a) < place(b); });

    ids.insert(ids.begin(), now);
    database.run(
        "UPDATE memories SET use_count = use_count + 1, last_used_at = ? WHERE id IN (" + places + ")", ids);
    change.commit();
    return found;
}

} // namespace orvane::MemoryRecall

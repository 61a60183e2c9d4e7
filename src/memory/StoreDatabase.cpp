#include "memory/StoreDatabase.h"

#include "base/Files.h"
#include "foundation/OrvaneLog.h"

#include <QFile>
#include <QFileInfo>

#include <limits>

namespace orvane {

StoreDatabase::StoreDatabase(const char* workerName, const QString& dataRoot, const QString& fileName,
                             Wording wording, std::function<void(Database&)> prepare)
    : m_path(dataRoot + "/" + fileName),
      m_wording(std::move(wording)),
      m_prepare(std::move(prepare)),
      m_worker(workerName) {
    m_worker.post([this] {
        try {
            open();
        } catch (const std::exception&) {
            // The first operation tries again and reports the failure.
        }
    });
}

Database& StoreDatabase::open() {
    if (m_isClosed) throw DatabaseError(DatabaseError::Kind::cannotOpen, m_wording.closed);
    if (m_database && m_database->hasLostItsFile()) m_database.reset();
    if (m_database) return *m_database;
    auto folder = QFileInfo(m_path).path();
    Files::makeFolder(folder);
    QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    try {
        m_prepare(m_database.emplace(m_path));
    } catch (...) {
        m_database.reset();
        throw;
    }
    return *m_database;
}

// Damaged rows are lost, but a full disk must not lose any: the copy can be repeated later.
static void throwIfFull(const DatabaseError& error) {
    if (error.cause == DatabaseError::Cause::fullDisk) throw error;
}

// The first readable id behind a damaged place. A damaged page hides some rows; one that leads to other pages hides
// thousands, so the steps grow.
static std::optional<qint64> behindDamage(Database& database, const QString& table, qint64 damaged) {
    auto seek = QString("SELECT rowid FROM damaged.%1 NOT INDEXED WHERE rowid >= ? ORDER BY rowid LIMIT 1")
                    .arg(table);
    auto canRead = [&](qint64 id) {
        try {
            database.integer(seek, {id});
            return true;
        } catch (const DatabaseError& error) {
            throwIfFull(error);
            return false;
        }
    };
    constexpr auto last = std::numeric_limits<qint64>::max();
    qint64 step = 1;
    for (int tries = 1; damaged <= last - step; ++tries) {
        if (canRead(damaged + step)) break;
        damaged += step;
        if (tries % 1000 == 0) step *= 2;
    }
    if (damaged > last - step) return {};
    auto readable = damaged + step;
    while (readable - damaged > 1) {
        auto middle = damaged + (readable - damaged) / 2;
        (canRead(middle) ? readable : damaged) = middle;
    }
    return readable;
}

static void copyRows(Database& database, const QString& table) {
    QString columns;
    auto shared =
        database.query("SELECT group_concat(name) FROM (SELECT name FROM pragma_table_info(?1, 'main') "
                       "INTERSECT SELECT name FROM pragma_table_info(?1, 'damaged'))",
                       {table});
    if (shared.next()) columns = shared.text(0);
    if (columns.isEmpty()) return;
    auto copy =
        QString("INSERT OR IGNORE INTO main.%1 (rowid, %2) SELECT rowid, %2 FROM damaged.%1 WHERE rowid = ?")
            .arg(table, columns);
    auto walk =
        QString("SELECT rowid FROM damaged.%1 NOT INDEXED WHERE rowid >= ? ORDER BY rowid").arg(table);
    std::optional<qint64> from = std::numeric_limits<qint64>::min();
    // Ids begin with 1.
    qint64 reached = 0;
    while (from) {
        try {
            auto rows = database.query(walk, {*from});
            while (rows.next()) {
                reached = rows.integer(0);
                try {
                    database.run(copy, {reached});
                } catch (const DatabaseError& error) {
                    // This row is lost.
                    throwIfFull(error);
                }
            }
            return;
        } catch (const DatabaseError& error) {
            throwIfFull(error);
        }
        from = behindDamage(database, table, reached);
    }
}

// Not in one transaction: the first damaged page would end that.
static void copyTables(Database& database, const QString& damagedFile) {
    try {
        database.run("ATTACH ? AS damaged", {damagedFile});
        // A row can survive although the row that it refers to is lost. Preparing the database takes care of such rows.
        database.run("PRAGMA foreign_keys = OFF");
        // In order of creation: tables that others refer to come first.
        auto tables = database.query(
            "SELECT s.name FROM main.sqlite_schema s JOIN pragma_table_list l ON l.name = s.name "
            "WHERE l.schema = 'main' AND l.type = 'table' AND s.name NOT LIKE 'sqlite_%' "
            "ORDER BY s.rowid");
        while (tables.next()) copyRows(database, tables.text(0));
    } catch (const DatabaseError& error) {
        throwIfFull(error);
        OrvaneLog::kernel.warning("[Store] Nothing taken over from " + damagedFile + ": "
                                  + error.description);
    }
}

void StoreDatabase::replaceDamaged() {
    m_database.reset();
    // The damaged file stays in place until the new one is whole, in case the program ends before that. The new file's
    // name lets it be deleted with all files that were set aside.
    auto rebuilt = m_path + ".damaged.rebuilt";
    auto remove = [&rebuilt] {
        for (auto* ending : {"", "-wal", "-shm"}) QFile::remove(rebuilt + ending);
    };
    remove();
    try {
        Database database(rebuilt);
        m_prepare(database);
        copyTables(database, m_path);
    } catch (...) {
        remove();
        throw;
    }
    auto aside = Files::setAside(m_path);
    // The log may still hold the latest changes.
    QFile::rename(m_path + "-wal", aside + "-wal");
    QFile::remove(m_path + "-shm");
    QFile::rename(rebuilt, m_path);
}

DatabaseError StoreDatabase::worded(const DatabaseError& error) const {
    bool opening = error.kind == DatabaseError::Kind::cannotOpen;
    return {error.kind, (opening ? m_wording.cannotOpen : m_wording.query) + error.description};
}

Task<> StoreDatabase::eraseAll(std::function<void(Database&)> function) {
    return run([this, function = std::move(function)](Database& database) {
        function(database);
        database.checkpoint();
        if (!Files::removeSetAside(m_path))
            throw Error("Could not remove all that was set aside of " + m_path);
    });
}

Task<> StoreDatabase::checkpoint() {
    return m_worker.run([this] {
        if (m_database) m_database->checkpoint();
    });
}

Task<> StoreDatabase::close() {
    return m_worker.run([this] {
        m_database.reset();
        m_isClosed = true;
    });
}

} // namespace orvane

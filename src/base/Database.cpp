/*
 * Runs SQL on one SQLite connection and turns its failures into DatabaseError. query takes an idle
 * prepared statement for the SQL or prepares one, binds the values and hands it out inside
 * DatabaseRows, whose destruction puts it back into m_idle. Rows must therefore not outlive their
 * Database. integer and run build on query, and Transaction on run.
 */
#include "base/Database.h"

#include "base/Files.h"

#include <QDebug>
#include <QFile>

#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

namespace orvane {

static DatabaseError latestError(sqlite3* connection, DatabaseError::Kind kind) {
    using Cause = DatabaseError::Cause;
    // The low byte of an extended code is the primary one: 267 & 0xFF = 11, which is
    // SQLITE_CORRUPT.
    int code = sqlite3_errcode(connection) & 0xFF;
    auto cause = code == SQLITE_CORRUPT || code == SQLITE_NOTADB ? Cause::damagedFile
                 : code == SQLITE_FULL                           ? Cause::fullDisk
                                                                 : Cause::other;
    return {kind, sqlite3_errmsg(connection), cause};
}

// Do not call it again after false: SQLite would then run the statement anew.
bool DatabaseRows::next() {
    int result = sqlite3_step(m_statement.get());
    if (result == SQLITE_ROW) return true;
    if (result == SQLITE_DONE) return false;
    throw latestError(sqlite3_db_handle(m_statement.get()), DatabaseError::Kind::query);
}

bool DatabaseRows::isNull(int column) const {
    return sqlite3_column_type(m_statement.get(), column) == SQLITE_NULL;
}

qint64 DatabaseRows::integer(int column) const { return sqlite3_column_int64(m_statement.get(), column); }

double DatabaseRows::real(int column) const { return sqlite3_column_double(m_statement.get(), column); }

QString DatabaseRows::text(int column) const {
    // Must come before sqlite3_column_bytes, because converting to UTF-8 can change the length.
    auto* text = reinterpret_cast<const char*>(sqlite3_column_text(m_statement.get(), column));
    return QString::fromUtf8(text, sqlite3_column_bytes(m_statement.get(), column));
}

QByteArrayView DatabaseRows::blob(int column) const {
    auto* bytes = static_cast<const char*>(sqlite3_column_blob(m_statement.get(), column));
    return {bytes, sqlite3_column_bytes(m_statement.get(), column)};
}

QDateTime DatabaseRows::time(int column) const {
    // Rounds because the product may fall just below the whole millisecond. NULL gives the start
    // of 1970.
    return QDateTime::fromMSecsSinceEpoch(qRound64(real(column) * 1000), Qt::UTC);
}

// Clearing the bindings keeps old values out of the next use. If a statement with the same SQL is
// idle already, the one returned replaces it and the older is finalized.
void DatabaseRows::Return::operator()(sqlite3_stmt* statement) const {
    sqlite3_reset(statement);
    sqlite3_clear_bindings(statement);
    database->m_idle[sql].reset(statement);
}

void Database::Finalizer::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
void Database::Closer::operator()(sqlite3* connection) const { sqlite3_close_v2(connection); }

// The order matters: auto_vacuum has to be set before the switch to WAL, which already writes to
// an empty file.
Database::Database(const QString& path) : m_path(path) {
    // Created here and not by SQLite, so that others cannot read it even for a moment. SQLite gives the files
    // beside it the same rights.
    int file = ::open(QFile::encodeName(path), O_RDWR | O_CREAT | O_CLOEXEC, Files::ownerOnly);
    // Something is there but cannot be opened, such as a directory. If SQLite fails too, this is
    // reported as a damaged file.
    bool isSomethingElse = file < 0 && (errno == EACCES || errno == EISDIR);
    if (file >= 0) ::close(file);

    sqlite3* connection = nullptr;
    int result =
        sqlite3_open_v2(path.toUtf8(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    // Taken over before the check, since SQLite usually hands out a connection even on failure,
    // and it must be closed.
    m_connection.reset(connection);
    if (result != SQLITE_OK) {
        throw DatabaseError(
            DatabaseError::Kind::cannotOpen, connection ? sqlite3_errmsg(connection) : "sqlite error",
            isSomethingElse ? DatabaseError::Cause::damagedFile : DatabaseError::Cause::other);
    }
    sqlite3_busy_timeout(connection, 5000);
    // Takes effect only before the first table exists.
    if (integer("PRAGMA page_count") == 0) run("PRAGMA auto_vacuum = INCREMENTAL");
    // With 16 MB kept in memory, a search over all rows need not go back to the file.
    runScript("PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON;"
              "PRAGMA cache_size = -16000; PRAGMA secure_delete = ON;");
    // The switch to WAL may have created further files, and an older file may have wider rights.
    restrictAccess();
}

DatabaseRows Database::query(const QString& sql, const Values& values) {
    sqlite3_stmt* statement = nullptr;
    auto idle = m_idle.find(sql);
    // Taking it out of m_idle gives a nested query with the same SQL its own statement. The entry
    // stays behind as null, hence the next check.
    if (idle != m_idle.end()) statement = idle->second.release();
    if (!statement) {
        auto utf8 = sql.toUtf8();
        if (sqlite3_prepare_v3(m_connection.get(), utf8, int(utf8.size()) + 1, SQLITE_PREPARE_PERSISTENT,
                               &statement, nullptr)
            != SQLITE_OK) {
            fail();
        }
    }
    DatabaseRows rows;
    // Owned before the binding starts, so that a failure there still returns the statement.
    rows.m_statement = {statement, DatabaseRows::Return{this, sql}};
    // SQLite counts parameters from 1. A null value matches no branch and stays unbound, which
    // SQLite reads as NULL. One value too many makes binding fail.
    for (int i = 0; i < int(values.size()); ++i) {
        const auto& value = values[size_t(i)].m_value;
        int result = SQLITE_OK;
        if (auto* integer = std::get_if<qint64>(&value)) {
            result = sqlite3_bind_int64(statement, i + 1, *integer);
        } else if (auto* real = std::get_if<double>(&value)) {
            result = sqlite3_bind_double(statement, i + 1, *real);
        } else if (auto* text = std::get_if<QString>(&value)) {
            auto bytes = text->toUtf8();
            // SQLite must copy the text, because `bytes` is gone after this branch.
            result = sqlite3_bind_text(statement, i + 1, bytes, int(bytes.size()), SQLITE_TRANSIENT);
        } else if (auto* blob = std::get_if<QByteArray>(&value)) {
            result =
                sqlite3_bind_blob(statement, i + 1, blob->constData(), int(blob->size()), SQLITE_TRANSIENT);
        }
        if (result != SQLITE_OK) fail();
    }
    return rows;
}

qint64 Database::integer(const QString& sql, const Values& values) {
    auto rows = query(sql, values);
    return rows.next() ? rows.integer(0) : 0;
}

int Database::run(const QString& sql, const Values& values) {
    auto rows = query(sql, values);
    while (rows.next()) {
    }
    // SQLite keeps this count from the latest INSERT, UPDATE or DELETE, so it means nothing after
    // other statements.
    return sqlite3_changes(m_connection.get());
}

void Database::runScript(const char* sql) {
    // Stops at the first failing statement; outside a transaction, those before it stay done.
    if (sqlite3_exec(m_connection.get(), sql, nullptr, nullptr, nullptr) != SQLITE_OK) fail();
}

qint64 Database::lastInsertedId() const { return sqlite3_last_insert_rowid(m_connection.get()); }

void Database::checkpoint() {
    run("PRAGMA wal_checkpoint(TRUNCATE)");
    restrictAccess();
}

bool Database::hasLostItsFile() const {
    int hasMoved = 0;
    sqlite3_file_control(m_connection.get(), "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    return hasMoved != 0;
}

void Database::reclaimSpace() {
    try {
        // Frees at most 64 pages a call, which is 256 KiB with pages of 4096 bytes. Without
        // auto_vacuum the whole file is rewritten.
        run(integer("PRAGMA auto_vacuum") != 0 ? "PRAGMA incremental_vacuum(64)" : "VACUUM");
    } catch (const DatabaseError& error) {
        qDebug().noquote() << "No space reclaimed:" << error.description;
    }
}

void Database::fail() const { throw latestError(m_connection.get(), DatabaseError::Kind::query); }

void Database::restrictAccess() const {
    for (auto* ending : {"", "-wal", "-shm"}) {
        // The result is ignored, as the files beside the database need not exist.
        QFile::setPermissions(m_path + ending, QFile::ReadOwner | QFile::WriteOwner);
    }
}

// IMMEDIATE takes the write lock now, so that waiting for another writer happens before the first
// change. Transactions cannot be nested: the second BEGIN throws.
Transaction::Transaction(Database& database) : m_database(database) { m_database.run("BEGIN IMMEDIATE"); }

Transaction::~Transaction() {
    if (!m_open) return;
    try {
        m_database.run("ROLLBACK");
    } catch (const DatabaseError& error) {
        // SQLite has then undone the changes itself.
        qDebug().noquote() << "No transaction to undo:" << error.description;
    }
}

void Transaction::commit() {
    m_database.run("COMMIT");
    // Reached only if COMMIT succeeded; otherwise the destructor still rolls back.
    m_open = false;
}

} // namespace orvane

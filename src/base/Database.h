// An SQLite database, for one thread at a time.
//
//     Database notes("/…/notes.sqlite");
//     notes.run("UPDATE notes SET text = ? WHERE id = ?", {text, id});
//     auto found = notes.query("SELECT id, text FROM notes WHERE written > ?", {yesterday});
//     while (found.next()) show(found.integer(0), found.text(1));
#pragma once

#include "base/Error.h"

#include <QDateTime>

#include <memory>
#include <optional>
#include <unordered_map>
#include <variant>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace orvane {

class Database;

class DatabaseError : public Error {
public:
    enum class Kind { cannotOpen, query };
    // A damaged file stays damaged, but a full disk may have space again later.
    enum class Cause { other, damagedFile, fullDisk };
    DatabaseError(Kind kind, const QString& description, Cause cause = Cause::other)
        : Error("database", int(kind), description), kind(kind), cause(cause) {}
    Kind kind;
    Cause cause;
};

// The value for a "?". Times are stored as seconds since 1970.
class DatabaseValue {
public:
    DatabaseValue(std::nullopt_t) {}
    DatabaseValue(bool value) : m_value(qint64(value)) {}
    DatabaseValue(int value) : m_value(qint64(value)) {}
    DatabaseValue(qint64 value) : m_value(value) {}
    DatabaseValue(double value) : m_value(value) {}
    DatabaseValue(const char* value) : m_value(QString::fromUtf8(value)) {}
    DatabaseValue(QString value) : m_value(std::move(value)) {}
    DatabaseValue(QByteArray value) : m_value(std::move(value)) {}
    DatabaseValue(const QDateTime& value) : m_value(double(value.toMSecsSinceEpoch()) / 1000) {}
    template <class T>
    DatabaseValue(const std::optional<T>& value)
        : DatabaseValue(value ? DatabaseValue(*value) : std::nullopt) {}

private:
    friend class Database;
    std::variant<std::monostate, qint64, double, QString, QByteArray> m_value;
};

// The rows that a query finds, one after another.
class DatabaseRows {
public:
    // Goes to the next row, at first to the first; false after the last.
    bool next();

    // A column of this row, counted from 0. NULL reads as 0 or empty.
    bool isNull(int column) const;
    bool boolean(int column) const { return integer(column) != 0; }
    qint64 integer(int column) const;
    double real(int column) const;
    QString text(int column) const;
    // Only until the next row.
    QByteArrayView blob(int column) const;
    QDateTime time(int column) const;

private:
    friend class Database;
    // Gives the statement back to its database, which uses it again for the same SQL.
    struct Return {
        Database* database;
        QString sql;
        void operator()(sqlite3_stmt* statement) const;
    };
    std::unique_ptr<sqlite3_stmt, Return> m_statement;
};

class Database {
public:
    // Opens or creates the file, readable by its owner alone. When `run` returns, the system has the change and
    // writes it to the disk, even if this process ends.
    explicit Database(const QString& path);
    Database(const Database&) = delete;

    using Values = std::vector<DatabaseValue>;
    DatabaseRows query(const QString& sql, const Values& values = {});
    // The first column of the first row; 0 when there is none.
    qint64 integer(const QString& sql, const Values& values = {});
    // Returns the number of rows that were inserted, changed or deleted.
    int run(const QString& sql, const Values& values = {});
    // Several statements, separated by semicolons.
    void runScript(const char* sql);
    qint64 lastInsertedId() const;

    // Moves the log's content into the database file itself.
    void checkpoint();
    // Whether the file was deleted or replaced: whatever is written from then on is lost.
    bool hasLostItsFile() const;
    // Returns some of the space of deleted rows to the disk.
    void reclaimSpace();

private:
    friend class DatabaseRows;
    struct Closer {
        void operator()(sqlite3* connection) const;
    };
    struct Finalizer {
        void operator()(sqlite3_stmt* statement) const;
    };
    [[noreturn]] void fail() const;
    void restrictAccess() const;

    QString m_path;
    std::unique_ptr<sqlite3, Closer> m_connection;
    // Prepared statements that are not in use, by their SQL.
    std::unordered_map<QString, std::unique_ptr<sqlite3_stmt, Finalizer>> m_idle;
};

// Makes all of several changes or none. Without a commit, the destructor undoes them.
class Transaction {
public:
    explicit Transaction(Database& database);
    ~Transaction();
    void commit();

private:
    Database& m_database;
    bool m_open = true;
};

} // namespace orvane

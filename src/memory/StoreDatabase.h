// Runs a store's database on a worker of its own and words its errors for that store. A damaged file is set aside, and
// a new one takes over everything that can still be read.
#pragma once

#include "base/Database.h"
#include "base/Worker.h"

namespace orvane {

class StoreDatabase {
public:
    struct Wording {
        // "Could not open the memory store: "
        QString cannotOpen;
        // "Memory query failed: "
        QString query;
        // "memory store closed"
        QString closed;
    };

    // Opens the file in Orvane's data folder and readies it, both on the worker.
    StoreDatabase(const char* workerName, const QString& dataRoot, const QString& fileName, Wording wording,
                  std::function<void(Database&)> prepare);

    // Throws the error from opening. Each later run tries again: a disk does not stay full forever.
    Task<> opened() {
        return run([](Database&) {});
    }

    // A function that meets damage runs a second time, on the new file.
    template <class Function>
    auto run(Function function) -> Task<std::invoke_result_t<Function, Database&>> {
        return m_worker.run([this, function = std::move(function)] {
            try {
                try {
                    return function(open());
                } catch (const DatabaseError& error) {
                    if (error.cause != DatabaseError::Cause::damagedFile) throw;
                    replaceDamaged();
                }
                return function(open());
            } catch (const DatabaseError& error) {
                throw worded(error);
            }
        });
    }

    // For deletions by the person: afterwards the data cannot be read in the files either.
    template <class Function>
    auto erase(Function function) -> Task<std::invoke_result_t<Function, Database&>> {
        return run([function = std::move(function)](Database& database) {
            auto result = function(database);
            database.checkpoint();
            return result;
        });
    }
    // The same for all data, including files that were set aside.
    Task<> eraseAll(std::function<void(Database&)> function);

    // Both do nothing on a store that is closed.
    Task<> checkpoint();
    Task<> close();

private:
    Database& open();
    void replaceDamaged();
    DatabaseError worded(const DatabaseError& error) const;

    const QString m_path;
    const Wording m_wording;
    const std::function<void(Database&)> m_prepare;
    std::optional<Database> m_database;
    bool m_isClosed = false;
    // Last, so that it ends first.
    Worker m_worker;
};

} // namespace orvane

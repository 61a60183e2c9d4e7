// A store's database on a worker of its own: opened, used and closed there, its failures in the store's
// words.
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

    // Throws what went wrong while opening; so does every other run then.
    Task<> opened() {
        return run([](Database&) {});
    }

    template <class Function>
    auto run(Function function) -> Task<std::invoke_result_t<Function, Database&>> {
        return m_worker.run([this, function = std::move(function)]() mutable {
            if (!m_database) std::rethrow_exception(m_unusable);
            try {
                return function(*m_database);
            } catch (const DatabaseError& error) {
                throw worded(error);
            }
        });
    }

    // Both do nothing on a store that is closed.
    Task<> checkpoint();
    Task<> close();

private:
    DatabaseError worded(const DatabaseError& error) const;

    Wording m_wording;
    std::optional<Database> m_database;
    // Why there is no database.
    std::exception_ptr m_unusable;
    // Last, so that it ends first.
    Worker m_worker;
};

} // namespace orvane

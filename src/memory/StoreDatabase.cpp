#include "memory/StoreDatabase.h"

#include "base/Files.h"

#include <QFile>

namespace orvane {

StoreDatabase::StoreDatabase(const char* workerName, const QString& dataRoot, const QString& fileName,
                             Wording wording, std::function<void(Database&)> prepare)
    : m_wording(std::move(wording)), m_worker(workerName) {
    m_worker.post([this, dataRoot, fileName, prepare = std::move(prepare)] {
        try {
            Files::makeFolder(dataRoot);
            QFile::setPermissions(dataRoot, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
            m_database.emplace(dataRoot + "/" + fileName);
            prepare(*m_database);
        } catch (const DatabaseError& error) {
            m_database.reset();
            m_unusable = std::make_exception_ptr(worded(error));
        } catch (const std::exception&) {
            m_database.reset();
            m_unusable = std::current_exception();
        }
    });
}

DatabaseError StoreDatabase::worded(const DatabaseError& error) const {
    bool opening = error.kind == DatabaseError::Kind::cannotOpen;
    return {error.kind, (opening ? m_wording.cannotOpen : m_wording.query) + error.description};
}

Task<> StoreDatabase::checkpoint() {
    return m_worker.run([this] {
        if (m_database) m_database->checkpoint();
    });
}

Task<> StoreDatabase::close() {
    return m_worker.run([this] {
        m_database.reset();
        m_unusable =
            std::make_exception_ptr(worded(DatabaseError(DatabaseError::Kind::cannotOpen, m_wording.closed)));
    });
}

} // namespace orvane

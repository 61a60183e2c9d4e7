// A folder of its own for one test, gone afterwards.
#pragma once

#include <QTemporaryDir>

namespace orvane {

class TemporaryFolder {
public:
    // "name" inside the folder; the folder itself without one.
    QString path(const QString& name = {}) const {
        return name.isEmpty() ? m_folder.path() : m_folder.filePath(name);
    }

private:
    QTemporaryDir m_folder;
};

} // namespace orvane

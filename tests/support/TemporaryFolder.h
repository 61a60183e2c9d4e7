// A folder for one test, deleted afterwards.
#pragma once

#include <QTemporaryDir>

namespace orvane {

class TemporaryFolder {
public:
    // The path of "name" inside the folder, or the folder itself.
    QString path(const QString& name = {}) const {
        return name.isEmpty() ? m_folder.path() : m_folder.filePath(name);
    }

private:
    QTemporaryDir m_folder;
};

} // namespace orvane

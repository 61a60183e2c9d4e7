// Keeps a folder for this process alone. The system takes the lock back when the process ends, however that happens.
//
//     FolderLock ours(dataRoot);       // throws FolderInUse
#pragma once

#include "base/Descriptor.h"
#include "base/Error.h"

#include <chrono>

namespace orvane {

class FolderInUse : public Error {
    using Error::Error;
};

class FolderLock {
public:
    // Creates the folder. If another process has it, waits that long for its end. A disk without locks keeps nobody out.
    explicit FolderLock(const QString& folder, std::chrono::milliseconds patience = {});

private:
    Descriptor m_file;
};

} // namespace orvane

// Keeps a folder for this process alone. The system takes the lock back when the process ends, however that happens.
//
//     FolderLock ours(dataRoot);       // throws FolderInUse
#pragma once

#include "base/Descriptor.h"
#include "base/Error.h"

#include <chrono>

namespace orvane {

// Another process has the folder.
class FolderInUse : public Error {
    using Error::Error;
};

class FolderLock {
public:
    // Creates the folder. Whoever has it may be about to end: that long it waits for them. Where a disk knows no locks,
    // nobody is kept out.
    explicit FolderLock(const QString& folder, std::chrono::milliseconds patience = {});

private:
    Descriptor m_file;
};

} // namespace orvane

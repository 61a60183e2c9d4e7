// Measures and removes the models on the disk. Other programs share the hub's cache, so only what Orvane itself has
// fetched is ever touched. Slow: on a worker.
#pragma once

#include "foundation/OrvanePaths.h"
#include "models/HubCache.h"

namespace orvane {

class ModelStorage {
public:
    struct CachedModel {
        // The id of one of our models, or the repository that another program fetched.
        QString id;
        qint64 bytes = 0;
        bool isOurs = false;
        bool operator==(const CachedModel&) const = default;
    };
    struct Summary {
        // Largest first.
        std::vector<CachedModel> cachedModels;
        qint64 memoryBytes = 0;
        qint64 logsBytes = 0;
        bool operator==(const Summary&) const = default;
    };

    ModelStorage(HubCache cache, OrvanePaths paths);

    Summary summary() const;
    // Removes one of our models; false when there is none of that id or it cannot be removed.
    bool remove(const QString& id) const;
    void removeAll() const;
    void removeIncompleteDownloads() const;
    // On the home folder's disk; nothing when unknown.
    std::optional<qint64> freeSpace() const;

private:
    std::vector<CachedModel> models() const;

    HubCache m_cache;
    OrvanePaths m_paths;
};

} // namespace orvane

// The models on the disk: how much room they take, and their removal. The hub's cache is shared with other programs: only
// what Orvane has fetched itself is ever touched. Slow: on a worker.
#pragma once

#include "foundation/OrvanePaths.h"
#include "models/HubCache.h"

namespace orvane {

class ModelStorage {
public:
    struct CachedModel {
        // Of one of our models, or the repository of what other programs fetched.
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
    // What our broken downloads left behind.
    void removeIncompleteDownloads() const;
    // On the disk of the home folder; nothing when it does not tell.
    std::optional<qint64> freeSpace() const;

private:
    std::vector<CachedModel> models() const;

    HubCache m_cache;
    OrvanePaths m_paths;
};

} // namespace orvane

// The models on the disk: how much room they take, and their removal. The hub's cache is shared with other
// programs, so that only models of our own catalogue are ever touched. Slow: on a worker.
#pragma once

#include "foundation/OrvanePaths.h"
#include "models/HubCache.h"
#include "models/ModelManifest.h"

#include <set>

namespace orvane {

class ModelStorage {
public:
    struct CachedModel {
        QString id;
        QString path;
        qint64 bytes = 0;
        // False for what other programs fetched.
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

    // `speechFolder` has a folder for each speech model, and nothing of other programs.
    ModelStorage(HubCache cache, QString speechFolder, OrvanePaths paths,
                 const ModelManifest& manifest = ModelManifest::standard());

    Summary summary() const;
    // Removes a model of the summary; false when it is not ours or cannot be removed.
    bool remove(const QString& path) const;
    void removeAll() const;
    // What broken downloads left behind.
    void removeIncompleteDownloads() const;
    // On the disk of the home folder; nothing when it does not tell.
    std::optional<qint64> freeSpace() const;

private:
    std::vector<CachedModel> models() const;

    HubCache m_cache;
    QString m_speechFolder;
    OrvanePaths m_paths;
    std::set<QString> m_ours;
};

} // namespace orvane

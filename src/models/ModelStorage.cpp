/*
 * Walks the repositories of the hub's cache and gives each folder a fresh OwnFiles, whose list
 * tells Orvane's files from the rest. Sizes are read from the disk at each call and nothing is
 * remembered in between. Deleting goes through the same list, so a file that is not on it counts
 * in the sizes but is not removed here.
 */
#include "models/ModelStorage.h"

#include "base/Error.h"
#include "models/OwnFiles.h"
#include "models/ResumableDownloader.h"

#include <QDir>
#include <QDirIterator>

#include <algorithm>

namespace orvane {

ModelStorage::ModelStorage(HubCache cache, OrvanePaths paths)
    : m_cache(std::move(cache)), m_paths(std::move(paths)) {
    // An empty path would be the folder in which Orvane was started.
    if (m_cache.root.isEmpty()) throw Error("models", 0, "The models have no folder.");
}

// The size of a file, or of all files below a folder. Skips links, so that a snapshot's files count once.
static qint64 sizeOf(const QString& path) {
    // A path that does not exist is no file and has nothing below it, so it counts as 0.
    if (QFileInfo(path).isFile()) return QFileInfo(path).size();
    qint64 size = 0;
    QDirIterator files(path, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        files.next();
        size += files.fileInfo().size();
    }
    return size;
}

std::vector<ModelStorage::CachedModel> ModelStorage::models() const {
    std::vector<CachedModel> models;
    for (const auto& repository : m_cache.repositories()) {
        auto folder = m_cache.repositoryFolder(repository);
        OwnFiles own(folder);
        for (const auto& [id, bytes] : own.models()) {
            if (bytes > 0) models.push_back({id, bytes, true});
        }
        // `bytes()` counts a shared file once, unlike `models()`. With 3 GB shared by two models
        // and 1 GB from elsewhere, this gives 4 - 3 = 1, where the models' sum would give 4 - 6.
        auto others = sizeOf(folder) - own.bytes();
        if (others > 0) models.push_back({repository, others, false});
    }
    std::ranges::stable_sort(models, std::greater(), &CachedModel::bytes);
    return models;
}

ModelStorage::Summary ModelStorage::summary() const {
    return {models(), sizeOf(m_paths.dataRoot + "/memory.sqlite"), sizeOf(m_paths.logsRoot)};
}

bool ModelStorage::remove(const QString& id) const {
    bool isFound = false, isDone = true;
    for (const auto& repository : m_cache.repositories()) {
        OwnFiles own(m_cache.repositoryFolder(repository));
        if (!own.models().contains(id)) continue;
        isFound = true;
        // `&=` still makes the call after a failure, so one stubborn repository does not keep the
        // others from being cleared.
        isDone &= own.remove(id);
    }
    return isFound && isDone;
}

void ModelStorage::removeAll() const {
    for (const auto& model : models()) {
        if (model.isOurs) remove(model.id);
    }
}

void ModelStorage::removeIncompleteDownloads() const {
    for (const auto& repository : m_cache.repositories())
        OwnFiles(m_cache.repositoryFolder(repository)).removeIncomplete();
}

std::optional<qint64> ModelStorage::freeSpace() const {
    return ResumableDownloader::availableDiskBytes(m_paths.home);
}

} // namespace orvane

#include "models/ModelStorage.h"

#include "base/Files.h"
#include "models/ResumableDownloader.h"

#include <QDir>
#include <QDirIterator>

#include <algorithm>

namespace orvane {

ModelStorage::ModelStorage(HubCache cache, QString speechFolder, OrvanePaths paths,
                           const ModelManifest& manifest)
    : m_cache(std::move(cache)), m_speechFolder(std::move(speechFolder)), m_paths(std::move(paths)) {
    // An empty path would be the folder in which Orvane was started.
    if (m_cache.root.isEmpty() || m_speechFolder.isEmpty())
        throw Error("models", 0, "The models have no folder.");
    for (const auto& repository : manifest.repositories())
        m_ours.insert(m_cache.repositoryFolder(repository));
}

// Of a file, or of all files below a folder. Links are not followed: a snapshot's files count once.
static qint64 sizeOf(const QString& path) {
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
    auto add = [&](const QFileInfo& folder, const QString& id, bool isOurs) {
        if (auto bytes = sizeOf(folder.filePath())) models.push_back({id, folder.filePath(), bytes, isOurs});
    };
    const auto folders = QDir::Dirs | QDir::NoDotAndDotDot;
    for (const auto& folder : QDir(m_cache.root).entryInfoList({"models--*"}, folders)) {
        auto id = folder.fileName().mid(QString("models--").size()).replace("--", "/");
        add(folder, id, m_ours.contains(folder.filePath()));
    }
    for (const auto& folder : QDir(m_speechFolder).entryInfoList(folders))
        add(folder, folder.fileName(), true);
    std::ranges::stable_sort(models, std::greater(), &CachedModel::bytes);
    return models;
}

ModelStorage::Summary ModelStorage::summary() const {
    return {models(), sizeOf(m_paths.dataRoot + "/memory.sqlite"), sizeOf(m_paths.logsRoot)};
}

bool ModelStorage::remove(const QString& path) const {
    auto models = this->models();
    auto found = std::ranges::find(models, path, &CachedModel::path);
    return found != models.end() && found->isOurs && Files::remove(path);
}

void ModelStorage::removeAll() const {
    for (const auto& model : models()) {
        if (model.isOurs) Files::remove(model.path);
    }
}

void ModelStorage::removeIncompleteDownloads() const {
    std::vector<QString> folders = {m_speechFolder};
    for (const auto& repository : m_ours) folders.push_back(repository + "/blobs");
    for (const auto& folder : folders) {
        QDirIterator files(folder, {ResumableDownloader::incompletePath("*")}, QDir::Files,
                           QDirIterator::Subdirectories);
        while (files.hasNext()) Files::remove(files.next());
    }
}

std::optional<qint64> ModelStorage::freeSpace() const {
    return ResumableDownloader::availableDiskBytes(m_paths.home);
}

} // namespace orvane

/*
 * Translates between repositories, revisions and blobs and their paths in the shared cache. It
 * holds nothing but the root and reads the disk anew at each call, so changes by other programs
 * show at once. The lookups start from repositoryFolder(), while the static helpers judge names
 * and list files without a root.
 */
#include "models/HubCache.h"

#include "base/Files.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

namespace orvane {

HubCache HubCache::standard(const QString& home) {
    // A variable that is set but empty counts as not set.
    if (auto cache = qEnvironmentVariable("HF_HUB_CACHE"); !cache.isEmpty()) return {QDir::cleanPath(cache)};
    if (auto hub = qEnvironmentVariable("HF_HOME"); !hub.isEmpty()) return {QDir::cleanPath(hub + "/hub")};
    return {home + "/.cache/huggingface/hub"};
}

bool HubCache::isPlainName(const QString& name) {
    // A slash at either end or a double one leaves an empty part, so "/a", "a/" and "a//b" fail,
    // as does the empty name. The leading dot rules out ".." together with hidden names.
    auto parts = name.split('/');
    return !name.contains('\\') && !name.contains(QChar(0))
           && std::ranges::none_of(
               parts, [](const QString& part) { return part.isEmpty() || part.startsWith('.'); });
}

bool HubCache::matches(const QString& name, const QString& pattern) {
    // Escaping turns "*" into "\*", which then becomes ".*", while dots stay literal: "model*.bin"
    // fits "model-1.bin" but not "model-1xbin".
    auto expression = QRegularExpression::escape(pattern).replace("\\*", ".*");
    return QRegularExpression(QRegularExpression::anchoredPattern(expression)).match(name).hasMatch();
}

std::optional<QString> HubCache::digestOf(const QString& blob) {
    static const QRegularExpression sha256("\\A[0-9a-fA-F]{64}\\z");
    return sha256.match(blob).hasMatch() ? std::optional(blob) : std::nullopt;
}

std::vector<QString> HubCache::filesIn(const QString& folder) {
    std::vector<QString> names;
    QDirIterator files(folder, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) names.push_back(QDir(folder).relativeFilePath(files.next()));
    // The iterator promises no order.
    std::ranges::sort(names);
    return names;
}

static const QString folderPrefix = "models--";

std::vector<QString> HubCache::repositories() const {
    std::vector<QString> repositories;
    for (const auto& name : QDir(root).entryList({folderPrefix + "*"}, QDir::Dirs | QDir::NoDotAndDotDot))
        repositories.push_back(name.sliced(folderPrefix.size()).replace("--", "/"));
    return repositories;
}

QString HubCache::repositoryFolder(const QString& repository) const {
    return root + "/" + folderPrefix + QString(repository).replace("/", "--");
}

std::optional<QString> HubCache::snapshot(const QString& repository, const QString& revision) const {
    auto folder = repositoryFolder(repository);
    // A ref such as refs/main contains the commit's name. A commit has no ref of its own, so it is
    // used directly as the folder's name.
    auto commit = Files::read(folder + "/refs/" + revision);
    auto snapshot = folder + "/snapshots/" + (commit ? QString::fromUtf8(commit->trimmed()) : revision);
    if (!QFileInfo(snapshot).isDir()) return {};
    return snapshot;
}

std::vector<QString> HubCache::snapshots(const QString& repository) const {
    std::vector<QString> snapshots;
    QDir folder(repositoryFolder(repository) + "/snapshots");
    for (const auto& name : folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        snapshots.push_back(folder.filePath(name));
    }
    return snapshots;
}

} // namespace orvane

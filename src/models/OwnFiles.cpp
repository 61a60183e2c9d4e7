/*
 * Keeps a JSON list in the repository's folder: for each path, the identity its file had and the
 * models that need it. The constructor reads the list and skips entries whose file is gone or
 * replaced; `add`, `share` and `remove` change the map in memory and write it back whole. Sizes
 * and deletions go through `place`, which compares the identity with the disk again. Two objects
 * for one folder do not see each other's changes, and the last to write wins.
 */
#include "models/OwnFiles.h"

#include "base/Files.h"
#include "base/JsonValue.h"
#include "models/HubCache.h"
#include "models/ModelManifest.h"
#include "models/ResumableDownloader.h"

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>

#include <algorithm>

#include <fcntl.h>
#include <sys/stat.h>

namespace orvane {

static const QString listName = ".orvane-files.json";

// For a link, the identity of the link and not of its target.
OwnFiles::Identity OwnFiles::Identity::of(const QString& path) {
    struct statx file {};
    if (::statx(AT_FDCWD, QFile::encodeName(path), AT_SYMLINK_NOFOLLOW, STATX_INO | STATX_BTIME, &file) != 0)
        return {};
    return {qint64(file.stx_ino), file.stx_btime.tv_sec * 1'000'000'000 + file.stx_btime.tv_nsec};
}

OwnFiles::OwnFiles(QString repositoryFolder) : m_folder(std::move(repositoryFolder)) {
    // A list that is missing or cannot be parsed counts as empty, so nothing in the folder is then
    // ours.
    auto list = JsonValue::parse(Files::read(m_folder + "/" + listName).value_or("")).value_or(JsonObject());
    if (!list.object()) return;
    for (const auto& [path, entry] : *list.object()) {
        // A missing number becomes 0, and inode 0 is no identity, so `place` rejects such an
        // entry.
        auto number = [&entry = entry](const char* key) { return entry[key].intValue().value_or(0); };
        File file{.identity = {number("inode"), number("born")}, .models = {}};
        const auto* models = entry["models"].array();
        for (const auto& model : models ? *models : JsonArray())
            file.models.insert(model.stringValue().value_or(""));
        if (HubCache::isPlainName(path) && !place(path, file).isEmpty()) m_files[path] = std::move(file);
    }
}

QString OwnFiles::place(const QString& path, const File& file) const {
    auto whole = m_folder + "/" + path;
    // Renaming keeps inode and birth time, so a file added while incomplete is still found under
    // its final name.
    for (const auto& place : {whole, ResumableDownloader::incompletePath(whole), whole + ".damaged"}) {
        // Without the first test, an empty identity would equal that of a file that does not
        // exist.
        if (file.identity && Identity::of(place) == file.identity) return place;
    }
    return {};
}

bool OwnFiles::holds(const QString& path) const {
    auto file = m_files.find(path);
    return file != m_files.end() && !place(path, file->second).isEmpty();
}

void OwnFiles::add(const QString& path, const QString& model) {
    auto whole = m_folder + "/" + path;
    auto identity = Identity::of(whole);
    if (!identity) identity = Identity::of(ResumableDownloader::incompletePath(whole));
    if (!identity) return;
    auto& file = m_files[path];
    // Another identity means a new file under the old path, so the models of the former one are
    // forgotten.
    if (file.identity != identity) file = {identity, {}};
    if (file.models.insert(model).second) write();
}

void OwnFiles::share(const QString& path, const QString& model) {
    auto file = m_files.find(path);
    if (file != m_files.end() && file->second.models.insert(model).second) write();
}

qint64 OwnFiles::sizeOf(const QString& path, const File& file) const {
    QFileInfo now(place(path, file));
    // For a link, `size()` would give the target's size and count the blob twice. A file that is
    // gone has an empty place and counts as 0.
    return now.isSymLink() ? 0 : now.size();
}

std::map<QString, qint64> OwnFiles::models() const {
    std::map<QString, qint64> models;
    for (const auto& [path, file] : m_files) {
        for (const auto& model : file.models) models[model] += sizeOf(path, file);
    }
    return models;
}

qint64 OwnFiles::bytes() const {
    qint64 bytes = 0;
    for (const auto& [path, file] : m_files) bytes += sizeOf(path, file);
    return bytes;
}

bool OwnFiles::isLinked(const QString& blob) const {
    // `QDir::System` also lists links whose target is missing.
    QDirIterator links(m_folder + "/snapshots", QDir::Files | QDir::System | QDir::Hidden,
                       QDirIterator::Subdirectories);
    while (links.hasNext()) {
        if (QFileInfo(links.next()).symLinkTarget() == QDir::cleanPath(blob)) return true;
    }
    return false;
}

bool OwnFiles::remove(const QString& model) {
    bool isDone = true;
    // Links ("snapshots") come last in the alphabet and go first: the files behind them are then free.
    for (auto entry = m_files.end(); entry != m_files.begin();) {
        --entry;
        auto& [path, file] = *entry;
        // Needed by a and b, a file only loses a from its set when a is removed; removing b then
        // empties the set and the file itself goes.
        if (!file.models.erase(model) || !file.models.empty()) continue;
        auto place = this->place(path, file);
        // Our own links for this model are already gone by now. A blob that is still linked stays
        // on the disk but leaves the list, and from then on counts as another program's.
        bool isWanted = path.startsWith("blobs/") && isLinked(m_folder + "/" + path);
        if (!place.isEmpty() && !isWanted && !Files::remove(place)) {
            // Puts the model back, so that the entry stays listed and a later call can try again.
            file.models.insert(model);
            isDone = false;
            continue;
        }
        // `erase` returns the entry after the erased one, and the decrement at the top of the loop
        // then reaches the one before it.
        entry = m_files.erase(entry);
    }
    write();
    return isDone;
}

void OwnFiles::removeIncomplete() const {
    for (const auto& [path, file] : m_files) {
        auto incomplete = ResumableDownloader::incompletePath(m_folder + "/" + path);
        // Once a download has its final name, `place` returns that name, so finished files stay.
        if (place(path, file) == incomplete) Files::remove(incomplete);
    }
}

void OwnFiles::write() const {
    auto list = m_folder + "/" + listName;
    if (m_files.empty()) {
        // The list has to go first, as `tidy` could not remove a folder that still holds it.
        Files::remove(list);
        return tidy();
    }
    JsonObject json;
    for (const auto& [path, file] : m_files) {
        json.set(path, JsonObject{{"inode", file.identity.inode},
                                  {"born", file.identity.born},
                                  {"models", std::vector<QString>(file.models.begin(), file.models.end())}});
    }
    try {
        Files::write(list, JsonValue(json).toJson());
    } catch (const Error&) {
        // A file that is not on the list counts as another program's.
    }
}

// Removes empty folders, and stamp files that are alone in their folder.
void OwnFiles::tidy() const {
    std::vector<QString> folders{m_folder};
    QDirIterator below(m_folder, QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (below.hasNext()) folders.push_back(below.next());
    // A folder's path is the beginning of its subfolders' paths, so descending order puts "a/b"
    // before "a", and a parent is tried once its children are gone.
    std::ranges::sort(folders, std::greater());
    for (const auto& folder : folders) {
        auto names =
            QDir(folder).entryList(QDir::AllEntries | QDir::System | QDir::Hidden | QDir::NoDotAndDotDot);
        if (names == QStringList{ModelManifest::stampFile})
            Files::remove(folder + "/" + ModelManifest::stampFile);
        // `rmdir` fails on a folder that still holds something, which is what protects the folders
        // in use.
        QDir().rmdir(folder);
    }
}

} // namespace orvane

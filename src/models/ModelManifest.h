// The files of each model: where they are on the hub, and the digests that they must have. Weights are hashed once; a
// stamp in their folder then vouches for them as long as size and time stay the same. Any thread.
//
//     manifest.verify(folder, "mlx-community/Qwen3.5-4B-MLX-4bit");      // throws a VerificationError
#pragma once

#include "base/Error.h"

#include <map>
#include <optional>
#include <stop_token>
#include <vector>

namespace orvane {

// A model on the disk, as the runtime opens it.
struct ModelFiles {
    QString folder;
    // The file of the weights; empty when there is none.
    QString weights;
    // The file that lets the model read pictures, if there is one.
    std::optional<QString> projector;
    // Known once the weights were verified.
    QString weightsSha256 = {};
    bool operator==(const ModelFiles&) const = default;
};

class ModelManifest {
public:
    struct File {
        // May hold one "*": it then stands for the first matching name in the repository.
        QString name;
        // Empty when none is known: the first one seen is the reference.
        QString sha256;
        // Some makers publish only this digest. The first file seen must have it.
        QString sha1 = {};
        bool operator==(const File&) const = default;
    };
    struct Entry {
        // The id in the catalogue.
        QString id;
        // The repository whose files our runtime can read.
        QString repository;
        QString revision;
        std::vector<File> files;
        bool operator==(const Entry&) const = default;
    };

    // The file in a model's folder that keeps the digests of its files.
    static constexpr auto stampFile = ".orvane-shard-digests.json";

    explicit ModelManifest(std::vector<Entry> entries);
    // The models of the catalogue, from Manifest.inc.
    static const ModelManifest& standard();

    const Entry* entry(const QString& id) const;
    // "main" for a model without an entry.
    QString revision(const QString& id) const;
    // The repository "local/NAME" stands for a file of this computer that runs in place of the model.
    static constexpr auto ownFiles = "local/";
    QString triedFile(const QString& id) const;
    // The model's own id when it has no entry.
    QString repository(const QString& id) const;

    // Whether the folder holds what the model needs. Reads names only, no weights.
    bool isComplete(const QString& folder, const QString& id) const;
    // Whether the folder holds a file that is known to be wrong: another version, as the digest in its cache name
    // shows, or one that failed its check and has not changed since.
    bool holdsOthers(const QString& folder, const QString& id) const;
    ModelFiles files(const QString& folder, const QString& id) const;
    // Slow when it first sees large files, so call it on a worker. Throws at the first failure. `hashed`: the digests,
    // by name, of files that were already hashed during the download.
    void verify(const QString& folder, const QString& id, const std::map<QString, QString>& hashed = {},
                const std::stop_token& stop = {}) const;
    // Has everything in the folder hashed again the next time.
    static void distrust(const QString& folder);

private:
    std::map<QString, Entry> m_entries;
};

class VerificationError : public Error {
public:
    enum class Kind { missingFile, checksumMismatch, unreadableFile };
    VerificationError(Kind kind, const QString& model, const QString& file, const QString& expected = {},
                      const QString& actual = {});
    Kind kind;
    // The file's name in the repository, and the digest that it should have.
    QString file, expected;
};

} // namespace orvane

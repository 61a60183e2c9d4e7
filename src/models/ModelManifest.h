// Which files are a model: where they lie on the hub, and the digests that they must have. Weights are hashed
// once; a stamp in their folder then vouches for them as long as size and time stay the same. Any thread.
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
    // What lets the model read pictures, when it has that.
    std::optional<QString> projector;
    // Of the weights, once they were verified.
    QString weightsSha256 = {};
    bool operator==(const ModelFiles&) const = default;
};

class ModelManifest {
public:
    struct File {
        // May hold one "*": then it is the first of the repository's names that fits.
        QString name;
        // Empty when none is known: the first one seen is the reference.
        QString sha256;
        // All that some makers publish. What is seen first must have it.
        QString sha1 = {};
        bool operator==(const File&) const = default;
    };
    struct Entry {
        // As in the catalogue.
        QString id;
        // Where the files lie that our runtime reads.
        QString repository;
        QString revision;
        std::vector<File> files;
        bool operator==(const Entry&) const = default;
    };

    // In the folder of a model, what is known of its files.
    static constexpr auto stampFile = ".orvane-shard-digests.json";

    explicit ModelManifest(std::vector<Entry> entries);
    // The models of the catalogue, from Manifest.inc.
    static const ModelManifest& standard();

    const Entry* entry(const QString& id) const;
    // "main" for a model without an entry.
    QString revision(const QString& id) const;
    // What stands in for the model, and was never downloaded: a file of this computer, by its name.
    static constexpr auto ownFiles = "local/";
    QString triedFile(const QString& id) const;
    // The model's own id when it has no entry.
    QString repository(const QString& id) const;

    // Whether the folder holds what the model needs. Reads names only, no weights.
    bool isComplete(const QString& folder, const QString& id) const;
    // Whether a file of the folder is known to be none of the model's: another version, as the cache names large files by
    // their digests, or one that failed its check and was not changed since.
    bool holdsOthers(const QString& folder, const QString& id) const;
    ModelFiles files(const QString& folder, const QString& id) const;
    // Slow on first sight of large files: on a worker. Throws at the first failure. `hashed` spares files
    // that were hashed on their way to the disk: their digests by name.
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
    // As the repository names it, and the digest that it should have.
    QString file, expected;
};

} // namespace orvane

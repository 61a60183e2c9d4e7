/*
 * Looks up which files a model needs and checks a folder on the disk against them. Where an id has
 * an entry, the entry's file list decides; otherwise the folder's own weight index or its file
 * names do. verify hashes files and leaves stamps with size, time and digest in the folder. Later
 * calls read them back: verify to skip unchanged files, holdsOthers to find refused ones, files to
 * report the digest of the weights. distrust spoils the stamps, so that the next verify hashes
 * again.
 */
#include "models/ModelManifest.h"

#include "base/Crypto.h"
#include "base/Files.h"
#include "base/JsonValue.h"
#include "base/Task.h"
#include "models/HubCache.h"

#include <QCryptographicHash>
#include <QFile>
#include <QFileInfo>
#include <QtEndian>

#include <algorithm>
#include <cmath>
#include <set>

namespace orvane {

static const QString indexName = "model.safetensors.index.json";

ModelManifest::ModelManifest(std::vector<Entry> entries) {
    for (auto& entry : entries) {
        // The id is copied first, because the entry that holds it is moved away in the same call.
        // Of two entries with the same id, the first one stays.
        auto id = entry.id;
        m_entries.emplace(id, std::move(entry));
    }
}

const ModelManifest& ModelManifest::standard() {
    // Built on the first call and kept for the life of the program. Every line of Manifest.inc
    // becomes an entry with revision "main".
    static const ModelManifest manifest({
#define ORVANE_MODEL(id, repository, ...) {id, repository, "main", __VA_ARGS__},
#include "models/Manifest.inc"
#undef ORVANE_MODEL
    });
    return manifest;
}

const ModelManifest::Entry* ModelManifest::entry(const QString& id) const {
    auto found = m_entries.find(id);
    return found == m_entries.end() ? nullptr : &found->second;
}

QString ModelManifest::revision(const QString& id) const {
    const auto* known = entry(id);
    return known ? known->revision : "main";
}

QString ModelManifest::triedFile(const QString& id) const {
    auto place = repository(id);
    // "local/NAME" gives "NAME". Any other repository gives an empty string, which means that no
    // file of this computer stands in for the model.
    return place.startsWith(ownFiles) ? place.sliced(QString(ownFiles).size()) : QString();
}

QString ModelManifest::repository(const QString& id) const {
    const auto* known = entry(id);
    return known ? known->repository : id;
}

// The kind's number is also the error code, so reordering the enum changes the codes. A digest of
// 40 hex digits is a SHA-1; a SHA-256 has 64.
VerificationError::VerificationError(Kind kind, const QString& model, const QString& file,
                                     const QString& expected, const QString& actual)
    : Error("models", int(kind),
            kind == Kind::missingFile ? "Missing model file '" + file + "' for " + model + "."
            : kind == Kind::unreadableFile
                ? "Cannot inspect model file '" + file + "' for " + model + "."
                : QString(expected.size() == 40 ? "SHA-1 checksum" : "SHA-256") + " mismatch for '" + file
                      + "' in " + model + ": expected " + expected + ", got " + actual + "."),
      kind(kind),
      file(file),
      expected(expected) {}

namespace {

// The weights that a repository's own index lists; nothing without a usable index.
std::optional<std::set<QString>> indexedShards(const QString& folder) {
    auto bytes = Files::read(folder + "/" + indexName);
    auto index = bytes ? JsonValue::parse(*bytes) : std::nullopt;
    const auto* map = index ? (*index)["weight_map"].object() : nullptr;
    if (!map) return {};
    std::set<QString> shards;
    for (const auto& tensor : *map) {
        auto shard = tensor.value.stringValue();
        // One entry that is not a string makes the whole index unusable, so callers never work
        // with half a list. An index without any shard names gives an empty set instead, which
        // isComplete tells apart from nothing.
        if (!shard) return {};
        if (!shard->isEmpty()) shards.insert(*shard);
    }
    return shards;
}

// A file's properties when it was last hashed.
struct Stamp {
    qint64 size = 0;
    double modified = 0;
    // The digest that it must have.
    QString sha256;
    // It had another digest.
    bool isRefused = false;

    static Stamp of(const QFileInfo& file) {
        return {file.size(), double(file.lastModified().toMSecsSinceEpoch()) / 1000, {}};
    }
    bool stillHolds(const Stamp& now) const {
        // The size must match exactly. The time is in seconds and may differ by a millisecond, as
        // it went through a double and JSON text.
        return size == now.size && std::abs(modified - now.modified) <= 0.001;
    }
};

std::map<QString, Stamp> readStamps(const QString& folder) {
    auto bytes = Files::read(folder + "/" + ModelManifest::stampFile);
    auto json = bytes ? JsonValue::parse(*bytes) : std::nullopt;
    if (!json || !json->object()) return {};
    std::map<QString, Stamp> stamps;
    for (const auto& [name, value] : *json->object()) {
        auto size = value["size"].intValue();
        auto modified = value["mtime"].doubleValue();
        auto sha256 = value["sha256"].stringValue();
        // One malformed entry discards all stamps. That costs only another round of hashing,
        // whereas a half-read stamp could vouch for the wrong contents.
        if (!size || !modified || !sha256) return {};
        stamps[name] = {*size, *modified, *sha256, value["refused"].boolValue().value_or(false)};
    }
    return stamps;
}

void writeStamps(const QString& folder, const std::map<QString, Stamp>& stamps) {
    JsonObject json;
    for (const auto& [name, stamp] : stamps) {
        JsonObject entry{{"size", stamp.size}, {"mtime", stamp.modified}, {"sha256", stamp.sha256}};
        if (stamp.isRefused) entry.set("refused", true);
        json.set(name, entry);
    }
    try {
        Files::write(folder + "/" + ModelManifest::stampFile, JsonValue(json).toJson());
    } catch (const Error&) {
        // Without a stamp the model is only hashed again next time.
    }
}

// Safetensors begin with the length of their header, which must lie inside the file.
bool hasPlausibleHeader(const QString& path, const QString& name, qint64 size) {
    // Files of other kinds pass unread. The limit of 8 bytes also keeps `size - 8` below from
    // wrapping around when it becomes unsigned.
    if (!name.endsWith(".safetensors", Qt::CaseInsensitive) || size < 8) return true;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return false;
    auto bytes = file.read(8);
    if (bytes.size() < 8) return false;
    auto length = qFromLittleEndian<quint64>(bytes.constData());
    // In a file of 1000 bytes the header may take at most 992, as the first 8 hold its length.
    // This catches cut-off or foreign files before the slow hashing.
    return length > 0 && length <= 100'000'000 && length <= quint64(size - 8);
}

QString sha1OfFile(const QString& path, const std::stop_token& stop) {
    QFile file(path);
    QCryptographicHash digest(QCryptographicHash::Sha1);
    if (!file.open(QFile::ReadOnly)) return {};
    // Reads 1 MiB at a time, so that large weights do not fill the memory and a stop request is
    // noticed between pieces.
    for (QByteArray piece; !(piece = file.read(1 << 20)).isEmpty(); digest.addData(piece))
        throwIfStopped(stop);
    return QString::fromLatin1(digest.result().toHex());
}

// Hex digests from different sources may differ in upper and lower case.
bool sameDigest(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) == 0; }

} // namespace

// The name on the disk of a file that is listed by its name or by a pattern.
static std::optional<QString> nameIn(const QString& folder, const QString& pattern) {
    // `QFileInfo::exists` follows links, so a link whose target is gone counts as missing.
    if (!pattern.contains('*'))
        return QFileInfo::exists(folder + "/" + pattern) ? std::optional(pattern) : std::nullopt;
    for (const auto& name : HubCache::filesIn(folder)) {
        if (HubCache::matches(name, pattern)) return name;
    }
    return {};
}

// A snapshot holds links. Times and sizes are those of the files behind them.
static QFileInfo contentsOf(const QString& folder, const QString& name) {
    // A broken link has an empty canonical path, and the result then does not exist. The file name
    // is that of the link's target, which is where digestOf looks for a digest.
    return QFileInfo(QFileInfo(folder + "/" + name).canonicalFilePath());
}

bool ModelManifest::isComplete(const QString& folder, const QString& id) const {
    auto exists = [&](const QString& name) { return nameIn(folder, name).has_value(); };
    if (const auto* known = entry(id)) {
        return std::ranges::all_of(known->files, [&](const File& file) { return exists(file.name); });
    }
    // Without an entry the folder must describe itself: a config, and all shards of its index.
    // Without a usable index, any safetensors file will do.
    if (!exists("config.json")) return false;
    auto shards = indexedShards(folder);
    if (!shards) return exists("*.safetensors");
    // An empty index counts as incomplete, since all_of would be true for no shards. Shard names
    // come from a downloaded file, so each must be a plain name before it is looked up.
    return !shards->empty() && std::ranges::all_of(*shards, [&](const QString& shard) {
        return HubCache::isPlainName(shard) && exists(shard);
    });
}

bool ModelManifest::holdsOthers(const QString& folder, const QString& id) const {
    auto stamps = readStamps(folder);
    auto isRefused = [&](const QString& name) {
        auto stamp = stamps.find(name);
        // A refusal counts only while size and time are unchanged. A file that was replaced since
        // gets a new chance in verify.
        return stamp != stamps.end() && stamp->second.isRefused
               && stamp->second.stillHolds(Stamp::of(contentsOf(folder, name)));
    };
    const auto* known = entry(id);
    if (!known) return std::ranges::any_of(stamps, [&](const auto& stamp) { return isRefused(stamp.first); });
    return std::ranges::any_of(known->files, [&](const File& file) {
        auto name = nameIn(folder, file.name);
        if (!name) return false;
        // Nothing is hashed here: the digest comes from the cache name alone. A file without such
        // a name, or without a pinned SHA-256, can only be found wrong through its stamp.
        auto digest = HubCache::digestOf(contentsOf(folder, *name).fileName());
        return isRefused(*name) || (digest && !file.sha256.isEmpty() && !sameDigest(*digest, file.sha256));
    });
}

ModelFiles ModelManifest::files(const QString& folder, const QString& id) const {
    std::vector<QString> names;
    if (const auto* known = entry(id)) {
        // A file that is missing becomes an empty name, which fails the tests for endings below
        // and is skipped.
        for (const auto& file : known->files) names.push_back(nameIn(folder, file.name).value_or(""));
    } else {
        names = HubCache::filesIn(folder);
    }
    ModelFiles files{.folder = folder};
    for (const auto& name : names) {
        // Speech models have their own file format.
        if (!name.endsWith(".gguf") && !(name.startsWith("ggml-") && name.endsWith(".bin"))) continue;
        // The projector also ends in .gguf, so it must be sorted out before the weights, or it
        // could be taken for them. The first file of each sort wins.
        if (name.startsWith("mmproj")) {
            if (!files.projector) files.projector = folder + "/" + name;
        } else if (files.weights.isEmpty()) {
            files.weights = folder + "/" + name;
            auto stamps = readStamps(folder);
            if (auto stamp = stamps.find(name); stamp != stamps.end())
                files.weightsSha256 = stamp->second.sha256;
        }
    }
    return files;
}

// Settles which files to check, then takes each through the cheap checks before the costly one:
// name, existence, header, stamp, and only then the hash. The first failure throws.
void ModelManifest::verify(const QString& folder, const QString& id, const std::map<QString, QString>& hashed,
                           const std::stop_token& stop) const {
    using Kind = VerificationError::Kind;
    // The files to look at, with the digests that they must have where these are known.
    std::map<QString, File> expected;
    if (const auto* known = entry(id)) {
        for (const auto& file : known->files) {
            auto name = nameIn(folder, file.name);
            if (!name) throw VerificationError(Kind::missingFile, id, file.name);
            expected[*name] = file;
        }
    } else if (auto shards = indexedShards(folder)) {
        // Creates an entry without digests, so the reference is taken from the cache name or from
        // an earlier stamp.
        for (const auto& shard : *shards) expected[shard];
    } else if (nameIn(folder, "model.safetensors")) {
        expected["model.safetensors"];
    }

    auto stamps = readStamps(folder);
    bool changed = false;
    for (const auto& [name, known] : expected) {
        if (!HubCache::isPlainName(name)) throw VerificationError(Kind::unreadableFile, id, name);
        auto file = contentsOf(folder, name);
        if (!file.exists()) throw VerificationError(Kind::missingFile, id, name);
        if (!hasPlausibleHeader(file.filePath(), name, file.size())) {
            throw VerificationError(Kind::unreadableFile, id, name);
        }
        // Taken before hashing. If the file changes while it is read, the stamp holds the older
        // size and time and will usually no longer match.
        auto now = Stamp::of(file);
        auto stamp = stamps.find(name);
        // Without a pinned digest, the one in the file's cache name counts; without that, the first one seen.
        now.sha256 = known.sha256;
        if (now.sha256.isEmpty()) now.sha256 = HubCache::digestOf(file.fileName()).value_or("");
        if (now.sha256.isEmpty() && stamp != stamps.end()) now.sha256 = stamp->second.sha256;
        // The digest is compared too, not just size and time: when the manifest pins another one,
        // an old stamp no longer vouches for the file. A refused file is always hashed again.
        if (stamp != stamps.end() && !stamp->second.isRefused && stamp->second.stillHolds(now)
            && sameDigest(stamp->second.sha256, now.sha256)) {
            continue;
        }
        // The stamps are written before the throw, so holdsOthers can see the refusal, and files
        // that passed earlier in this run need no second hashing. The refused stamp keeps the
        // digest that was expected, not the one found.
        auto refuse = [&, &name = name](const QString& expected, const QString& actual) {
            now.isRefused = true;
            stamps[name] = now;
            writeStamps(folder, stamps);
            throw VerificationError(Kind::checksumMismatch, id, name, expected, actual);
        };
        auto onItsWay = hashed.find(name);
        auto digest =
            onItsWay == hashed.end() ? Crypto::sha256OfFile(file.filePath(), stop) : onItsWay->second;
        if (!digest) throw VerificationError(Kind::unreadableFile, id, name);
        if (!now.sha256.isEmpty() && !sameDigest(*digest, now.sha256)) refuse(now.sha256, *digest);
        // The SHA-1 matters only when no SHA-256 is pinned. Once it has matched, the stamp holds
        // the file's SHA-256, and later runs need no second pass over the file.
        if (known.sha256.isEmpty() && !known.sha1.isEmpty()) {
            auto sha1 = sha1OfFile(file.filePath(), stop);
            if (!sameDigest(sha1, known.sha1)) refuse(known.sha1, sha1);
        }
        // For a file without any reference, this digest becomes the one that later versions must
        // match.
        now.sha256 = *digest;
        stamps[name] = now;
        changed = true;
    }
    if (changed) writeStamps(folder, stamps);
}

void ModelManifest::distrust(const QString& folder) {
    // The digests stay in the stamps, so a file without a pinned digest is still compared with the
    // first one seen. An impossible size also suspends earlier refusals until the next verify.
    auto stamps = readStamps(folder);
    if (stamps.empty()) return;
    // No file has this size, so all are hashed again.
    for (auto& [name, stamp] : stamps) stamp.size = -1;
    writeStamps(folder, stamps);
}

} // namespace orvane

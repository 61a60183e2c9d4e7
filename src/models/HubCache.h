// The folder in which programs on this computer share the models that they fetched from the hub, in its
// published layout: models--OWNER--NAME/ with refs/, blobs/ and snapshots/COMMIT/.
#pragma once

#include <QString>

#include <optional>
#include <vector>

namespace orvane {

struct HubCache {
    QString root;

    // HF_HUB_CACHE, else HF_HOME/hub, else ~/.cache/huggingface/hub.
    static HubCache standard(const QString& home);

    // Whether a file name from outside stays inside its folder: relative, without "..", nothing hidden in it.
    static bool isPlainName(const QString& name);

    // Whether a name fits a pattern, in which "*" stands for anything, slashes included.
    static bool matches(const QString& name, const QString& pattern);
    // The SHA-256 by which the cache names a large file; nothing for other names.
    static std::optional<QString> digestOf(const QString& blob);
    // The names of all files below a folder, in order.
    static std::vector<QString> filesIn(const QString& folder);

    std::vector<QString> repositories() const;
    QString repositoryFolder(const QString& repository) const;
    // The snapshot of a commit, or of what a name such as "main" stood for when it was last fetched.
    std::optional<QString> snapshot(const QString& repository, const QString& revision) const;
    std::vector<QString> snapshots(const QString& repository) const;
};

} // namespace orvane

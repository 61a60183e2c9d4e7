// Decides which files the tools may read and write. Every tool that takes a path from the model asks here first, and then
// opens the path that it gets back.
//
//     QString path = policy.check(arguments["path"], PathPolicy::Operation::read);     // or throws a Refusal
#pragma once

#include "base/Error.h"
#include "foundation/OrvanePaths.h"
#include "platform/PersonFolders.h"

#include <optional>
#include <vector>

namespace orvane {

class PathPolicy {
public:
    enum class Operation { read, write };

    struct Roots {
        std::vector<QString> readable;
        std::vector<QString> writable;
        // Never touched, even if the other lists contain it.
        std::vector<QString> blocked;
        bool operator==(const Roots&) const = default;
    };

    // The description is "path: reason", for the model.
    class Refusal : public Error {
    public:
        Refusal(const QString& path, const QString& reason);
        // The path as the caller gave it.
        QString path;
        QString reason;
    };

    // Resolves links among the roots once. `home` replaces a leading "~".
    explicit PathPolicy(Roots roots, QString home = {});
    static PathPolicy standard(const PersonFolders& folders, const OrvanePaths& paths);

    // Where the path really leads. The English names of the person's folders work too: "~/Documents" may be "~/Tài liệu".
    QString canonical(const QString& path) const;
    // The canonical path. Open this one, not the one given. Throws a Refusal.
    QString check(const QString& path, Operation operation) const;
    std::optional<Refusal> refusal(const QString& path, Operation operation) const;
    // For tools with their own folders: checks only what must never be touched.
    std::optional<Refusal> blockedRefusal(const QString& path) const;

    const Roots& roots() const { return m_roots; }
    // The roots with links resolved.
    const Roots& canonicalRoots() const { return m_canonical; }
    // Where project edits may go.
    static std::vector<QString> projectRoots(const PersonFolders& folders);

private:
    std::optional<QString> blockedReason(const QString& canonical) const;
    std::optional<QString> reason(const QString& canonical, Operation operation) const;

    Roots m_roots;
    Roots m_canonical;
    // Resolves a path that a model wrote without knowing the home folder: "/home/user/Downloads", "Desktop/a.txt".
    QString meant(const QString& path) const;

    // The person's folders by their English names.
    std::vector<std::pair<QString, QString>> m_folders;
    QString m_home;
};

} // namespace orvane

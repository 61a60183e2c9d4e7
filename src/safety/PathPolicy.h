// Which files the tools may read and write. Every tool that takes a path from the model asks here first, and
// then opens the path that it gets back.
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
        // Never touched, whatever the other two say.
        std::vector<QString> blocked;
        bool operator==(const Roots&) const = default;
    };

    // Its description is "path: reason", for the model.
    class Refusal : public Error {
    public:
        Refusal(const QString& path, const QString& reason);
        // As the caller gave it.
        QString path;
        QString reason;
    };

    // Links among the roots are followed here, once. `home` stands for a leading "~".
    explicit PathPolicy(Roots roots, QString home = {});
    static PathPolicy standard(const PersonFolders& folders, const OrvanePaths& paths);

    // Where the path really leads. The person's folders are also known by their English names: "~/Documents"
    // may be "~/Tài liệu".
    QString canonical(const QString& path) const;
    // The canonical path, to be opened in place of the one given. Throws a Refusal.
    QString check(const QString& path, Operation operation) const;
    std::optional<Refusal> refusal(const QString& path, Operation operation) const;
    // For tools with folders of their own: only what must never be touched.
    std::optional<Refusal> blockedRefusal(const QString& path) const;

    // As they were given.
    const Roots& roots() const { return m_roots; }
    // With links followed.
    const Roots& canonicalRoots() const { return m_canonical; }
    // Where project edits may go.
    static std::vector<QString> projectRoots(const PersonFolders& folders);

private:
    std::optional<QString> blockedReason(const QString& canonical) const;
    std::optional<QString> reason(const QString& canonical, Operation operation) const;

    Roots m_roots;
    Roots m_canonical;
    // Where a path leads that a model wrote without knowing whose home this is: "/home/user/Downloads", "Desktop/a.txt".
    QString meant(const QString& path) const;

    // The person's folders by their English names.
    std::vector<std::pair<QString, QString>> m_folders;
    QString m_home;
};

} // namespace orvane

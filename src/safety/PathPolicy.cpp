/*
 * Judges a path in three steps: it guesses which path the model meant, resolves its links, and
 * compares the result with lists of resolved roots. Blocked places are looked at first and win
 * over the rest; after them, a read needs a readable root and a write a writable one. The same
 * judgement comes either as an exception or as a value, and the tests that must hold in every
 * folder, such as those for .env files and git metadata, look at the path itself and not at the
 * lists.
 */
#include "safety/PathPolicy.h"

#include "base/Files.h"
#include "base/Text.h"
#include "foundation/PathCanonicalizer.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

#include <unistd.h>

namespace orvane {

using PathCanonicalizer::isInside;

// Skipping empty parts lets "/tmp/" give "tmp" and not an empty name.
static QString nameOf(const QString& path) { return path.section('/', -1, -1, QString::SectionSkipEmpty); }

PathPolicy::Refusal::Refusal(const QString& path, const QString& reason)
    : Error("paths", 1, path + ": " + reason), path(path), reason(reason) {}

PathPolicy::PathPolicy(Roots roots, QString home) : m_roots(std::move(roots)), m_home(std::move(home)) {
    // Paths are compared after their links are resolved, so a root that is itself a link would
    // match nothing if it stayed as given. Each root is replaced in its place, because
    // blockedReason() uses one index for both copies. A link that changes later needs a new
    // policy.
    m_canonical = m_roots;
    for (auto* list : {&m_canonical.readable, &m_canonical.writable, &m_canonical.blocked}) {
        for (auto& root : *list) root = PathCanonicalizer::canonical(root, m_home);
    }
}

PathPolicy PathPolicy::standard(const PersonFolders& folders, const OrvanePaths& paths) {
    auto inHome = [&](std::initializer_list<const char*> names) {
        std::vector<QString> all;
        for (auto name : names) all.push_back(folders.home + "/" + name);
        return all;
    };
    auto add = [](std::vector<QString>& roots, const std::vector<QString>& more) {
        roots.insert(roots.end(), more.begin(), more.end());
    };

    Roots roots;
    roots.writable = {folders.desktop,  folders.documents, folders.downloads,
                      folders.pictures, folders.movies,    folders.music};
    // Another account may own the folder already, or have put a link there that leads into this home.
    for (const auto& shared : {QString("/tmp/orvane"), "/tmp/orvane-" + QString::number(::getuid())}) {
        // The first folder that can be made private is taken, and the other is not tried. If
        // neither can, nothing under /tmp is added here as writable.
        if (!Files::makePrivate(shared)) continue;
        roots.writable.push_back(shared);
        break;
    }
    // Copied only after the shared folder was added, so that what can be written can be read too.
    roots.readable = roots.writable;
    // These can be read but not written through check(); projectRoots() lists them for project
    // edits.
    add(roots.readable, inHome({"Workspace", "Developer", "Projects"}));
    add(roots.readable, {folders.temporary, "/tmp"});

    roots.blocked = {paths.dataRoot, paths.logsRoot, paths.settingsFile, paths.secretsFolder};
    // Keys and passwords.
    add(roots.blocked, inHome({".ssh", ".gnupg", ".pki", ".password-store", ".aws", ".kube", ".docker",
                               ".netrc", ".npmrc", ".pypirc", ".pgpass", ".git-credentials", ".env"}));
    // Histories of shells and databases.
    add(roots.blocked, inHome({".bash_history", ".zsh_history", ".python_history", ".node_repl_history",
                               ".psql_history", ".mysql_history", ".sqlite_history"}));
    // Settings and data of other programs: browser profiles, key rings, mail.
    add(roots.blocked, inHome({".config", ".local/share", ".local/state", ".cache", ".mozilla",
                               ".thunderbird", ".var/app", "snap"}));
    // Folders of the system and of installed programs. They have to be in this list although no
    // person's folder lies there, because blockedRefusal() looks at no other list.
    add(roots.blocked, {"/usr", "/bin", "/sbin", "/lib", "/etc", "/boot", "/dev", "/proc", "/sys", "/run",
                        "/var/lib", "/opt", "/snap"});
    PathPolicy policy(std::move(roots), folders.home);
    // Built on the resolved home, because canonical() compares these names with resolved paths.
    auto english = PersonFolders::below(PathCanonicalizer::canonical(folders.home));
    // Each member pointer picks the same folder from both sets, which pairs the English path with
    // the person's own. Only policies made here have such pairs; with the plain constructor the
    // list stays empty, and no folder names are translated.
    for (auto folder : {&PersonFolders::desktop, &PersonFolders::documents, &PersonFolders::downloads,
                        &PersonFolders::pictures, &PersonFolders::movies, &PersonFolders::music})
        policy.m_folders.emplace_back(english.*folder, folders.*folder);
    return policy;
}

std::vector<QString> PathPolicy::projectRoots(const PersonFolders& folders) {
    return {folders.home + "/Workspace",
            folders.home + "/Developer",
            folders.home + "/Projects",
            folders.documents,
            folders.desktop,
            folders.temporary,
            "/tmp"};
}

QString PathPolicy::meant(const QString& path) const {
    static const QRegularExpression otherHome("^/(?:home|Users)/[^/]+");
    auto other = otherHome.match(path).captured();
    // If there is no /home/user on this computer, "/home/user/Downloads/a.txt" becomes
    // "Downloads/a.txt" in the person's home. A home that exists, such as the person's own, is
    // left as it is.
    if (!other.isEmpty()) return QFileInfo::exists(other) ? path : m_home + path.mid(other.size());
    auto first = path.section('/', 0, 0, QString::SectionSkipEmpty);
    bool isPersons = std::ranges::any_of(m_folders, [&](const auto& folder) {
        return first == nameOf(folder.first) || first == nameOf(folder.second);
    });
    // "Desktop/a.txt" and "/Desktop/a.txt" both lead to the Desktop in the home, but the second
    // only while the computer has no real /Desktop.
    if (!isPersons || (path.startsWith('/') && QFileInfo::exists("/" + first))) return path;
    return m_home + "/" + path.section('/', 0, -1, QString::SectionSkipEmpty);
}

QString PathPolicy::canonical(const QString& path) const {
    auto canonical = PathCanonicalizer::canonical(meant(path), m_home);
    for (const auto& [english, own] : m_folders) {
        // With home /home/me and documents in "Tài liệu", "~/Documents/a.txt" first resolves to
        // /home/me/Documents/a.txt and then becomes "/home/me/Tài liệu/a.txt". A real folder with
        // the English name is kept. The new path is resolved again, since the person's folder may
        // be a link.
        if (isInside(canonical, english) && english != own && !QFileInfo::exists(english))
            return PathCanonicalizer::canonical(own + canonical.mid(english.size()), m_home);
    }
    return canonical;
}

// A bare name does not say which folder it is in.
static PathPolicy::Refusal refused(const QString& path, const QString& reason) {
    auto how = path.contains('/') || path.startsWith('~')
                   ? QString()
                   : ". Give its folder too, such as ~/Desktop/" + path + " or ~/Documents/" + path;
    return {path, reason + how};
}

QString PathPolicy::check(const QString& path, Operation operation) const {
    auto canonical = this->canonical(path);
    // The resolved path is judged, but the refusal names the path as given, which the caller can
    // recognise.
    if (auto reason = this->reason(canonical, operation)) throw refused(path, *reason);
    return canonical;
}

std::optional<PathPolicy::Refusal> PathPolicy::refusal(const QString& path, Operation operation) const {
    auto reason = this->reason(canonical(path), operation);
    return reason ? std::optional(refused(path, *reason)) : std::nullopt;
}

std::optional<PathPolicy::Refusal> PathPolicy::blockedRefusal(const QString& path) const {
    auto reason = blockedReason(canonical(path));
    // No hint about a folder here: what is blocked stays blocked, however the path is written.
    return reason ? std::optional(Refusal(path, *reason)) : std::nullopt;
}

// A bare repository keeps the same passwords in the same files, and can have any name.
static bool isInBareRepository(const QString& path) {
    // Walks up through the parents: for /srv/r/config it looks at /srv/r, then at /srv, and stops
    // before the root.
    for (auto end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1)) {
        auto folder = path.first(end);
        if (QFileInfo(folder + "/HEAD").isFile() && QFileInfo(folder + "/objects").isDir()
            && QFileInfo(folder + "/refs").isDir())
            return true;
    }
    return false;
}

std::optional<QString> PathPolicy::blockedReason(const QString& canonical) const {
    for (size_t i = 0; i < m_canonical.blocked.size(); ++i) {
        // The resolved root decides, while the message names the root as it was given, not the
        // target of a link.
        if (isInside(canonical, m_canonical.blocked[i])) return nameOf(m_roots.blocked[i]) + " is off limits";
    }
    auto name = nameOf(canonical);
    // Holds in any folder and for any case: ".ENV" and ".env.local" are blocked, ".environment" is
    // not.
    if (name.toLower() == ".env" || name.toLower().startsWith(".env.")) return name + " is off limits";
    // Whole parts are compared, so "/a/.git/config" is blocked and "/a/.gitignore" is not.
    if (canonical.split('/').contains(".git") || isInBareRepository(canonical))
        return QString(".git metadata is off limits");
    return {};
}

std::optional<QString> PathPolicy::reason(const QString& canonical, Operation operation) const {
    // Must come before the roots: a .env file in Documents would otherwise pass, as its folder is
    // writable.
    if (auto blocked = blockedReason(canonical)) return blocked;
    bool isWrite = operation == Operation::write;
    const auto& roots = isWrite ? m_canonical.writable : m_canonical.readable;
    if (std::any_of(roots.begin(), roots.end(), [&](auto& root) { return isInside(canonical, root); }))
        return {};
    if (!isWrite) return QString("reading is only allowed under user folders");
    std::vector<QString> names;
    // Only the last part of each root is told, such as "Desktop, Documents", so the message does
    // not show where the home is.
    for (const auto& root : m_roots.writable) names.push_back(nameOf(root));
    return "writing is only allowed under " + Text::joined(names, ", ");
}

} // namespace orvane

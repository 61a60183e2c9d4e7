/*
 * Walks folders to list secret files, sockets and .git folders, and gathers git's settings with
 * the passwords taken out. The search in below() keeps its own list of open folders instead of
 * calling itself, so a deep tree costs no stack. A repository it meets goes to addSettings(),
 * which walks the inside in the same way and passes what it reads through withoutPasswords()
 * before storing it.
 */
#include "safety/PrivateFiles.h"

#include "base/Files.h"
#include "foundation/PathCanonicalizer.h"
#include "safety/Redactor.h"

#include <QFile>
#include <QRegularExpression>

#include <filesystem>

namespace orvane {

using Path = std::filesystem::path;

QByteArray PrivateFiles::withoutPasswords(const QByteArray& gitSettings) {
    // Removes what stands between the two slashes and the @, so ann:pw@host/x becomes host/x. The
    // match cannot cross a slash, so an @ later in the path stays.
    static const QRegularExpression inAddress(R"((://)[^/\s"@]*@)");
    // After a backslash, a value continues in the next line.
    static const QRegularExpression values(
        R"(^([ \t]*(?:\[[^\n]*\][ \t]*)?[\w-]*(?:pass|token|secret|header|cookie|helper|command|key)[\w-]*[ \t]*=)(?:[^\n\\]|\\[^\n]|\\\n)*)",
        QRegularExpression::MultilineOption | QRegularExpression::CaseInsensitiveOption);
    // Latin-1 keeps every byte, so text in an unknown encoding stays as it is.
    auto settings = QString::fromLatin1(gitSettings).replace(inAddress, "\\1").replace(values, "\\1");
    // Runs last, for tokens under names that the pattern above does not list. The marks it puts in
    // are ASCII, so they fit into Latin-1.
    return Redactor::redactSecrets(settings).toLatin1();
}

// Adds the settings of a repository, of its submodules and of its further working copies.
static void addSettings(PrivateFiles& found, const Path& repository) {
    std::vector<Path> open{repository};
    while (!open.empty()) {
        auto folder = std::move(open.back());
        open.pop_back();
        std::error_code error, ignored;
        // Without a HEAD, a folder is only a step on the way: for the submodule libs/foo,
        // modules/libs has none and is searched whole, while modules/libs/foo has one and gives
        // its settings.
        bool isRepository = std::filesystem::exists(folder / "HEAD", ignored);
        for (auto* name : {"config", "config.worktree"}) {
            auto path = PathCanonicalizer::canonical(QFile::decodeName((folder / name).c_str()));
            auto settings = Files::read(path);
            if (isRepository && settings) found.gitSettings[path] = PrivateFiles::withoutPasswords(*settings);
        }
        for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
             entry.increment(error)) {
            auto name = entry->path().filename();
            // The thousands of other files hold no settings.
            bool canHold = !isRepository || name == "modules" || name == "worktrees";
            if (canHold && !entry->is_symlink(ignored) && entry->is_directory(ignored))
                open.push_back(entry->path());
        }
    }
}

PrivateFiles PrivateFiles::below(const std::vector<QString>& folders, std::stop_token stop) {
    std::vector<Path> open;
    for (const auto& folder : folders) open.push_back(QFile::encodeName(folder).toStdString());
    PrivateFiles found;
    while (!open.empty() && !stop.stop_requested()) {
        // A folder that cannot be read here cannot be read by the command either.
        std::error_code error, ignored;
        std::filesystem::directory_iterator entry(open.back(), error), end;
        // A bare repository.
        if (std::filesystem::exists(open.back() / "HEAD", ignored)) addSettings(found, open.back());
        // Only now, because the lines above still read open.back().
        open.pop_back();
        for (; !error && entry != end; entry.increment(error)) {
            auto name = QFile::decodeName(entry->path().filename().c_str()).toLower();
            auto path = [&] {
                return PathCanonicalizer::canonical(QFile::decodeName(entry->path().c_str()));
            };
            if (name == ".env" || name.startsWith(".env.") || entry->is_socket(ignored)) {
                found.secrets.push_back(path());
            } else if (name == ".git") {
                found.git.push_back(path());
                found.gitPlaces.insert(QFile::decodeName(entry->path().c_str()));
                // Uses the canonical path, so a linked .git is followed to its target.
                addSettings(found, QFile::encodeName(found.git.back()).toStdString());
            } else if (!entry->is_symlink(ignored) && entry->is_directory(ignored)) {
                // Links are not followed, so one that points to a parent folder cannot make the
                // search go in circles.
                open.push_back(entry->path());
            }
        }
    }
    return found;
}

} // namespace orvane

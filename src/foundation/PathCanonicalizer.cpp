#include "foundation/PathCanonicalizer.h"

#include <QDir>
#include <QFile>
#include <QStringList>

#include <algorithm>
#include <climits>
#include <pwd.h>
#include <unistd.h>

namespace orvane {

// The system follows at most this many links on the way to one file.
constexpr int mostLinks = 40;

static QString homeOf(const QString& account) {
    char buffer[16384];
    passwd entry, *found = nullptr;
    getpwnam_r(account.toUtf8().constData(), &entry, buffer, sizeof buffer, &found);
    return found ? QFile::decodeName(found->pw_dir) : QString();
}

static QString withoutTilde(const QString& path, const QString& home) {
    if (!path.startsWith('~')) return path;
    auto account = path.section('/', 0, 0).mid(1);
    auto rest = path.mid(1 + account.size());
    if (!account.isEmpty()) {
        auto folder = homeOf(account);
        return folder.isEmpty() ? path : folder + rest;
    }
    return (home.isEmpty() ? QDir::homePath() : home) + rest;
}

// The components of an absolute path, with "." and ".." resolved in the text alone.
static QStringList folded(const QString& path) {
    QStringList components;
    for (const auto& component : path.split('/', Qt::SkipEmptyParts)) {
        if (component == ".") continue;
        if (component != "..") {
            components += component;
        } else if (!components.isEmpty()) {
            components.removeLast();
        }
    }
    return components;
}

// The target of a link. Empty when the path is no link or does not exist.
static QString linkTarget(const QString& path) {
    char target[PATH_MAX];
    auto length = readlink(QFile::encodeName(path).constData(), target, sizeof target);
    return length > 0 ? QFile::decodeName(QByteArray(target, length)) : QString();
}

// "ệ" can be one code point or three. Names from a Mac have the long form, while people and models write the short one. The
// file system treats them as different files.
static QString asStored(const QString& name, const QString& folder) {
    auto isAscii = [](QChar character) { return character.unicode() < 128; };
    if (std::ranges::all_of(name, isAscii)) return name;
    QFileInfo file(folder + "/" + name);
    if (file.exists() || file.isSymLink()) return name;
    auto composed = name.normalized(QString::NormalizationForm_C);
    for (const auto& entry : QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::System)) {
        if (entry.normalized(QString::NormalizationForm_C) == composed) return entry;
    }
    return name;
}

QString PathCanonicalizer::canonical(const QString& path, const QString& home) {
    // The system reads a path only up to its first null character, so this does too.
    auto absolute = withoutTilde(path.left(path.indexOf(QChar(0))), home);
    if (!absolute.startsWith('/')) absolute = QDir::currentPath() + "/" + absolute;
    const auto asked = folded(absolute);

    // Walks down from the root. `reached` has no links left, so ".." and relative targets of links start from the folder in
    // which the link really lies.
    QStringList reached, ahead = asked;
    for (int links = 0; !ahead.isEmpty();) {
        auto component = ahead.takeFirst();
        if (component.isEmpty() || component == ".") continue;
        if (component == "..") {
            if (!reached.isEmpty()) reached.removeLast();
            continue;
        }
        reached += asStored(component, "/" + reached.join('/'));
        auto target = linkTarget("/" + reached.join('/'));
        if (target.isEmpty()) continue;
        if (++links > mostLinks) return "/" + asked.join('/');
        reached.removeLast();
        if (target.startsWith('/')) reached.clear();
        ahead = target.split('/') + ahead;
    }
    return "/" + reached.join('/');
}

bool PathCanonicalizer::isInside(const QString& path, const QString& root) {
    auto folder = root.endsWith('/') ? root.chopped(1) : root;
    return path.startsWith(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

QString PathCanonicalizer::withTilde(const QString& text, const QString& home) {
    auto folder = home.endsWith('/') ? home.chopped(1) : home;
    if (folder.isEmpty()) return text;

    auto isOfName = [&](qsizetype at) {
        if (at < 0 || at >= text.size()) return false;
        auto character = text[at];
        return character.isLetterOrNumber() || character.isMark() || character.isSurrogate()
               || character == '_' || character == '-';
    };
    QString shown;
    for (qsizetype at = 0; at < text.size();) {
        auto found = text.indexOf(folder, at);
        if (found < 0) return shown + text.mid(at);
        auto end = found + folder.size();
        // "/home/an.old" is another folder, but in "not in /home/an." the dot ends the sentence.
        bool goesOn = isOfName(end) || (end < text.size() && text[end] == '.' && isOfName(end + 1));
        bool beganBefore = isOfName(found - 1) || (found > 0 && text[found - 1] == '.');
        shown += text.mid(at, found - at) + (goesOn || beganBefore ? folder : QString("~"));
        at = end;
    }
    return shown;
}

} // namespace orvane

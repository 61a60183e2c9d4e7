/*
 * Finds the icon and the short description of a file, reading the disk at each call.
 */
#include "ui/send/FileIcon.h"

#include "foundation/Figures.h"
#include "foundation/PathCanonicalizer.h"

#include <QDir>
#include <QFileInfo>
#include <QMimeDatabase>

namespace orvane {

QIcon FileIcon::icon(const std::optional<QString>& path, const QString& name) {
    QMimeDatabase types;
    // An existing file may be judged by its content too; otherwise the ending of the name has to
    // do.
    auto type = path && QFileInfo::exists(*path) ? types.mimeTypeForFile(*path)
                                                 : types.mimeTypeForFile(name, QMimeDatabase::MatchExtension);
    // Themes lack many special icons, so the one for the general type stands in.
    return QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
}

QString FileIcon::detail(const std::optional<QString>& path, AppLanguage language) {
    if (!path) return {};
    QFileInfo file(*path);
    // Folders get no details either, as this is false for them.
    if (!file.isFile()) return {};
    return PathCanonicalizer::withTilde(file.path(), QDir::homePath()) + " · "
           + Figures::size(file.size(), 0, language);
}

} // namespace orvane

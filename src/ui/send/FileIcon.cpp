#include "ui/send/FileIcon.h"

#include "foundation/Figures.h"

#include <QDir>
#include <QFileInfo>
#include <QMimeDatabase>

namespace orvane {

QIcon FileIcon::icon(const std::optional<QString>& path, const QString& name) {
    QMimeDatabase types;
    auto type = path && QFileInfo::exists(*path) ? types.mimeTypeForFile(*path)
                                                 : types.mimeTypeForFile(name, QMimeDatabase::MatchExtension);
    return QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
}

QString FileIcon::detail(const std::optional<QString>& path, AppLanguage language) {
    if (!path) return {};
    QFileInfo file(*path);
    if (!file.isFile()) return {};
    auto folder = file.path();
    auto home = QDir::homePath();
    if (folder == home || folder.startsWith(home + "/")) folder.replace(0, home.size(), "~");
    return folder + " · " + Figures::size(file.size(), 0, language);
}

} // namespace orvane

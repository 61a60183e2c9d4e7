/*
 * Builds the set of standard folders in two layers: English names below the home folder first,
 * then the desktop's own locations over them. A folder that the desktop does not report keeps its
 * English default.
 */
#include "platform/PersonFolders.h"

#include <QDir>
#include <QStandardPaths>

namespace orvane {

PersonFolders PersonFolders::standard() {
    auto folders = below(QDir::homePath());
    // Cleaning drops a trailing slash, so that "/home/an/" is still recognised as the home folder
    // "/home/an" and rejected.
    auto take = [&](QString& folder, QStandardPaths::StandardLocation location) {
        auto named = QDir::cleanPath(QStandardPaths::writableLocation(location));
        // A desktop that lacks this folder returns the home folder instead, which holds far more.
        if (named != folders.home && !named.isEmpty()) folder = named;
    };
    take(folders.desktop, QStandardPaths::DesktopLocation);
    take(folders.documents, QStandardPaths::DocumentsLocation);
    take(folders.downloads, QStandardPaths::DownloadLocation);
    take(folders.pictures, QStandardPaths::PicturesLocation);
    take(folders.movies, QStandardPaths::MoviesLocation);
    take(folders.music, QStandardPaths::MusicLocation);
    folders.temporary = QDir::tempPath();
    return folders;
}

// Only joins strings: nothing is created, and no folder is checked for existence.
PersonFolders PersonFolders::below(const QString& home) {
    return {.home = home,
            .desktop = home + "/Desktop",
            .documents = home + "/Documents",
            .downloads = home + "/Downloads",
            .pictures = home + "/Pictures",
            .movies = home + "/Movies",
            .music = home + "/Music",
            .temporary = home + "/tmp"};
}

} // namespace orvane

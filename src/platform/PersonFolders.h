// The person's standard folders, under the names that their desktop uses ("Tài liệu").
#pragma once

#include <QString>

namespace orvane {

struct PersonFolders {
    QString home;
    QString desktop;
    QString documents;
    QString downloads;
    QString pictures;
    QString movies;
    QString music;
    QString temporary;

    static PersonFolders standard();
    // English names inside one folder, for tests.
    static PersonFolders below(const QString& home);
};

} // namespace orvane

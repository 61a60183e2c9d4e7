// The folders that a desktop gives each person, by the names that it has for them ("Tài liệu").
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
    // With English names below one folder, for tests.
    static PersonFolders below(const QString& home);
};

} // namespace orvane

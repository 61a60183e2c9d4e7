// What lies in a folder and stays closed to a command that may read the folder. No sandbox knows such files by their
// names, so each is closed by itself.
#pragma once

#include <QString>

#include <map>
#include <set>
#include <stop_token>
#include <vector>

namespace orvane {

struct PrivateFiles {
    // Passwords and keys (".env", ".env.local"), and sockets, behind which other programs listen.
    std::vector<QString> secrets;
    // The ".git" of each project: its history, and the passwords in the addresses that it knows.
    std::vector<QString> git;
    // Where each of these stands, which may be a link to it.
    std::set<QString> gitPlaces;
    // The settings that git keeps in them, and in repositories without a project around them, by their paths: as whoever
    // works with git there may read them.
    std::map<QString, QByteArray> gitSettings;

    // Looks through the folders and all that lies below. Canonical paths, here and there. Any thread; a stop ends it
    // early.
    static PrivateFiles below(const std::vector<QString>& folders, std::stop_token stop);

    // Settings of git without what opens the person's accounts: names and passwords in addresses, and every value that is
    // one, or may hold or fetch one.
    static QByteArray withoutPasswords(const QByteArray& gitSettings);
};

} // namespace orvane

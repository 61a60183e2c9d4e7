// The files in a folder that stay closed to a command that may read the folder. No sandbox can block files by name, so each
// path is listed.
#pragma once

#include <QString>

#include <map>
#include <set>
#include <stop_token>
#include <vector>

namespace orvane {

struct PrivateFiles {
    // Passwords and keys (".env", ".env.local"), and sockets, which lead to other programs.
    std::vector<QString> secrets;
    // The ".git" of each project: its history, and the passwords in its addresses.
    std::vector<QString> git;
    // The places of these folders. A place may be a link.
    std::set<QString> gitPlaces;
    // Git's settings in them and in bare repositories, by path. They hold no passwords, so a command that works with git
    // may read them.
    std::map<QString, QByteArray> gitSettings;

    // Searches the folders and everything below them. Takes and returns canonical paths. Any thread; a stop ends the search
    // early.
    static PrivateFiles below(const std::vector<QString>& folders, std::stop_token stop);

    // Removes from git's settings everything that opens the person's accounts: names and passwords in addresses, and every
    // value that may be, hold or fetch a password.
    static QByteArray withoutPasswords(const QByteArray& gitSettings);
};

} // namespace orvane

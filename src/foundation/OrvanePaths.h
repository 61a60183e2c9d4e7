// The two folders in which Orvane keeps what it writes. A build under another identifier keeps its own.
#pragma once

#include <QString>

namespace orvane {

struct OrvanePaths {
    // Databases, the ledger, people, jobs, routines: "~/.local/share/OrvaneOS".
    QString dataRoot;
    // The request trace and diagnostics: "~/.local/state/OrvaneOS/logs".
    QString logsRoot;
    // The person's home folder.
    QString home;
    // "~/.config/OrvaneOS/settings.json".
    QString settingsFile;
    // The secrets, where the desktop has no keychain. Apart from the ledger that their key protects:
    // "~/.config/OrvaneOS/secrets".
    QString secretsFolder;

    // Where they lie for this person. Creates nothing: each writer makes the folder that it needs.
    static OrvanePaths standard(const QString& identifier = "com.orvane.os");
    // All below one folder, for tests and for programs of developers.
    static OrvanePaths below(const QString& folder);
};

} // namespace orvane

// The folders in which Orvane keeps its files. A build with another identifier has its own.
#pragma once

#include <QString>

namespace orvane {

struct OrvanePaths {
    // Databases, the ledger, people, jobs, routines: "~/.local/share/OrvaneOS".
    QString dataRoot;
    // The request trace and diagnostics: "~/.local/state/OrvaneOS/logs".
    QString logsRoot;
    QString home;
    // "~/.config/OrvaneOS/settings.json".
    QString settingsFile;
    // The secrets when the desktop has no keychain. Not beside the ledger that their key protects:
    // "~/.config/OrvaneOS/secrets".
    QString secretsFolder;

    // The usual places for this person. Creates nothing: each writer creates its own folder.
    static OrvanePaths standard(const QString& identifier = "com.orvane.os");
    // All below one folder, for tests and developers' programs.
    static OrvanePaths below(const QString& folder);
};

} // namespace orvane

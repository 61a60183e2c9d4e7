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

    // Where they lie for this person. Creates nothing: each writer makes the folder that it needs.
    static OrvanePaths standard(const QString& identifier = "com.orvane.os");
    // All below one folder, for tests and for programs of developers.
    static OrvanePaths below(const QString& folder);
};

} // namespace orvane

// The two files that a person saves for those who help them. Each is written to its end, whatever the person does meanwhile.
#pragma once

#include "shell/OrvaneCore.h"

namespace orvane::Reports {

struct Services {
    OrvaneCore& core;
    // The one in force, empty without one.
    QString gestureShortcut;
    // How the camera and the hand before it did; empty while no picture was seen.
    std::function<QString()> handReport;
    // Where to save a file of that name; nothing when the person changed their mind.
    std::function<Task<std::optional<QString>>(QString name)> askWhereToSave;
};
struct Saved {
    // Empty when none was wanted.
    QString file;
    // Why it could not be written.
    QString failure;
};

// The computer, the settings, what is missing and the last requests, as a text among the downloads.
Task<Saved> saveDiagnostics(Services services);
// That with all that is known of past requests, and the log of what Orvane did.
Task<Saved> saveProblemReport(Services services);

} // namespace orvane::Reports

// The two files that a person saves for their helpers. Each is written to its end, whatever the person does meanwhile.
#pragma once

#include "shell/OrvaneCore.h"

namespace orvane::Reports {

struct Services {
    OrvaneCore& core;
    // The key in use, empty without one.
    QString gestureShortcut;
    // A report on the camera and the hand; empty until the camera has delivered a picture.
    std::function<QString()> handReport;
    // Asks where to save a file with this name. Returns nothing if the person cancels.
    std::function<Task<std::optional<QString>>(QString name)> askWhereToSave;
};
struct Saved {
    // Empty if the person cancelled.
    QString file;
    // Why it could not be written.
    QString failure;
};

// Saves a text in the downloads folder: the computer, the settings, what is missing, and the last requests.
Task<Saved> saveDiagnostics(Services services);
// Saves an archive with the same text, the records of all past requests, and the activity log.
Task<Saved> saveProblemReport(Services services);

} // namespace orvane::Reports

// The desktop's own index of files, where it keeps one: it knows folders that are too deep to be looked through.
#pragma once

#include "documents/FileNames.h"
#include "platform/Processes.h"

namespace orvane::DesktopIndex {

// Paths of files below the home folder whose names hold all words, by GNOME's index or KDE's. Empty where there is none
// or it does not answer soon.
Task<std::vector<QString>> files(Processes& processes, QString home, FileNames::Query query,
                                 std::stop_token stop);

} // namespace orvane::DesktopIndex

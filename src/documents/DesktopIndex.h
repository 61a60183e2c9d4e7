// The desktop's own index of files, if there is one. It covers folders that are too deep to be searched.
#pragma once

#include "documents/FileNames.h"
#include "platform/Processes.h"

namespace orvane::DesktopIndex {

// Files below the home folder whose names hold all words, by GNOME's index or KDE's. Empty without a timely answer.
Task<std::vector<QString>> files(Processes& processes, QString home, FileNames::Query query,
                                 std::stop_token stop);

} // namespace orvane::DesktopIndex

// Files that the person saves from the settings.
#pragma once

#include "base/Clock.h"
#include "platform/Apps.h"

namespace orvane::SavedFile {

// "2026-03-05T14-07-09Z": the time as a part of a name.
QString stamp(const Clock& clock);
// Shows the file in the file manager and selects it.
void reveal(const QString& file, Apps& apps);

} // namespace orvane::SavedFile

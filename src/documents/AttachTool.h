// "attach_file": puts a file that the person named into the message or e-mail that they write in another app, through
// that app's own button and file dialog. Main thread.
#pragma once

#include "documents/PersonFiles.h"
#include "screen/FileDialog.h"
#include "tools/Tool.h"

namespace orvane::AttachTool {

struct Services {
    FileDialog::Services dialog;
    FileFinder& finder;
    FileChoice& choice;
};

// All services must outlive the tool.
Tool attachFile(Services services);

} // namespace orvane::AttachTool

// The tools for the computer's state, files, apps and, when allowed, an inspection shell.
//
//     for (auto& tool : SystemTools::all(services)) registry.add(std::move(tool));
#pragma once

#include "foundation/NetworkGate.h"
#include "platform/Platform.h"
#include "system/FileTools.h"
#include "system/ShellPolicy.h"

namespace orvane {

class FocusMemory;

// The services that these tools use. They must outlive the tools.
struct SystemServices {
    Platform computer;
    Clock& clock;
    const PathPolicy& paths;
    PersonFolders folders;
    NetworkGate gate;
    const FocusMemory& focus;

    // Asked for each command. Without a policy there is no shell.
    std::function<ShellPolicy()> shellPolicy;
    FileReading reading;
    // Describes the open browser tabs, for the list of open windows.
    std::function<Task<std::vector<QString>>(RequestScope)> browserTabs;
};

namespace SystemTools {

std::vector<Tool> all(const SystemServices& services);

Tool currentTime(const Clock& clock);
Tool readClipboard(Platform computer);
Tool frontmostApplication(const FocusMemory& focus);
Tool listOpenWindows(Platform computer, const FocusMemory& focus,
                     std::function<Task<std::vector<QString>>(RequestScope)> browserTabs);
Tool batteryStatus(Platform computer);
Tool systemStats(Platform computer, QString home);
Tool runShell(const SystemServices& services);

} // namespace SystemTools
} // namespace orvane

#include "kernel/Toolbox.h"

#include "system/MacControlTools.h"
#include "system/MediaTools.h"
#include "system/SystemTools.h"
#include "tools/TaskPlan.h"
#include "tools/ToolFocus.h"

namespace orvane {

std::vector<Tool> Toolbox::tools() {
    const auto& kernel = m_shared.kernel;
    const auto& computer = kernel.computer;
    std::vector<Tool> tools;
    auto add = [&tools](std::vector<Tool> family) {
        std::move(family.begin(), family.end(), std::back_inserter(tools));
    };
    add(SystemTools::all(
        {.computer = computer,
         .clock = kernel.clock,
         .paths = m_shared.paths,
         .folders = kernel.folders,
         .gate = m_shared.airGap.gate(),
         .focus = kernel.focus,
         .shellPolicy = [&settings = kernel.settings] { return ShellPolicy::configured(settings); }}));
    add(m_shared.jobs.tools(m_shared.language));
    add(MacControlTools::all(computer, kernel.clock, kernel.folders));
    add({MediaTools::runShortcut(computer.processes)});
    add({ToolFocus::expandTool(), TaskPlan::markStepTool(), m_shared.routines.saveTool(m_shared.lastPlan)});
    add({MemoryStore::rememberProfileTool(m_shared.memory)});
    return tools;
}

} // namespace orvane

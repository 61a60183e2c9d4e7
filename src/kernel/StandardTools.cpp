// Every tool that the model may be offered. The order is the one in which it reads them.
#include "kernel/OrvaneKernel.h"

#include "system/MacControlTools.h"
#include "system/MediaTools.h"
#include "system/SystemTools.h"

namespace orvane {

std::vector<Tool> OrvaneKernel::standardTools() {
    const auto& services = m_services;
    const auto& computer = services.computer;
    std::vector<Tool> tools;
    auto add = [&tools](std::vector<Tool> family) {
        std::move(family.begin(), family.end(), std::back_inserter(tools));
    };
    add(SystemTools::all(
        {.computer = computer,
         .clock = services.clock,
         .paths = m_pathPolicy,
         .folders = services.folders,
         .gate = m_airGap.gate(),
         .focus = services.focus,
         .shellPolicy = [&settings = services.settings] { return ShellPolicy::configured(settings); }}));
    add(m_jobs.tools(m_languageMode));
    add(MacControlTools::all(computer, services.clock, services.folders));
    add({MediaTools::runShortcut(m_airGap.gate(), computer.processes)});
    add({ToolFocus::expandTool()});
    add({TaskPlan::markStepTool(), m_routines.saveTool([this] {
             return m_plans.last ? m_plans.last->steps : std::vector<QString>();
         })});
    add({MemoryStore::rememberProfileTool(m_memory)});
    return tools;
}

} // namespace orvane

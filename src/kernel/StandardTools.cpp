// Every tool that the model may be offered. The order is the one in which it reads them.
#include "kernel/OrvaneKernel.h"

#include "system/MacControlTools.h"
#include "system/MediaTools.h"
#include "system/SystemTools.h"

namespace orvane {

std::vector<Tool> OrvaneKernel::standardTools() {
    const auto& [computer, clock, settings, notifications, trace, vault, catalogue, provider, focus, paths,
                 folders] = m_services;
    std::vector<Tool> tools;
    auto add = [&tools](std::vector<Tool> family) {
        std::move(family.begin(), family.end(), std::back_inserter(tools));
    };
    add(SystemTools::all(
        {.computer = computer,
         .clock = clock,
         .paths = m_pathPolicy,
         .folders = folders,
         .gate = m_airGap.gate(),
         .focus = focus,
         .shellPolicy = [&settings = settings] { return ShellPolicy::configured(settings); }}));
    add(m_jobs.tools(m_languageMode));
    add(MacControlTools::all(computer, clock, folders));
    add({MediaTools::runShortcut(m_airGap.gate(), computer.processes)});
    add({ToolFocus::expandTool()});
    add({TaskPlan::markStepTool(), m_routines.saveTool([this] {
             return m_plans.last ? m_plans.last->steps : std::vector<QString>();
         })});
    add({MemoryStore::rememberProfileTool(m_memory)});
    return tools;
}

} // namespace orvane

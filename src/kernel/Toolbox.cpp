#include "kernel/Toolbox.h"

#include "calendar/AlarmTools.h"
#include "people/ConversationTools.h"
#include "system/MacControlTools.h"
#include "system/MediaTools.h"
#include "system/SystemTools.h"
#include "tools/TaskPlan.h"
#include "tools/ToolFocus.h"

namespace orvane {

Toolbox::Toolbox(Shared shared)
    : m_shared(std::move(shared)),
      m_calendar(m_shared.kernel.computer, m_shared.kernel.clock),
      m_alarms(m_shared.kernel.paths.dataRoot + "/alarms.json", m_shared.kernel.computer,
               m_shared.kernel.clock),
      m_people(m_shared.kernel.paths.dataRoot + "/people.json", m_shared.kernel.computer,
               m_shared.kernel.clock),
      m_personChoice(m_shared.kernel.clock) {}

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
    CalendarTools::Services calendar{m_calendar, kernel.clock, m_shared.language};
    add(CalendarTools::all(calendar));
    add(m_shared.jobs.tools(m_shared.language));
    add(MacControlTools::all(computer, kernel.clock, kernel.folders));
    add({ConversationTools::startConversation(computer, kernel.clock, kernel.focus),
         MediaTools::runShortcut(computer.processes), ToolFocus::expandTool()});
    add(AlarmTools::all(m_alarms, calendar));
    add({TaskPlan::markStepTool(), m_shared.routines.saveTool(m_shared.lastPlan)});
    add({MemoryStore::rememberProfileTool(m_shared.memory)});
    return tools;
}

} // namespace orvane

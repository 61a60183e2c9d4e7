// The tools with which the model sets, lists and cancels alarms. Each alarm has a backup among the person's reminders,
// titled "⏰ …", which alerts them on their other devices too.
#pragma once

#include "calendar/AlarmClock.h"
#include "calendar/CalendarTools.h"

namespace orvane::AlarmTools {

std::vector<Tool> all(AlarmClock& alarms, CalendarTools::Services services);

} // namespace orvane::AlarmTools

/*
 * Translates permissions to text and back through one table, so both directions agree.
 */
#include "platform/Permissions.h"

namespace orvane {

// Indexed by the enumerator's number, so the order must match SystemPermission: `camera` is 2 and
// reads names[2].
static constexpr std::array names{
    "accessibility",   "microphone", "camera",    "screenRecording",
    "inputMonitoring", "contacts",   "reminders", "calendars",
};

QString rawValue(SystemPermission permission) { return names[size_t(permission)]; }

std::optional<SystemPermission> systemPermission(const QString& text) {
    for (auto permission : allSystemPermissions) {
        if (text == names[size_t(permission)]) return permission;
    }
    return {};
}

} // namespace orvane

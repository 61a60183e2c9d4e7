// What Orvane may do on this desktop. A kind that the desktop does not know is granted; one whose service is
// missing is denied. Main thread.
#pragma once

#include "base/Task.h"

#include <array>

namespace orvane {

enum class SystemPermission {
    accessibility,
    microphone,
    camera,
    screenRecording,
    inputMonitoring,
    contacts,
    reminders,
    calendars,
};

inline constexpr std::array allSystemPermissions{
    SystemPermission::accessibility,   SystemPermission::microphone,      SystemPermission::camera,
    SystemPermission::screenRecording, SystemPermission::inputMonitoring, SystemPermission::contacts,
    SystemPermission::reminders,       SystemPermission::calendars,
};

// The name of the case, such as "screenRecording"; nothing for any other text.
QString rawValue(SystemPermission permission);
std::optional<SystemPermission> systemPermission(const QString& rawValue);

// Orvane is of little use without these.
constexpr bool isRequired(SystemPermission permission) {
    return permission == SystemPermission::accessibility || permission == SystemPermission::microphone;
}

class Permissions {
public:
    enum class Status { granted, notDetermined, denied };

    virtual ~Permissions() = default;

    // Never prompts, and is cheap.
    virtual Status status(SystemPermission permission) const = 0;
    // Why it is denied, in one English sentence; empty when it is not, or nobody knows.
    virtual QString reason(SystemPermission permission) const = 0;
    // Asks where the desktop asks; opens its settings where only the person can grant it. Gives the status
    // afterwards.
    virtual Task<Status> request(SystemPermission permission) = 0;
    virtual void openSettings(SystemPermission permission) = 0;
};

} // namespace orvane

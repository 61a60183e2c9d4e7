// Orvane's permissions on this desktop. A permission that the desktop does not know is granted; one whose service is missing
// is denied. Main thread.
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

// The name of the enumerator, such as "screenRecording"; `systemPermission` gives nothing for any other text.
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

    // Never prompts. Cheap.
    virtual Status status(SystemPermission permission) const = 0;
    // The reason for a denial, in one English sentence; empty when not denied or unknown.
    virtual QString reason(SystemPermission permission) const = 0;
    // Prompts where the desktop can prompt; opens its settings where only the person can grant it. Returns the new status.
    virtual Task<Status> request(SystemPermission permission) = 0;
    virtual void openSettings(SystemPermission permission) = 0;
};

} // namespace orvane

// Chooses the camera that watches the hand. Any thread.
#pragma once

#include "base/Settings.h"
#include "platform/Cameras.h"

namespace orvane::PhantomCameraSelection {

inline constexpr auto setting = "orvane.phantom.cameraID";
// The id of the person's choice. Empty without one.
QString preferredID(const Settings& settings);

// In the order of the menu: built-in cameras first, phones last, each group by name.
std::vector<PhantomCameraDevice> availableDevices(const Cameras& cameras);

// The preferred camera if it is connected, else a built-in one, else another. A phone comes last.
std::optional<PhantomCameraDevice> resolve(const QString& preferredID,
                                           const std::vector<PhantomCameraDevice>& available);

} // namespace orvane::PhantomCameraSelection

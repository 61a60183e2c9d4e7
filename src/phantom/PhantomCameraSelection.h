// Which camera watches the hand. Any thread.
#pragma once

#include "base/Settings.h"
#include "platform/Cameras.h"

namespace orvane::PhantomCameraSelection {

inline constexpr auto setting = "orvane.phantom.cameraID";
// The id that the person has chosen; empty when they have not.
QString preferredID(const Settings& settings);

// As they are offered: built-in cameras first, phones last, each by name.
std::vector<PhantomCameraDevice> availableDevices(const Cameras& cameras);

// The preferred one if it is there, else a built-in one, else another, and a phone only where there is nothing else.
std::optional<PhantomCameraDevice> resolve(const QString& preferredID,
                                           const std::vector<PhantomCameraDevice>& available);

} // namespace orvane::PhantomCameraSelection

// Announcements with which parts of the application ask each other to act. The NotificationCenter posts these names as they
// are.
#pragma once

namespace orvane::Announcement {

// Asks the application's window to release the keyboard before the screen tools act.
inline constexpr auto orvaneReleaseKeyboard = "orvaneReleaseKeyboard";
// Asks for the notice about a missing permission: "notice", for instance "screenRecording".
inline constexpr auto orvaneNeedsPermission = "orvaneNeedsPermission";

} // namespace orvane::Announcement

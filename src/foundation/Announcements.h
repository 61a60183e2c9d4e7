// The names of the announcements with which parts of the application ask each other to act. They go through
// the NotificationCenter; the name is also the text that is posted.
#pragma once

namespace orvane::Announcement {

// The application's window is to let go of the keyboard, before the screen tools act.
inline constexpr auto orvaneReleaseKeyboard = "orvaneReleaseKeyboard";
// Show the notice for a missing permission: "notice", for instance "screenRecording".
inline constexpr auto orvaneNeedsPermission = "orvaneNeedsPermission";

} // namespace orvane::Announcement

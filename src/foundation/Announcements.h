// The names of the announcements with which parts of the application ask each other to act. They go through
// the NotificationCenter; the name is also the text that is posted.
#pragma once

namespace orvane::Announcement {

// Open the chat in the island.
inline constexpr auto orvaneOpenChat = "orvaneOpenChat";
// The person stopped everything.
inline constexpr auto orvaneStopped = "orvaneStopped";
// The kernel can take the next request.
inline constexpr auto orvaneKernelDidBecomeIdle = "orvaneKernelDidBecomeIdle";
// Turn hand gestures on or off: "on", a boolean.
inline constexpr auto orvaneSetGestures = "orvaneSetGestures";
inline constexpr auto orvaneGestureShortcutSetting = "orvaneGestureShortcutSetting";
inline constexpr auto orvanePhantomCameraChanged = "orvanePhantomCameraChanged";
inline constexpr auto orvanePhantomConfigChanged = "orvanePhantomConfigChanged";
inline constexpr auto orvaneShowCameraPreview = "orvaneShowCameraPreview";
inline constexpr auto orvaneShowHandWindow = "orvaneShowHandWindow";
// The person allows the vault its keychain use, or wants its local file instead.
inline constexpr auto orvaneAllowVault = "orvaneAllowVault";
inline constexpr auto orvaneUseLocalVault = "orvaneUseLocalVault";
inline constexpr auto orvaneLoadModel = "orvaneLoadModel";
// The application's window is to let go of the keyboard, before the screen tools act.
inline constexpr auto orvaneReleaseKeyboard = "orvaneReleaseKeyboard";
// Show the notice for a missing permission: "notice", for instance "screenRecording".
inline constexpr auto orvaneNeedsPermission = "orvaneNeedsPermission";
inline constexpr auto orvaneSleep = "orvaneSleep";
inline constexpr auto orvaneSleepImmediate = "orvaneSleepImmediate";
inline constexpr auto orvaneWake = "orvaneWake";
inline constexpr auto orvaneShutdown = "orvaneShutdown";
inline constexpr auto orvaneShowOnboarding = "orvaneShowOnboarding";

} // namespace orvane::Announcement

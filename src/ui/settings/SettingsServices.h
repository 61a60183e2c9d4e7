// What the panes of the settings stand on. Where a function is missing, so is the control that would need it: no switch is
// without effect.
#pragma once

#include "shell/KernelClient.h"
#include "shell/OrvaneCore.h"
#include "shell/SpokenReplies.h"
#include "shell/SpokenRequests.h"
#include "updates/UpdateChecker.h"

namespace orvane {

struct SettingsServices {
    OrvaneCore& core;
    KernelClient& client;
    // Both once the person can talk with Orvane.
    SpokenReplies* replies = nullptr;
    SpokenRequests* requests = nullptr;
    // The key that turns hand gestures on and off; its name is empty where none is free.
    const Observable<QString>* gestureShortcut = nullptr;
    // How the camera and the hand before it did, for reports; empty while no picture was seen.
    std::function<QString()> handReport = {};
    UpdateChecker* updates = nullptr;

    // Where to save a file of that name; nothing when the person changed their mind.
    std::function<Task<std::optional<QString>>(QString name)> askWhereToSave = {};
    std::function<void()> onQuit = {};
    // Quits, and starts again. False: it cannot start again, and stays.
    std::function<bool()> onReopen = {};
    std::function<void()> onOpenSetup = {};
    // The settings of the orb, below "orvane.orb.", have changed.
    std::function<void()> onOrbChanged = {};
};

} // namespace orvane

// What the panes of the settings stand on. Where a function is missing, so is the control that would need it: no switch is
// without effect.
#pragma once

#include "shell/KernelClient.h"
#include "shell/OrvaneCore.h"
#include "shell/SpokenReplies.h"
#include "shell/SpokenRequests.h"
#include "ui/settings/GesturesSettingsPane.h"
#include "updates/UpdateChecker.h"

namespace orvane {

struct SettingsServices {
    OrvaneCore& core;
    KernelClient& client;
    // Both once the person can talk with Orvane.
    SpokenReplies* replies = nullptr;
    SpokenRequests* requests = nullptr;
    std::optional<GesturesSettingsPane::Controls> gestures = {};
    // How the camera and the hand before it did, for reports; empty while no picture was seen.
    std::function<QString()> handReport = {};
    UpdateChecker* updates = nullptr;

    // Where to save a file of that name; nothing when the person changed their mind.
    std::function<Task<std::optional<QString>>(QString name)> askWhereToSave = {};
    std::function<void()> onQuit = {};
    // Quits, and starts again. False: it cannot start again, and stays.
    std::function<bool()> onReopen = {};
    std::function<void()> onOpenSetup = {};
    // The settings of the orb have changed.
    std::function<void()> onOrbChanged = {};
    // Fetches what is missing of the models, and loads them.
    std::function<void()> onLoadModels = {};
    // The person allows the vault its keychain.
    std::function<void()> onAllowVault = {};
};

} // namespace orvane

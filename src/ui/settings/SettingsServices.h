// The services of the settings panes. If a function is missing, its control is hidden, so no switch is without effect.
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
    // Both are null until the person can talk with Orvane.
    SpokenReplies* replies = nullptr;
    SpokenRequests* requests = nullptr;
    std::optional<GesturesSettingsPane::Controls> gestures = {};
    // A report on the camera and the hand; empty until the camera has delivered a picture.
    std::function<QString()> handReport = {};
    UpdateChecker* updates = nullptr;

    // Asks where to save a file with this name. Returns nothing if the person cancels.
    std::function<Task<std::optional<QString>>(QString name)> askWhereToSave = {};
    std::function<void()> onQuit = {};
    // Quits and starts again. False if that is impossible; Orvane then keeps running.
    std::function<bool()> onReopen = {};
    std::function<void()> onOpenSetup = {};
    // The settings of the orb have changed.
    std::function<void()> onOrbChanged = {};
    // Fetches the missing models and loads them.
    std::function<void()> onLoadModels = {};
    // The person allows the vault to use the keychain.
    std::function<void()> onAllowVault = {};
};

} // namespace orvane

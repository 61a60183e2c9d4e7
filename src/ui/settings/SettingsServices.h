// What the panes of the settings stand on. Where a function is missing, so is the control that would need it: no switch is
// without effect.
#pragma once

#include "shell/KernelClient.h"
#include "shell/OrvaneCore.h"
#include "shell/SpokenReplies.h"
#include "shell/SpokenRequests.h"

namespace orvane {

// A look for a newer Orvane, and its download.
struct Updates {
    struct Result {
        enum class Kind { upToDate, available, failed, sealed, notConfigured };
        Kind kind;
        // Of the release that was found.
        QString version = {};
        // Why it failed, as the person reads it.
        QString message = {};
        bool operator==(const Result&) const = default;
    };
    // Never throws.
    std::function<Task<Result>(AppLanguage language)> check;
    // The release that was found last, verified, as a file that the person may open. Throws an Error.
    std::function<Task<QString>()> download;
};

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
    Updates updates = {};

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

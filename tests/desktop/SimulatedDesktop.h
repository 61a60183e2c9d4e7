// A whole desktop in memory, with the same ports as the real one. A test sets it up, lets Orvane work on it, and checks the
// result. Time stands still until the test moves `clock`.
//
//     SimulatedDesktop desktop;
//     desktop.apps.open({.name = "Notes"});
//     desktop.sound.output = {};                                  // nothing is plugged in
//     MyService service(desktop.ports());
//     …
//     EXPECT_EQ(desktop.clipboard.contents, "copied");
#pragma once

#include "desktop/SimulatedApps.h"
#include "desktop/SimulatedMachine.h"
#include "desktop/SimulatedRecords.h"
#include "desktop/SimulatedScreen.h"
#include "desktop/SimulatedWeb.h"
#include "platform/Appearance.h"
#include "platform/MemorySecrets.h"
#include "platform/Platform.h"
#include "platform/recorded/RecordedCameras.h"

namespace orvane {

class SimulatedDesktop {
public:
    SimulatedDesktop();
    ~SimulatedDesktop();

    ManualClock clock;

    SimulatedApps apps{clock};
    SimulatedClipboard clipboard;
    SimulatedDisplays displays;
    Appearance appearance;
    SimulatedHotKeys hotKeys;
    SimulatedAccessibility accessibility{apps, clock};
    SimulatedBadges badges;
    SimulatedInput input{apps, clipboard};
    SimulatedScreenPictures screenPictures;
    SimulatedTextRecognition textRecognition;
    RecordedCameras cameras;
    SimulatedHandPose handPose;
    SimulatedSound sound;
    SimulatedMicrophone microphone;
    SimulatedSpeechOutput speechOutput;
    SimulatedAlertSounds alertSounds;
    SimulatedCalendar calendar;
    SimulatedContacts contacts;
    SimulatedPower power;
    SimulatedMemory memory;
    SimulatedSystemInfo system;
    SimulatedWiFi wifi;
    SimulatedNetworkRoute networkRoute;
    SimulatedPermissions permissions;
    SimulatedLoginItem loginItem;
    SimulatedProcesses processes{clock};
    SimulatedTabs tabs;
    SimulatedWebView webView;
    MemorySecrets secrets;
    SimulatedFingerprint fingerprint;

    Platform ports() {
        return {.apps = apps,
                .windows = apps,
                .accessibility = accessibility,
                .badges = badges,
                .clipboard = clipboard,
                .displays = displays,
                .appearance = appearance,
                .hotKeys = hotKeys,
                .input = input,
                .screenPictures = screenPictures,
                .textRecognition = textRecognition,
                .cameras = cameras,
                .handPose = handPose,
                .sound = sound,
                .microphone = microphone,
                .speechOutput = speechOutput,
                .alertSounds = alertSounds,
                .calendar = calendar,
                .contacts = contacts,
                .power = power,
                .memory = memory,
                .system = system,
                .wifi = wifi,
                .networkRoute = networkRoute,
                .permissions = permissions,
                .loginItem = loginItem,
                .processes = processes,
                .sandbox = processes,
                .browserTabs = tabs,
                .webView = webView,
                .secrets = secrets,
                .fingerprint = fingerprint};
    }
};

} // namespace orvane

// All ports to the computer. `app/main.cpp` fills it with the back ends of this desktop, tests with the simulated one. Ports
// are passed in and never reached through a global.
//
//     Tool batteryTool(Platform computer) { … computer.power.battery() … }      // copies share the ports
#pragma once

namespace orvane {

struct Platform {
    class Apps& apps;
    class Windows& windows;
    class Accessibility& accessibility;
    class Badges& badges;
    class Clipboard& clipboard;
    class Displays& displays;
    class Appearance& appearance;
    class HotKeys& hotKeys;
    class Input& input;
    class ScreenPictures& screenPictures;
    class TextRecognition& textRecognition;
    class Cameras& cameras;
    class HandPose& handPose;
    class Sound& sound;
    class Microphone& microphone;
    class SpeechOutput& speechOutput;
    class AlertSounds& alertSounds;
    class CalendarStore& calendar;
    class Contacts& contacts;
    class Power& power;
    class Memory& memory;
    class SystemInfo& system;
    class WiFi& wifi;
    class NetworkRoute& networkRoute;
    class Permissions& permissions;
    class LoginItem& loginItem;
    class Processes& processes;
    class Sandbox& sandbox;
    class BrowserTabs& browserTabs;
    class WebView& webView;
    class Secrets& secrets;
    class Fingerprint& fingerprint;
};

} // namespace orvane

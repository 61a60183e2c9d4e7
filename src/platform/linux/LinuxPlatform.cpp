#include "platform/linux/LinuxPlatform.h"

#include "platform/linux/BubblewrapSandbox.h"
#include "platform/linux/EvolutionCalendar.h"
#include "platform/linux/EvolutionContacts.h"
#include "platform/linux/LinuxAccessibility.h"
#include "platform/linux/LinuxAppearance.h"
#include "platform/linux/LinuxApps.h"
#include "platform/linux/LinuxBadges.h"
#include "platform/linux/LinuxBrowserTabs.h"
#include "platform/linux/LinuxClipboard.h"
#include "platform/linux/LinuxHandPose.h"
#include "platform/linux/LinuxHotKeys.h"
#include "platform/linux/LinuxInput.h"
#include "platform/linux/LinuxLoginItem.h"
#include "platform/linux/LinuxMemory.h"
#include "platform/linux/LinuxMicrophone.h"
#include "platform/linux/LinuxNetworkRoute.h"
#include "platform/linux/LinuxPermissions.h"
#include "platform/linux/LinuxPower.h"
#include "platform/linux/LinuxScreenPictures.h"
#include "platform/linux/LinuxSound.h"
#include "platform/linux/LinuxSpeechOutput.h"
#include "platform/linux/LinuxSystemInfo.h"
#include "platform/linux/LinuxWebView.h"
#include "platform/linux/LinuxWiFi.h"
#include "platform/linux/LinuxWindows.h"
#include "platform/linux/ProcessRunner.h"
#include "platform/linux/TesseractRecognition.h"
#include "platform/linux/ThemeSounds.h"
#include "platform/linux/V4L2Cameras.h"

#include <QCoreApplication>
#include <QStandardPaths>

namespace orvane {

struct LinuxPlatform::Parts {
    explicit Parts(Clock& clock)
        : clock(clock),
          input(clock, server, displays),
          cameras(clock),
          calendar(clock),
          memory(clock),
          processes(clock) {}

    Clock& clock;

    XServer server;
    XEvents events;

    LinuxApps apps{server, events};
    LinuxDisplays displays{server, events};
    LinuxAppearance appearance;
    LinuxWindows windows{server, displays};
    LinuxClipboard clipboard;
    LinuxHotKeys hotKeys{events};
    LinuxAccessibility accessibility{server, displays};
    LinuxBadges badges{apps};
    LinuxInput input;
    LinuxScreenPictures screenPictures{displays};
    V4L2Cameras cameras;
    LinuxHandPose handPose;
    LinuxSound sound;
    LinuxMicrophone microphone;
    LinuxSpeechOutput speechOutput;
    ThemeSounds alertSounds;
    EvolutionCalendar calendar;
    EvolutionContacts contacts;
    LinuxPower power;
    LinuxMemory memory;
    LinuxSystemInfo system;
    LinuxWiFi wifi;
    LinuxNetworkRoute networkRoute;
    LinuxPermissions permissions{server};
    LinuxLoginItem loginItem{QCoreApplication::applicationFilePath(),
                             QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation)
                                 + "/autostart"};
    ProcessRunner processes;
    BubblewrapSandbox sandbox{processes};
    TesseractRecognition textRecognition{processes};
    LinuxBrowserTabs browserTabs{clock, processes, QCoreApplication::applicationDirPath()};
    LinuxWebView webView{processes, QCoreApplication::applicationDirPath() + "/orvane-page-reader"};
};

void LinuxPlatform::doWithoutDisplay() {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !XServer().isConnected())
        qputenv("QT_QPA_PLATFORM", "offscreen");
}

LinuxPlatform::LinuxPlatform(Clock& clock, Secrets& secrets)
    : m_parts(std::make_unique<Parts>(clock)), m_secrets(secrets) {}

LinuxPlatform::~LinuxPlatform() = default;

Platform LinuxPlatform::ports() {
    return {.apps = m_parts->apps,
            .windows = m_parts->windows,
            .accessibility = m_parts->accessibility,
            .badges = m_parts->badges,
            .clipboard = m_parts->clipboard,
            .displays = m_parts->displays,
            .appearance = m_parts->appearance,
            .hotKeys = m_parts->hotKeys,
            .input = m_parts->input,
            .screenPictures = m_parts->screenPictures,
            .textRecognition = m_parts->textRecognition,
            .cameras = m_parts->cameras,
            .handPose = m_parts->handPose,
            .sound = m_parts->sound,
            .microphone = m_parts->microphone,
            .speechOutput = m_parts->speechOutput,
            .alertSounds = m_parts->alertSounds,
            .calendar = m_parts->calendar,
            .contacts = m_parts->contacts,
            .power = m_parts->power,
            .memory = m_parts->memory,
            .system = m_parts->system,
            .wifi = m_parts->wifi,
            .networkRoute = m_parts->networkRoute,
            .permissions = m_parts->permissions,
            .loginItem = m_parts->loginItem,
            .processes = m_parts->processes,
            .sandbox = m_parts->sandbox,
            .browserTabs = m_parts->browserTabs,
            .webView = m_parts->webView,
            .secrets = m_secrets};
}

} // namespace orvane

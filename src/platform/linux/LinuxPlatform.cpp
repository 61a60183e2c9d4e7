/*
 * Builds the ports of a Linux desktop and hands them out together. Parts holds them in an order
 * where each one comes after those it borrows, and its last member picks the X11 or the Wayland
 * session, whose five ports differ. The rest is the same for both, because the Wayland server is
 * also an XServer. ports then gathers the common parts, the session's ports and the caller's
 * secrets into one Platform.
 */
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
#include "platform/linux/LinuxFingerprint.h"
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
#include "platform/linux/wayland/KdeHotKeys.h"
#include "platform/linux/wayland/PortalHotKeys.h"
#include "platform/linux/wayland/Session.h"
#include "platform/linux/wayland/WaylandClipboard.h"
#include "platform/linux/wayland/WaylandInput.h"
#include "platform/linux/wayland/WaylandPermissions.h"
#include "platform/linux/wayland/WaylandServer.h"

#include <QCoreApplication>
#include <QStandardPaths>

namespace orvane {

static QString configFolder() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
}

namespace {

// The ports that differ between X11 and Wayland.
struct SessionPorts {
    // Only references: the session struct that owns the ports must outlive them.
    Clipboard& clipboard;
    HotKeys& hotKeys;
    Input& input;
    ScreenPictures& screenPictures;
    Permissions& permissions;
};

// The members are built from top to bottom, so what the ports borrow comes first. The first five
// have no initializer and are given in braces, in this order.
struct X11Session {
    Clock& clock;
    const XServer& server;
    XEvents& events;
    const LinuxDisplays& displays;
    HeldKeys& keys;

    LinuxClipboard clipboard{};
    const std::unique_ptr<HotKeys> hotKeys = std::make_unique<LinuxHotKeys>(events);
    LinuxInput input{clock, server, displays, keys};
    LinuxScreenPictures screenPictures{displays};
    LinuxPermissions permissions{server};
};

std::unique_ptr<HotKeys> hotKeysOfThisDesktop(Portal& portal) {
    if (Session::desktop() == Session::Desktop::kde) return std::make_unique<KdeHotKeys>();
    return std::make_unique<PortalHotKeys>(portal);
}

// The desktop itself provides these ports, once the person agrees.
struct WaylandSession {
    Clock& clock;
    const XServer& server;
    const LinuxDisplays& displays;
    HeldKeys& keys;
    Processes& processes;
    const QString consents = configFolder() + "/OrvaneOS/secrets";

    WaylandClipboard clipboard{processes};
    // Shared by the remote control, the screen pictures and, outside KDE, the hot keys, so it
    // stands before them.
    Portal portal{};
    RemoteControl remote{portal, clock, consents};
    const std::unique_ptr<HotKeys> hotKeys = hotKeysOfThisDesktop(portal);
    WaylandInput input{clock, server, displays, keys, remote};
    PortalScreenPictures screenPictures{portal, clock, server, displays, consents};
    WaylandPermissions permissions{server, remote, screenPictures};
};

// Code that needs an XServer works with either. ofThisSession asks Session the same question again
// and relies on the same answer.
std::unique_ptr<XServer> serverOfThisSession() {
    if (Session::isWayland()) return std::make_unique<WaylandServer>();
    return std::make_unique<XServer>();
}

} // namespace

// The order of the members is the order of construction, and its reverse that of destruction. The
// list in the constructor does not change this: processes is named there but is still built after
// networkRoute and loginItem. Move a member only if all that borrow it still come later.
struct LinuxPlatform::Parts {
    explicit Parts(Clock& clock)
        : clock(clock), cameras(clock), calendar(clock), memory(clock), processes(clock) {}

    Clock& clock;

    const std::unique_ptr<XServer> sessionServer = serverOfThisSession();
    const XServer& server = *sessionServer;
    XEvents events;

    HeldKeys keys;
    LinuxApps apps{server, events, keys};
    LinuxDisplays displays{server, events};
    LinuxAppearance appearance;
    LinuxWindows windows{server, displays};
    LinuxAccessibility accessibility{server, displays};
    LinuxBadges badges{apps};
    V4L2Cameras cameras;
    LinuxHandPose handPose;
    LinuxFingerprint fingerprint;
    LinuxSound sound;
    // Microphone and speech output share this one canceller: the microphone asks it whether it is
    // at work and then records through it.
    EchoCanceller echoCanceller;
    LinuxMicrophone microphone{echoCanceller};
    LinuxSpeechOutput speechOutput{echoCanceller};
    ThemeSounds alertSounds;
    EvolutionCalendar calendar;
    EvolutionContacts contacts;
    LinuxPower power;
    LinuxMemory memory;
    LinuxSystemInfo system;
    LinuxWiFi wifi;
    LinuxNetworkRoute networkRoute;
    LinuxLoginItem loginItem{QCoreApplication::applicationFilePath(), configFolder() + "/autostart"};
    ProcessRunner processes;
    BubblewrapSandbox sandbox{processes};
    TesseractRecognition textRecognition{processes};
    LinuxBrowserTabs browserTabs{clock, processes, QCoreApplication::applicationDirPath()};
    LinuxWebView webView{processes, QCoreApplication::applicationDirPath() + "/orvane-page-reader"};

    // Exactly one of the two gets filled, by the initializer of session. They must stand before
    // it: declared later, they would be set to null after ofThisSession had filled them.
    std::unique_ptr<X11Session> x11;
    std::unique_ptr<WaylandSession> wayland;
    const SessionPorts session = ofThisSession();

    SessionPorts ofThisSession() {
        // The two sessions have no common base; a generic lambda needs only the same member names.
        auto ports = [](auto& session) {
            return SessionPorts{session.clipboard, *session.hotKeys, session.input, session.screenPictures,
                                session.permissions};
        };
        if (Session::isWayland()) {
            wayland.reset(new WaylandSession{clock, server, displays, keys, processes});
            // The server needs keys from the input, and the input needs the server, so the keys
            // are lent once both exist. The callbacks refer to the input inside the heap object,
            // which does not move.
            auto& input = wayland->input;
            WaylandWindows::Keys keys{.goBack = [&input](int windows) { return input.goBack(windows); },
                                      .leaveMenu = [&input] { return input.leaveMenu(); }};
            // The cast holds because serverOfThisSession made a WaylandServer under the same
            // condition.
            static_cast<WaylandServer&>(*sessionServer).lendKeys(keys);
            return ports(*wayland);
        }
        x11.reset(new X11Session{clock, server, events, displays, keys});
        return ports(*x11);
    }
};

void LinuxPlatform::doWithoutDisplay() {
    // An empty variable counts as no choice; a platform that is already set is kept. The XServer
    // here is a temporary, made only to ask whether there is a display.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !XServer().isConnected())
        qputenv("QT_QPA_PLATFORM", "offscreen");
}

LinuxPlatform::LinuxPlatform(Clock& clock, Secrets& secrets)
    : m_parts(std::make_unique<Parts>(clock)), m_secrets(secrets) {}

// Defaulted here and not in the header, because Parts is complete only here.
LinuxPlatform::~LinuxPlatform() = default;

Platform LinuxPlatform::ports() {
    // Designated initializers must follow the order of Platform's members, so a new port goes to
    // the same position in both.
    return {.apps = m_parts->apps,
            .windows = m_parts->windows,
            .accessibility = m_parts->accessibility,
            .badges = m_parts->badges,
            .clipboard = m_parts->session.clipboard,
            .displays = m_parts->displays,
            .appearance = m_parts->appearance,
            .hotKeys = m_parts->session.hotKeys,
            .input = m_parts->session.input,
            .screenPictures = m_parts->session.screenPictures,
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
            .permissions = m_parts->session.permissions,
            .loginItem = m_parts->loginItem,
            .processes = m_parts->processes,
            .sandbox = m_parts->sandbox,
            .browserTabs = m_parts->browserTabs,
            .webView = m_parts->webView,
            .secrets = m_secrets,
            .fingerprint = m_parts->fingerprint};
}

} // namespace orvane

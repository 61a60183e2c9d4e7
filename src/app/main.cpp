// Orvane, a desktop assistant that keeps to itself: builds the ports, the kernel and the windows, and nothing else.
#include "app/OrvaneApp.h"
#include "app/SoleInstance.h"
#include "foundation/Announcements.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/SecretServiceSecrets.h"

#include <QApplication>
#include <QSocketNotifier>

#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

using namespace orvane;

// Signals that ask a program to end arrive as events, through a pipe. A handler does not reach the programs that Orvane
// starts, as ignored or blocked signals would.
static int signalPipe[2];

// Whatever hangs or is busy then, the program ends: the alarm that each of them sets sees to it.
static void watchEndingSignals() {
    if (pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
    struct sigaction action {};
    action.sa_handler = [](int) {
        alarm(5);
        [[maybe_unused]] auto written = write(signalPipe[1], "", 1);
    };
    for (int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
    action.sa_handler = [](int) { _exit(0); };
    sigaction(SIGALRM, &action, nullptr);
}

int main(int argc, char** argv) {
    watchEndingSignals();
    // The island knows where it belongs on an X server; elsewhere the desktop would decide.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) {
        if (qEnvironmentVariableIsEmpty("DISPLAY")) {
            std::fputs(
                "Orvane needs a desktop. Start it from an X11 session, or a Wayland one with XWayland.\n",
                stderr);
            return 1;
        }
        qputenv("QT_QPA_PLATFORM", "xcb");
    }
    QApplication application(argc, argv);
    QApplication::setApplicationName("Orvane");
    QApplication::setDesktopFileName("com.orvane.os");
    QApplication::setQuitOnLastWindowClosed(false);
    SoleInstance instance;
    if (!instance.isFirst()) return 0;

    SystemClock clock;
    SecretServiceSecrets keychain;
    FileSecrets secrets(FileSecrets::standardFolder());
    LinuxPlatform platform(clock, keychain);
    OrvaneCore core(clock, platform.ports(), secrets, {.kernel = {.warmsUp = true}});
    OrvaneApp orvane(core);
    instance.onActivated = [&] { core.notifications.post(Announcement::orvaneOpenChat); };

    QSocketNotifier ending(signalPipe[0], QSocketNotifier::Read);
    QObject::connect(&ending, &QSocketNotifier::activated, [&] {
        char byte;
        while (read(signalPipe[0], &byte, 1) > 0) orvane.quit();
    });
    // All is saved by then. A model that is still being loaded or checked is not worth waiting for.
    QObject::connect(&application, &QCoreApplication::aboutToQuit, [] { alarm(1); });
    return QApplication::exec();
}

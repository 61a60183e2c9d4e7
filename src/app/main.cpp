// Orvane, a desktop assistant that keeps to itself: builds the ports, the kernel and the windows, and nothing else.
#include "app/OrvaneApp.h"
#include "foundation/OrvaneLog.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/SecretServiceSecrets.h"

#include <QApplication>
#include <QSocketNotifier>

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

using namespace orvane;

// Signals that ask a program to end arrive as events, through a pipe. A handler does not reach the programs that Orvane
// starts, as ignored or blocked signals would.
static int signalPipe[2];

static void watchEndingSignals() {
    if (pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
    struct sigaction action {};
    action.sa_handler = [](int) { [[maybe_unused]] auto written = write(signalPipe[1], "", 1); };
    for (int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
}

int main(int argc, char** argv) {
    OrvaneLog::takeQtMessages();
    watchEndingSignals();
    // The island knows where it belongs on an X server; elsewhere the desktop would decide.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "xcb");
    QApplication application(argc, argv);
    QApplication::setApplicationName("Orvane");
    QApplication::setDesktopFileName("com.orvane.os");
    QApplication::setQuitOnLastWindowClosed(false);

    SystemClock clock;
    SecretServiceSecrets keychain;
    FileSecrets secrets(OrvanePaths::standard().secretsFolder);
    LinuxPlatform platform(clock, keychain);
    OrvaneCore core(clock, platform.ports(), secrets, {});
    OrvaneApp orvane(core);

    QSocketNotifier ending(signalPipe[0], QSocketNotifier::Read);
    QObject::connect(&ending, &QSocketNotifier::activated, [&] {
        char byte;
        while (read(signalPipe[0], &byte, 1) > 0) orvane.quit();
    });
    return QApplication::exec();
}

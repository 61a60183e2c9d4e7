// Orvane, a desktop assistant that keeps to itself: builds the ports, the kernel and the windows, and nothing else.
#include "app/OrvaneApp.h"
#include "app/SoleInstance.h"
#include "foundation/BuildIdentifier.h"
#include "foundation/OrvaneLog.h"
#include "platform/linux/EndingSignals.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/SecretServiceSecrets.h"

#include <QApplication>

#include <cstdio>
#include <unistd.h>

using namespace orvane;

int main(int argc, char** argv) {
    OrvaneLog::takeQtMessages();
    EndingSignals ending(5);
    // The island knows where it belongs on an X server; elsewhere the desktop would decide.
    bool prefersX = qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM");
    if (prefersX) {
        if (qEnvironmentVariableIsEmpty("DISPLAY")) {
            std::fputs(
                "Orvane needs a desktop. Start it from an X11 session, or a Wayland one with XWayland.\n",
                stderr);
            return 1;
        }
        qputenv("QT_QPA_PLATFORM", "xcb");
    }
    QApplication application(argc, argv);
    // The apps that Orvane opens choose for themselves.
    if (prefersX) qunsetenv("QT_QPA_PLATFORM");
    QApplication::setApplicationName("Orvane");
    QApplication::setDesktopFileName("com.orvane.os");
    QApplication::setQuitOnLastWindowClosed(false);
    // `orvane --settings`
    using Wish = SoleInstance::Wish;
    Wish wish = QApplication::arguments().contains("--settings") ? Wish::settings : Wish::chat;
    SoleInstance instance(wish);
    if (!instance.isFirst()) return 0;

    SystemClock clock;
    SecretServiceSecrets keychain;
    FileSecrets secrets(OrvanePaths::standard(buildIdentifier()).secretsFolder);
    LinuxPlatform platform(clock, keychain);
    OrvaneCore core(clock, platform.ports(), secrets, {.kernel = {.warmsUp = true}});
    OrvaneApp orvane(core);
    instance.onActivated = [&](Wish wish) {
        return wish == Wish::settings ? orvane.openSettings() : orvane.openChat();
    };
    if (wish == Wish::settings) orvane.openSettings();

    ending.watch([&] { orvane.quit(); });
    // Qt ends the program from within when the display has gone. What its threads use must not go before them.
    on_exit([](int status, void*) { _exit(status); }, nullptr);
    // All is saved by then. A model that is still being loaded or checked is not worth waiting for.
    QObject::connect(&application, &QCoreApplication::aboutToQuit, [] { alarm(1); });
    return QApplication::exec();
}

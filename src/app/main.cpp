// Orvane, a desktop assistant that keeps to itself: builds the ports, the kernel and the windows, and nothing else.
#include "app/OrvaneApp.h"
#include "foundation/OrvaneLog.h"
#include "platform/linux/EndingSignals.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/SecretServiceSecrets.h"

#include <QApplication>

using namespace orvane;

int main(int argc, char** argv) {
    OrvaneLog::takeQtMessages();
    EndingSignals ending;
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
    OrvaneCore core(clock, platform.ports(), secrets, {.kernel = {.warmsUp = true}});
    OrvaneApp orvane(core);

    ending.watch([&] { orvane.quit(); });
    return QApplication::exec();
}

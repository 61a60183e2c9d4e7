// Starts Orvane: builds the ports, the kernel and the windows.
#include "app/OrvaneApp.h"
#include "app/SoleInstance.h"
#include "base/Files.h"
#include "foundation/BuildIdentifier.h"
#include "foundation/L10n.h"
#include "foundation/OrvaneLog.h"
#include "platform/linux/DesktopScale.h"
#include "platform/linux/EndingSignals.h"
#include "platform/linux/FileSecrets.h"
#include "platform/linux/LinuxPlatform.h"
#include "platform/linux/SecretServiceSecrets.h"
#include "platform/linux/XServer.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QMessageBox>
#include <QPushButton>
#include <QSessionManager>
#include <QTemporaryDir>

#include <cstdio>
#include <unistd.h>

using namespace orvane;

static int refuse(const QString& reason) {
    std::fprintf(stderr, "%s\n", qPrintable(reason));
    return 1;
}

// Most people start Orvane from a menu and see no terminal.
static int refuseInWindow(L10n::Key reason, const OrvanePaths& paths) {
    auto language = LanguageMode::stored(Settings(paths.settingsFile));
    auto text = L10n::format(reason, language, {paths.dataRoot});
    QMessageBox::information(nullptr, "Orvane", text);
    return refuse(text);
}

static bool wantsToStartAnew(const OrvanePaths& paths) {
    auto text = [language = LanguageMode::stored(Settings(paths.settingsFile))](L10n::Key key) {
        return L10n::text(key, language);
    };
    QMessageBox question(QMessageBox::Question, "Orvane", text(L10n::Key::notAnswering));
    auto* yes = question.addButton(text(L10n::Key::startAnew), QMessageBox::AcceptRole);
    question.addButton(text(L10n::Key::noticeLater), QMessageBox::RejectRole);
    question.setDefaultButton(yes);
    question.exec();
    return question.clickedButton() == yes;
}

int main(int argc, char** argv) {
    OrvaneLog::takeQtMessages();
    EndingSignals ending(5);
    // Only on an X server can the island choose its place on the screen.
    bool prefersX = qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM");
    bool setsScale = false;
    if (prefersX) {
        XServer server;
        if (!server.isConnected()) {
            return refuse(
                "Orvane needs a desktop. Start it from an X11 session, or a Wayland one with XWayland.");
        }
        qputenv("QT_QPA_PLATFORM", "xcb");
        setsScale = qEnvironmentVariableIsEmpty("QT_SCALE_FACTOR")
                    && qEnvironmentVariableIsEmpty("QT_SCREEN_SCALE_FACTORS")
                    && qgetenv("XDG_SESSION_TYPE") != "wayland";
        if (setsScale) qputenv("QT_SCALE_FACTOR", QByteArray::number(scaleUnknownToQt(server)));
    }
    // Wayland desktops name the input method for X apps only in XMODIFIERS ("@im=fcitx"), which Qt does not read.
    auto inputMethod = qgetenv("XMODIFIERS").replace("@im=", "");
    bool namesIt = prefersX && !inputMethod.isEmpty() && inputMethod != "none"
                   && qEnvironmentVariableIsEmpty("QT_IM_MODULE")
                   && qEnvironmentVariableIsEmpty("QT_IM_MODULES");
    if (namesIt) qputenv("QT_IM_MODULE", inputMethod);
    QApplication application(argc, argv);
    // The apps that Orvane opens must not inherit these.
    if (prefersX) qunsetenv("QT_QPA_PLATFORM");
    if (namesIt) qunsetenv("QT_IM_MODULE");
    if (setsScale) qunsetenv("QT_SCALE_FACTOR");
    QApplication::setApplicationName("Orvane");
    QApplication::setDesktopFileName("com.orvane.os");
    QApplication::setQuitOnLastWindowClosed(false);
    // A desktop that restores its last session would start a second Orvane beside the one that starts with every session,
    // and would mix up the places of its windows.
    auto isNotRestored = [](QSessionManager& session) {
        session.setRestartHint(QSessionManager::RestartNever);
    };
    QObject::connect(&application, &QGuiApplication::saveStateRequest, isNotRestored);
    QObject::connect(&application, &QGuiApplication::commitDataRequest, isNotRestored);
    QCommandLineParser parser;
    parser.addHelpOption();
    parser.addOptions({{"settings", "Open the settings."},
                       {"model", "Run this GGUF file in place of the chosen model, to try it.", "file"}});
    parser.process(application);
    using Wish = SoleInstance::Wish;
    Wish wish = parser.isSet("settings") ? Wish::settings : Wish::chat;
    auto paths = OrvanePaths::standard(buildIdentifier());
    SoleInstance instance(wish);
    if (instance.isStuck() && wantsToStartAnew(paths)) instance.takeItsPlace();
    auto model = parser.value("model");
    if (!instance.isFirst())
        return model.isEmpty() ? 0 : refuse("Orvane is running already. Quit it first to try another model.");

    try {
        Files::makeFolder(paths.dataRoot);
    } catch (const Error&) {
        // Without its folder, Orvane would seem new and forget everything.
        return refuseInWindow(L10n::Key::noDataFolder, paths);
    }
    OrvaneCore::Options options{.kernel = {.warmsUp = true}, .patience = 10s};
    QTemporaryDir modelCache;
    SystemClock clock;
    SecretServiceSecrets keychain;
    FileSecrets secrets(paths.secretsFolder);
    LinuxPlatform platform(clock, keychain);
    std::optional<OrvaneCore> core;
    try {
        if (!model.isEmpty()) options.useModel(model, modelCache.path());
        core.emplace(clock, platform.ports(), secrets, std::move(options));
    } catch (const FolderInUse&) {
        // The other Orvane runs in a session with its own bus.
        return refuseInWindow(L10n::Key::runsElsewhere, paths);
    } catch (const Error& error) {
        return refuse(error.description);
    }
    OrvaneApp orvane(*core);
    instance.onActivated = [&](Wish wish) {
        return wish == Wish::settings ? orvane.openSettings() : orvane.openChat();
    };
    if (wish == Wish::settings) orvane.openSettings();

    ending.watch([&] { orvane.quit(); });
    // Qt calls `exit` when the display is gone. No destructor may then run, because other threads still use the objects.
    on_exit([](int status, void*) { _exit(status); }, nullptr);
    // Everything is saved by then. A model that is still being loaded or checked is not worth waiting for.
    QObject::connect(&application, &QCoreApplication::aboutToQuit, [] { alarm(1); });
    return QApplication::exec();
}

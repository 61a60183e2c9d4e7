#include "desktop/RealDesktop.h"

#include "base/Files.h"
#include "support/Await.h"

#include <QDBusConnection>
#include <QDir>
#include <QFileInfo>

#include <csignal>

#include <sys/prctl.h>

namespace orvane {

// A session bus that starts this computer's services, except the desktop portal, which the test plays.
static QString busSettings(const TemporaryFolder& folder, const QString& address) {
    Files::makeFolder(folder.path("run/services"));
    QDir services("/usr/share/dbus-1/services");
    for (const auto& file : services.entryList(QDir::Files)) {
        if (!file.contains("portal"))
            QFile::link(services.filePath(file), folder.path("run/services/" + file));
    }
    Files::write(folder.path("run/bus.conf"),
                 ("<busconfig><type>session</type><listen>" + address + "</listen><servicedir>"
                  + folder.path("run/services")
                  + "</servicedir><policy context=\"default\"><allow send_destination=\"*\"/>"
                    "<allow eavesdrop=\"true\"/><allow own=\"*\"/></policy></busconfig>")
                     .toUtf8());
    return folder.path("run/bus.conf");
}

RealDesktop::RealDesktop() {
    Files::makeFolder(home());
    Files::makeFolder(m_folder.path("run"));
    qputenv("HOME", home().toUtf8());
    for (auto name :
         {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME", "XDG_SESSION_TYPE"})
        qunsetenv(name);
    qputenv("XDG_RUNTIME_DIR", m_folder.path("run").toUtf8());
    qputenv("LANGUAGE", "C");

    auto& server =
        start("Xvfb", {"-displayfd", "1", "-screen", "0", "1280x800x24", "-nolisten", "tcp", "-noreset"});
    qputenv("DISPLAY", ":" + firstLine(server).toUtf8());
    auto address = "unix:path=" + m_folder.path("run/bus");
    auto bus = firstLine(start("dbus-daemon", {"--config-file=" + busSettings(m_folder, address),
                                               "--print-address", "--nofork"}))
                   .toUtf8();
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus);
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", bus);

    // The window manager announces itself long before it handles windows. A window that opens in between gets no focus.
    auto ready = m_folder.path("run/window-manager");
    start("openbox", {"--startup", "touch " + ready});
    if (!runUntil([&] { return QFileInfo::exists(ready); })) throw Error("The window manager did not start");

    start("pulseaudio", {"-n", "--daemonize=no", "--exit-idle-time=-1", "--load=module-native-protocol-unix",
                         "--load=module-null-sink sink_name=speaker"});
    if (!runUntil([this] { return QFileInfo::exists(m_folder.path("run/pulse/native")); }))
        throw Error("The sound server did not start");
}

RealDesktop::~RealDesktop() {
    // Stops the last program first, so that none complains about a missing server.
    while (!m_processes.empty()) {
        m_processes.back()->kill();
        m_processes.back()->waitForFinished();
        m_processes.pop_back();
    }
    // A call on a connection that is breaking would end the process.
    runUntil([] { return !QDBusConnection::systemBus().isConnected(); });
}

QProcess& RealDesktop::start(const QString& program, const QStringList& arguments) {
    auto& process = *m_processes.emplace_back(std::make_unique<QProcess>());
    process.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
    process.setStandardErrorFile(QProcess::nullDevice());
    process.start(program, arguments);
    if (!process.waitForStarted()) throw Error("Could not start " + program + ": " + process.errorString());
    return process;
}

QString RealDesktop::run(const QString& program, const QStringList& arguments) {
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished(-1);
    return QString::fromUtf8(process.readAllStandardOutput()).trimmed();
}

QString RealDesktop::firstLine(QProcess& process) {
    while (!process.canReadLine()) {
        if (!process.waitForReadyRead(120'000)) throw Error(process.program() + " did not start");
    }
    return QString::fromUtf8(process.readLine()).trimmed();
}

} // namespace orvane

#include "platform/linux/wayland/Portal.h"

#include "base/Clock.h"
#include "base/Files.h"
#include "platform/linux/Bus.h"
#include "platform/linux/KeyGroup.h"
#include "platform/linux/LinuxLoginItem.h"

#include <QCoreApplication>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QDir>
#include <QPointer>
#include <QStandardPaths>
#include <QTimer>

namespace orvane {

static constexpr auto service = "org.freedesktop.portal.Desktop";
static constexpr auto path = "/org/freedesktop/portal/desktop";
// A connection of its own, since an app must register before any other call on its connection.
static constexpr auto busName = "orvane-portal";
static const QString identity = "com.orvane.os";

// Each desktop has its own back end, such as "…gnome".
static const QString helpers = "org.freedesktop.impl.portal.desktop.";

static QStringList desktops() { return qEnvironmentVariable("XDG_CURRENT_DESKTOP").toLower().split(':'); }

static QString interface(const QString& portal) { return "org.freedesktop.portal." + portal; }

Portal::Portal()
    : m_bus(QDBusConnection::connectToBus(QDBusConnection::SessionBus, busName)),
      m_watcher(service, m_bus, QDBusServiceWatcher::WatchForOwnerChange),
      m_helpers(helpers.chopped(1) + "*", m_bus, QDBusServiceWatcher::WatchForUnregistration) {
    m_bus.connect(service, "", interface("Request"), "Response", this,
                  SLOT(answered(uint, QVariantMap, QDBusMessage)));
    m_bus.connect(service, "", interface("Session"), "Closed", this, SLOT(sessionClosed(QDBusMessage)));
    connect(&m_watcher, &QDBusServiceWatcher::serviceOwnerChanged, this,
            [this](const QString&, const QString& old, const QString&) { ownerChanged(!old.isEmpty()); });
    // The sessions of a back end end with it, and no other signal reports that. GTK's back end has no sessions.
    connect(&m_helpers, &QDBusServiceWatcher::serviceUnregistered, this, [this](const QString& helper) {
        if (!helper.endsWith(".gtk")) loseSessions();
    });
    spawn(introduce(), "Telling the desktop who we are");
}

Portal::~Portal() {
    for (const auto& one : m_early) one.fail(std::make_exception_ptr(Cancelled()));
    for (const auto& [request, answer] : m_waiting) answer.fail(std::make_exception_ptr(Cancelled()));
    QDBusConnection::disconnectFromBus(busName);
}

// The first call starts the portal, which is slow on a computer that has just been turned on.
static Task<bool> begins(QDBusConnection bus, Bus::Object object, QString method, QVariantList arguments) {
    try {
        co_await Bus::ask(bus, object, method, arguments, 20s);
        co_return true;
    } catch (const Error&) {
        co_return false;
    }
}

// A desktop knows an app by its desktop file, as long as the program named there exists. A build that was never installed has
// no such file, or that of an earlier build. Returns true when it wrote a new file.
static bool writeDesktopFile() {
    auto name = identity + ".desktop";
    auto file = QStandardPaths::locate(QStandardPaths::ApplicationsLocation, name);
    if (!file.isEmpty()) {
        auto program = KeyGroup(Files::read(file).value_or(QByteArray()), "Desktop Entry").value("TryExec");
        if (program.isEmpty() || !QStandardPaths::findExecutable(program).isEmpty()) return false;
    }
    try {
        Files::write(QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation) + "/" + name,
                     LinuxLoginItem::entry(QCoreApplication::applicationFilePath()));
        return true;
    } catch (const Error&) {
        // The desktop gives less to an unknown app.
        return false;
    }
}

void Portal::ownerChanged(bool hasEnded) {
    m_hasNewOwner = true;
    bool wasIntroduced = m_isIntroduced;
    if (hasEnded) {
        m_isIntroduced = false;
        // The desktop's back end keeps these sessions open, and would give what they hold to nobody else.
        for (const auto& session : m_sessions) {
            auto close = QDBusMessage::createMethodCall(helpers + desktops().last(), session,
                                                        "org.freedesktop.impl.portal.Session", "Close");
            close.setAutoStartService(false);
            m_bus.send(close);
        }
        loseSessions();
    }
    if (!wasIntroduced) return;
    // Waits longer each time, in case our own request is what crashes the portals.
    auto pause =
        hasEnded ? std::exchange(m_pause, std::min<std::chrono::milliseconds>(2 * m_pause, 30s)) : 0ms;
    QTimer::singleShot(pause, this, [this] { spawn(introduce(), "Telling the desktop who we are again"); });
}

void Portal::loseSessions() {
    for (const auto& [request, answer] : std::exchange(m_waiting, {}))
        answer.fail(std::make_exception_ptr(Error("The desktop's portals have ended.")));
    for (const auto& session : std::exchange(m_sessions, {})) Q_EMIT closed(session);
}

// Registers Orvane with the portals. Older desktops identify apps by themselves.
Task<> Portal::introduce() {
    // The portals may notice a new file only a moment later.
    int tests = writeDesktopFile() ? 20 : 1;
    QPointer<Portal> self(this);
    Bus::Object registry{service, path, "org.freedesktop.host.portal.Registry"};
    QVariantList name{identity, QVariantMap()};
    bool isKnown = false;
    do {
        m_hasNewOwner = false;
        // A second registration is refused, so the first success counts.
        bool isTaken = co_await begins(m_bus, registry, "Register", name);
        if (!self) co_return;
        isKnown = isKnown || isTaken;
        if (isKnown || --tests == 0) continue;
        Completion<> pause;
        QTimer::singleShot(100ms, [pause] { pause.finish(); });
        co_await outcome(pause);
        if (!self) co_return;
    } while (m_hasNewOwner || (!isKnown && tests > 0));
    m_isIntroduced = true;
    for (const auto& one : std::exchange(m_early, {})) one.finish();
    Q_EMIT begun();
}

Task<Portal::Answer> Portal::request(QString portal, QString method, QVariantList arguments,
                                     QVariantMap options, std::chrono::milliseconds patience) {
    QPointer<Portal> self(this);
    if (!m_isIntroduced) co_await outcome(m_early.emplace_back());
    if (!self) co_return std::nullopt;

    // The answer may come before the call returns, so its path must be known beforehand.
    auto token = "orvane" + QString::number(++m_count);
    auto request =
        QString(path) + "/request/" + m_bus.baseService().sliced(1).replace('.', '_') + "/" + token;
    Completion<Answer> answer;
    m_waiting.emplace(request, answer);
    options["handle_token"] = token;
    arguments.append(options);
    Bus::Object object{service, path, interface(portal)};
    bool begun = co_await begins(m_bus, object, method, arguments);
    if (!self) co_return std::nullopt;
    if (!begun) {
        m_waiting.erase(request);
        co_return std::nullopt;
    }
    QTimer::singleShot(patience, this, [answer] { answer.finish(std::nullopt); });
    co_return co_await outcome(answer);
}

void Portal::answered(uint response, const QVariantMap& results, const QDBusMessage& signal) {
    auto waiting = m_waiting.extract(signal.path());
    constexpr uint done = 0, refused = 1;
    if (waiting.empty()) return;
    if (response > refused) {
        waiting.mapped().fail(std::make_exception_ptr(Error("The desktop could not do it.")));
    } else {
        waiting.mapped().finish(response == done ? Answer(results) : std::nullopt);
    }
}

Task<QString> Portal::begin(QString portal) {
    QPointer<Portal> self(this);
    QVariantMap options{{"session_handle_token", "orvane" + QString::number(++m_count)}};
    auto answer = co_await request(portal, "CreateSession", {}, options);
    auto session = answer ? answer->value("session_handle").toString() : QString();
    if (self && !session.isEmpty()) m_sessions.insert(session);
    co_return session;
}

void Portal::end(const QString& session) {
    m_sessions.erase(session);
    m_bus.send(QDBusMessage::createMethodCall(service, session, interface("Session"), "Close"));
}

void Portal::sessionClosed(const QDBusMessage& signal) {
    if (m_sessions.erase(signal.path()) > 0) Q_EMIT closed(signal.path());
}

void Portal::tell(const QString& portal, const QString& method, const QVariantList& arguments) const {
    auto message = QDBusMessage::createMethodCall(service, path, interface(portal), method);
    message.setArguments(arguments);
    constexpr int longest = 1000;
    m_bus.call(message, QDBus::Block, longest);
}

Task<uint> Portal::version(QString portal) {
    QPointer<Portal> self(this);
    if (!m_isIntroduced) co_await outcome(m_early.emplace_back());
    if (!self) co_return 0u;
    Bus::Object object{service, path, interface(portal)};
    auto version = co_await Bus::property(m_bus, object, "version");
    co_return version.toUInt();
}

Task<Descriptor> Portal::openSocket(QString portal, QString method, QString session) {
    Bus::Object object{service, path, interface(portal)};
    QVariantList arguments{Portal::session(session), QVariantMap()};
    auto answer = co_await Bus::ask(m_bus, object, method, arguments, 5s);
    // Qt closes its own descriptor with the answer.
    co_return Descriptor(::dup(answer.value(0).value<QDBusUnixFileDescriptor>().fileDescriptor()));
}

Task<> Portal::forgetAnswer(QString question) {
    static const QString store = "org.freedesktop.impl.portal.PermissionStore";
    QPointer<Portal> self(this);
    Bus::Object answers{store, "/" + QString(store).replace('.', '/'), store};
    // Older desktops store the answer without the app's name.
    for (const auto& app : {identity, QString()}) {
        if (!self) co_return;
        QVariantList answer{question, question, app};
        co_await Bus::call(m_bus, answers, "DeletePermission", answer);
    }
}

bool Portal::exists(const QString& portal) {
    const auto ours = desktops();
    for (const auto& folder :
         QStandardPaths::locateAll(QStandardPaths::GenericDataLocation, "xdg-desktop-portal/portals",
                                   QStandardPaths::LocateDirectory)) {
        for (const auto& file : QDir(folder).entryInfoList({"*.portal"}, QDir::Files)) {
            KeyGroup facts(Files::read(file.filePath()).value_or(QByteArray()), "portal");
            if (!facts.value("Interfaces").split(';').contains("org.freedesktop.impl.portal." + portal))
                continue;
            for (const auto& desktop : facts.value("UseIn").toLower().split(';')) {
                if (ours.contains(desktop)) return true;
            }
        }
    }
    return false;
}

bool Portal::listen(const QString& portal, const char* signal, QObject* receiver, const char* slot) {
    return m_bus.connect(service, path, interface(portal), signal, receiver, slot);
}

} // namespace orvane

// The desktop's portals: what a Wayland session gives to an app once the person agrees. Each has a name ("RemoteDesktop")
// and answers later, perhaps after a dialog. Main thread, but for `tell`.
//
//     auto session = co_await portal.begin("RemoteDesktop");
//     auto answer = co_await portal.request("RemoteDesktop", "Start", {session, ""});
//     if (!answer) …                                       // the person said no, or the desktop has no such portal
//
// What a desktop could not do though nobody said no is thrown, as an Error.
#pragma once

#include "base/Descriptor.h"
#include "base/Task.h"

#include <QDBusConnection>
#include <QDBusObjectPath>
#include <QDBusServiceWatcher>
#include <QObject>

#include <chrono>
#include <map>
#include <set>

namespace orvane {

class Portal : public QObject {
    Q_OBJECT

public:
    Portal();
    ~Portal() override;

    using Answer = std::optional<QVariantMap>;
    // A method whose last argument is a map of options, which are given apart.
    Task<Answer> request(QString portal, QString method, QVariantList arguments, QVariantMap options = {},
                         std::chrono::milliseconds patience = std::chrono::minutes(5));
    // Something that lasts until it is closed, or Orvane ends. Empty when the desktop has no such portal.
    Task<QString> begin(QString portal);
    void end(const QString& session);

    // Returns once it has arrived: of calls that follow each other at once a portal may take the second first. Any thread.
    void tell(const QString& portal, const QString& method, const QVariantList& arguments) const;
    // What a portal can do depends on it; 0 where there is none.
    Task<uint> version(QString portal);
    // For a method that opens a socket for the session. Throws an Error.
    Task<Descriptor> openSocket(QString portal, QString method, QString session);
    // The desktop remembers what the person answered, and would never ask again.
    Task<> forgetAnswer(QString question);
    // Whether this desktop has it, as its own files say.
    static bool exists(const QString& portal);

    // "Activated" and others: a signal of a portal arrives at a slot.
    bool listen(const QString& portal, const char* signal, QObject* receiver, const char* slot);

    static QVariant session(const QString& path) { return QVariant::fromValue(QDBusObjectPath(path)); }

Q_SIGNALS:
    // By the desktop or the person, not by us. So do all when the portals end.
    void closed(const QString& session);
    // The portals know Orvane, and nothing of what was before: they may begin long after it, and end and come back.
    void begun();

private Q_SLOTS:
    void answered(uint response, const QVariantMap& results, const QDBusMessage& signal);
    void sessionClosed(const QDBusMessage& signal);

private:
    void ownerChanged(bool hasEnded);
    void loseSessions();
    Task<> introduce();

    QDBusConnection m_bus;
    // The portals, and the programs of each desktop that do the work for them.
    QDBusServiceWatcher m_watcher, m_helpers;
    bool m_isIntroduced = false, m_hasNewOwner = false;
    // Before they are started again, longer each time.
    std::chrono::milliseconds m_pause{500};
    // Requests that wait until Orvane is known.
    std::vector<Completion<>> m_early;
    // By the path of the request.
    std::map<QString, Completion<Answer>> m_waiting;
    std::set<QString> m_sessions;
    int m_count = 0;
};

} // namespace orvane

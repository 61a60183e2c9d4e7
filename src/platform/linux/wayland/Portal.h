// The desktop's portals give a Wayland app what the person must agree to. Each has a name ("RemoteDesktop") and answers
// later, perhaps after a dialog. Main thread, except for `tell`.
//
//     auto session = co_await portal.begin("RemoteDesktop");
//     auto answer = co_await portal.request("RemoteDesktop", "Start", {session, ""});
//     if (!answer) …                                       // the person said no, or the desktop has no such portal
//
// Throws an Error when the desktop fails although nobody refused.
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
    // Calls a method whose last argument is a map of options, given separately here.
    Task<Answer> request(QString portal, QString method, QVariantList arguments, QVariantMap options = {},
                         std::chrono::milliseconds patience = std::chrono::minutes(5));
    // Opens a session, which lasts until it is closed or Orvane ends. Empty when the desktop has no such portal.
    Task<QString> begin(QString portal);
    void end(const QString& session);

    // Returns once the message has arrived: a portal may swap two calls in quick succession. Any thread.
    void tell(const QString& portal, const QString& method, const QVariantList& arguments) const;
    // 0 when there is no such portal.
    Task<uint> version(QString portal);
    // Calls a method that opens a socket for the session. Throws an Error.
    Task<Descriptor> openSocket(QString portal, QString method, QString session);
    // Deletes the person's remembered answer, so that the desktop asks again.
    Task<> forgetAnswer(QString question);
    // Whether this desktop has the portal, according to the desktop's own files.
    static bool exists(const QString& portal);

    // Connects a signal of a portal, such as "Activated", to a slot.
    bool listen(const QString& portal, const char* signal, QObject* receiver, const char* slot);

    static QVariant session(const QString& path) { return QVariant::fromValue(QDBusObjectPath(path)); }

Q_SIGNALS:
    // Closed by the desktop or the person, not by us. When the portals end, all sessions close.
    void closed(const QString& session);
    // The portals know Orvane, but no earlier session. Sent at each of their starts, which may come long after Orvane's.
    void begun();

private Q_SLOTS:
    void answered(uint response, const QVariantMap& results, const QDBusMessage& signal);
    void sessionClosed(const QDBusMessage& signal);

private:
    void ownerChanged(bool hasEnded);
    void loseSessions();
    Task<> introduce();

    QDBusConnection m_bus;
    // The portals, and the desktops' back ends for them.
    QDBusServiceWatcher m_watcher, m_helpers;
    bool m_isIntroduced = false, m_hasNewOwner = false;
    // The pause before the next registration, longer after each end of the portals.
    std::chrono::milliseconds m_pause{500};
    // Requests that wait for the registration.
    std::vector<Completion<>> m_early;
    // By the path of the request.
    std::map<QString, Completion<Answer>> m_waiting;
    std::set<QString> m_sessions;
    int m_count = 0;
};

} // namespace orvane

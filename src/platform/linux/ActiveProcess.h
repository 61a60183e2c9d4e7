// Which process has the keyboard in a Wayland session, where no window manager tells it: apps say it themselves, on the
// accessibility bus. Main thread.
#pragma once

#include "base/Observable.h"
#include "base/Task.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QObject>
#include <QPointer>

namespace orvane {

class ActiveProcess : public QObject {
    Q_OBJECT

public:
    // Asks nobody in a session of another kind.
    ActiveProcess();
    ~ActiveProcess() override;

    // 0 while it is not known.
    const Observable<int>& pid() const { return m_pid; }

private Q_SLOTS:
    void windowActivated(const QDBusMessage& signal);

private:
    Task<> listen();
    Task<> findProcess(QString app);

    static constexpr auto busName = "orvane-active";
    Observable<int> m_pid;
    QString m_latest;
};

} // namespace orvane

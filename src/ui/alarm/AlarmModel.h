// The alarm that rings, as its window shows it. Main thread.
//
//     alarm.onStop = [&] { alarms.stop(); };
//     alarm.show(ringing, AppLanguage::vi);
#pragma once

#include "base/Clock.h"
#include "calendar/AlarmClock.h"
#include "foundation/AppLanguage.h"

#include <QObject>
#include <QtQml/qqmlregistration.h>

namespace orvane {

class AlarmModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

    Q_PROPERTY(bool open READ isOpen NOTIFY changed)
    // "06:30".
    Q_PROPERTY(QString time READ time NOTIFY changed)
    // The alarm's purpose; "Alarm" without a label.
    Q_PROPERTY(QString label READ label NOTIFY changed)

public:
    explicit AlarmModel(const Clock& clock) : m_clock(clock) {}

    std::function<void()> onStop, onSnooze;

    // Replaces the alarm that is shown, if any.
    void show(AlarmClock::Alarm alarm, AppLanguage language);
    void close();

    bool isOpen() const { return m_alarm.has_value(); }
    QString time() const;
    QString label() const;
    // For screen readers: "Alarm: gym".
    QString announcement() const;

    Q_INVOKABLE void stop() {
        if (onStop) onStop();
    }
    Q_INVOKABLE void snooze() {
        if (onSnooze) onSnooze();
    }

Q_SIGNALS:
    void changed();

private:
    const Clock& m_clock;
    std::optional<AlarmClock::Alarm> m_alarm;
    AppLanguage m_language = AppLanguage::en;
};

} // namespace orvane

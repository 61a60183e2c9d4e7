// The person's alarms, kept in alarms.json. They ring while Orvane runs. An alarm that the computer slept through, or
// that a crash cut off, rings as soon as it can. Main thread.
//
//     auto [alarm, isNew] = alarms.set(sixOClock, "gym");
//     auto watching = alarms.ringing().observe([](auto& alarm) { … });
//     alarms.begin();
#pragma once

#include "base/Clock.h"
#include "base/Observable.h"
#include "platform/Platform.h"

#include <QUuid>

namespace orvane {

class AlarmClock {
public:
    struct Alarm {
        QUuid id;
        QDateTime at;
        // As the caller gave it; may be empty.
        QString label;
        qint64 snoozed = 0;
        // It could not ring in time, and the person was told.
        bool missed = false;
        bool operator==(const Alarm&) const = default;
    };

    // Reads the file. A damaged one is set aside, its good alarms kept.
    AlarmClock(QString file, Platform computer, Clock& clock);

    // Alarms ring from now on.
    void begin();
    // Still to ring, the earliest first.
    const Observable<std::vector<Alarm>>& alarms() const { return m_alarms; }
    const Observable<std::optional<Alarm>>& ringing() const { return m_ringing; }
    // Sent for an alarm that is over an hour late: it does not ring.
    Signal<Alarm> missed;

    // Both end the ringing; it also ends by itself after ten minutes. Without an alarm that rings they do nothing.
    void stop();
    void snooze();
    // The person's reply to a ringing alarm: "dừng lại", "snooze 5 minutes". Nothing for any other text.
    enum class Reply { snooze, stop };
    static std::optional<Reply> reply(const QString& text);

    struct Set {
        Alarm alarm;
        // False if the same alarm existed already.
        bool isNew;
    };
    // The new alarm replaces the given ones. `set` and `cancel` throw an Error and change nothing if storing fails.
    Set set(const QDateTime& at, const QString& label, const std::vector<Alarm>& inPlaceOf = {});
    void cancel(const std::vector<Alarm>& alarms);

    struct Wanted {
        // The whole id, or at least its first six characters. With an id, the other fields do not count.
        QString id;
        // Within a minute.
        std::optional<QDateTime> at;
        QString label;
    };
    // Includes the ringing alarm. Empty when no field is given.
    std::vector<Alarm> matching(const Wanted& wanted) const;
    // "Báo thức: uống thuốc" is "uong thuoc".
    static QString normalizedLabel(const QString& label);

    static QString idText(const Alarm& alarm);

    // For the end of Orvane: nothing rings any more. A ringing alarm stays in the file and rings again at the next start.
    void end();
    // The same after all data was erased: nothing is written any more.
    void forgetAll();

private:
    void tick();
    void sortOutMissed();
    void scheduleNext();
    void ring(const Alarm& alarm);
    void countDown();
    void quiet(std::vector<Alarm> waiting);

    std::vector<Alarm> without(const std::vector<Alarm>& alarms) const;
    void change(std::vector<Alarm> waiting);
    // Includes the missed alarms, and the ringing one until the person has answered it.
    void save(std::vector<Alarm> waiting) const;
    // The same, but a failure is only logged.
    void keep(std::vector<Alarm> waiting);

    QString m_file;
    class AlertSounds& m_sounds;
    class Power& m_power;
    Clock& m_clock;
    enum class Phase { notBegun, running, over };
    Phase m_phase = Phase::notBegun;
    Observable<std::vector<Alarm>> m_alarms;
    // Each is kept for a day, because the clock may have been wrong.
    std::vector<Alarm> m_missed;
    Observable<std::optional<Alarm>> m_ringing;
    int m_minutesLeft = 0;
    Subscription m_timer, m_sound, m_waking;
};

} // namespace orvane

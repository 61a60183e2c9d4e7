// The alarms that the person asked for. Kept in alarms.json; they ring while Orvane runs, and one that the computer slept
// through, or that a crash cut off, rings as soon as it can. Main thread.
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
        // How many times.
        qint64 snoozed = 0;
        // It could not ring in time, and the person was told.
        bool missed = false;
        bool operator==(const Alarm&) const = default;
    };

    // Reads the file. A damaged one is set aside, its good alarms kept.
    AlarmClock(QString file, Platform computer, Clock& clock);

    // From now on they ring.
    void begin();
    // Still to ring, the earliest first.
    const Observable<std::vector<Alarm>>& alarms() const { return m_alarms; }
    const Observable<std::optional<Alarm>>& ringing() const { return m_ringing; }
    // Too late by more than an hour: it does not ring.
    Signal<Alarm> missed;

    // Both end the ringing; it also ends by itself after ten minutes. Without an alarm that rings they do nothing.
    void stop();
    void snooze();
    // What the person says to an alarm that rings: "dừng lại", "snooze 5 minutes". Nothing for everything else.
    enum class Reply { snooze, stop };
    static std::optional<Reply> reply(const QString& text);

    struct Set {
        Alarm alarm;
        // False: there was the same already.
        bool isNew;
    };
    // In place of others, if any. These throw an Error when it could not be stored, and nothing has then changed.
    Set set(const QDateTime& at, const QString& label, const std::vector<Alarm>& inPlaceOf = {});
    void cancel(const std::vector<Alarm>& alarms);

    struct Wanted {
        // Whole, or its first six characters and more. With one, the rest does not count.
        QString id;
        // Within a minute.
        std::optional<QDateTime> at;
        QString label;
    };
    // The one that rings too. None when nothing is given.
    std::vector<Alarm> matching(const Wanted& wanted) const;
    // "Báo thức: uống thuốc" is "uong thuoc".
    static QString normalizedLabel(const QString& label);

    static QString idText(const Alarm& alarm);

    // Orvane quits: nothing rings any more. What rang is in the file, and rings again at the next start.
    void end();
    // The same after everything was erased. Nothing is written any more.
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
    // With the one that rings, which stays in the file until the person has answered it, and with those that were missed.
    void save(std::vector<Alarm> waiting) const;
    // The same where nobody is told that it failed.
    void keep(std::vector<Alarm> waiting);

    QString m_file;
    class AlertSounds& m_sounds;
    class Power& m_power;
    Clock& m_clock;
    enum class Phase { notBegun, running, over };
    Phase m_phase = Phase::notBegun;
    Observable<std::vector<Alarm>> m_alarms;
    // Each for a day, in which the clock may turn out to have been wrong.
    std::vector<Alarm> m_missed;
    Observable<std::optional<Alarm>> m_ringing;
    int m_minutesLeft = 0;
    Subscription m_timer, m_sound, m_waking;
};

} // namespace orvane

// A question to the person that does not stay open for ever: how long it still does, as the ring in its corner shows it.
// It does nothing when the time is over; whoever asks does. Main thread.
#pragma once

#include "base/Clock.h"
#include "foundation/AppLanguage.h"

#include <QObject>
#include <QtQml/qqmlregistration.h>

namespace orvane {

class TimedQuestion : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(int secondsLeft READ secondsLeft NOTIFY ticked)
    // From 1 down to 0.
    Q_PROPERTY(double fractionLeft READ fractionLeft NOTIFY ticked)
    Q_PROPERTY(QString expiresIn READ expiresIn NOTIFY ticked)

public:
    int secondsLeft() const;
    double fractionLeft() const;
    QString expiresIn() const;

Q_SIGNALS:
    void ticked();

protected:
    explicit TimedQuestion(Clock& clock) : m_clock(clock) {}

    // From now on; in place of the countdown that runs.
    void countDown(Duration time, AppLanguage language);
    void endCountdown() { m_ticker.end(); }
    AppLanguage language() const { return m_language; }

    Clock& m_clock;

private:
    void tick();
    Duration left() const { return std::max(m_end - m_clock.steady(), Duration(0)); }

    AppLanguage m_language = AppLanguage::en;
    Duration m_total{0}, m_end{0};
    Subscription m_ticker;
};

} // namespace orvane

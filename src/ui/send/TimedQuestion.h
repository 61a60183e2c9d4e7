// A question to the person with a time limit. Its owner must end it when the time is over. Main thread.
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

    // Starts a countdown, in place of the one that runs.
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

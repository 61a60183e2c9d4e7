/*
 * Drives the running tickers from one shared timer. Starting a ticker adds it to the list and
 * stopping or destroying it takes it out; the timer runs only while the list has entries. A beat
 * reads the clock once and hands that time to the tickers.
 */
#include "ui/theme/Ticker.h"

#include <QBasicTimer>
#include <QDateTime>

#include <algorithm>
#include <vector>

namespace orvane {

class Beat : public QObject {
public:
    static Beat& shared() {
        static Beat beat;
        return beat;
    }

    void add(Ticker* ticker) {
        m_tickers.push_back(ticker);
        // Gives the time at once, not only at the first beat.
        ticker->tick(now());
        // 34 ms make about 29 beats a second.
        if (!m_timer.isActive()) m_timer.start(34, Qt::PreciseTimer, this);
    }

    void remove(Ticker* ticker) {
        std::erase(m_tickers, ticker);
        if (m_tickers.empty()) m_timer.stop();
    }

protected:
    void timerEvent(QTimerEvent*) override {
        double time = now();
        // A copy, because a tick can end other tickers.
        for (Ticker* ticker : std::vector(m_tickers)) {
            // A removed ticker may already be deleted, so its pointer is only compared.
            if (std::find(m_tickers.begin(), m_tickers.end(), ticker) != m_tickers.end()) ticker->tick(time);
        }
    }

private:
    static double now() {
        static const qint64 start = QDateTime(QDate(2001, 1, 1), QTime(0, 0), Qt::UTC).toMSecsSinceEpoch();
        return (QDateTime::currentMSecsSinceEpoch() - start) / 1000.0;
    }

    std::vector<Ticker*> m_tickers;
    QBasicTimer m_timer;
};

Ticker::~Ticker() {
    // The list holds plain pointers.
    if (m_running) Beat::shared().remove(this);
}

void Ticker::setRunning(bool running) {
    // Starting twice would list the ticker twice.
    if (std::exchange(m_running, running) == running) return;
    if (running) {
        Beat::shared().add(this);
    } else {
        Beat::shared().remove(this);
        tick(0);
    }
    Q_EMIT runningChanged();
}

void Ticker::tick(double time) {
    m_time = time;
    Q_EMIT ticked();
}

} // namespace orvane

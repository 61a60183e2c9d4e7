// The clock for endless animations: the glow, the rings, the waves. All tickers share one beat of at most 30 a second, so
// that one redraw serves them all and their phases agree. The beat stops when no ticker runs.
//
//     Ticker { id: ticker; running: root.visible && !OrvaneTheme.reduceMotion }
//     rotation: ticker.time / 0.9 % 1 * 360
#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

namespace orvane {

class Ticker : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool running READ isRunning WRITE setRunning NOTIFY runningChanged)
    // Seconds since 1 January 2001 by the wall clock; 0 while it does not run.
    Q_PROPERTY(double time READ time NOTIFY ticked)

public:
    using QObject::QObject;
    ~Ticker() override;

    bool isRunning() const { return m_running; }
    void setRunning(bool running);
    double time() const { return m_time; }

Q_SIGNALS:
    void runningChanged();
    void ticked();

private:
    friend class Beat;
    void tick(double time);

    bool m_running = false;
    double m_time = 0;
};

} // namespace orvane

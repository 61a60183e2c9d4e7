// How long the person has left keyboard and pointer alone in a Wayland session. The desktop tells when they have rested for half
// a second, and when they are back. Looked at closely, it tells of every key.
#pragma once

#include "base/Clock.h"
#include "base/Subscription.h"

#include <QObject>
#include <QSocketNotifier>

#include <memory>
#include <mutex>

namespace orvane {

class IdleWatch : public QObject {
    Q_OBJECT

public:
    explicit IdleWatch(Clock& clock);
    ~IdleWatch() override;

    // 0 until they have rested for that long. What Orvane presses counts too. Any thread.
    Duration sinceInput() const;

    // While it lasts, each key and move is known within moments. Main thread.
    Subscription watchClosely();
    bool isClose() const;

    static constexpr Duration shortestRest = 500ms;

private Q_SLOTS:
    void watchFired(uint watch);

private:
    void rests();
    void returns();
    Task<> askAgainAndAgain();
    void noteInput(Duration at);
    bool sawInput() const;
    Task<> watch(QString method, QVariantList arguments, uint* number);

    // The compositor itself tells it, to those who speak its own language.
    struct Compositor;

    Clock& m_clock;
    mutable std::mutex m_mutex;
    std::optional<Duration> m_lastInput;
    // What the close look has shown.
    std::optional<Duration> m_latestInput;
    int m_closeLooks = 0;
    uint m_restWatch = 0, m_returnWatch = 0, m_lastFired = 0;
    std::unique_ptr<Compositor> m_compositor;
};

} // namespace orvane

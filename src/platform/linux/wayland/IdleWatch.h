// How long the person has not touched keyboard or pointer in a Wayland session. The desktop reports when they have rested for
// half a second, and when they return. While watched closely, it reports every key.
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

    // 0 until the person has rested for `shortestRest`. Orvane's own input counts too. Any thread.
    Duration sinceInput() const;

    // Until the subscription ends, each key and move is known within moments. Main thread.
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

    // For compositors that report rests over the Wayland protocol.
    struct Compositor;

    Clock& m_clock;
    mutable std::mutex m_mutex;
    std::optional<Duration> m_lastInput;
    // The last input that was seen while watching closely.
    std::optional<Duration> m_latestInput;
    int m_closeLooks = 0;
    uint m_restWatch = 0, m_returnWatch = 0, m_lastFired = 0;
    std::unique_ptr<Compositor> m_compositor;
};

} // namespace orvane

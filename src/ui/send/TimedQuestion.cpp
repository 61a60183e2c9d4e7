/*
 * Counts down to a fixed end on the steady clock, and sets its timer for the moments when the
 * rounded-up seconds change.
 */
#include "ui/send/TimedQuestion.h"

#include "foundation/L10n.h"

#include <cmath>

namespace orvane {

void TimedQuestion::countDown(Duration time, AppLanguage language) {
    m_language = language;
    m_total = time;
    m_end = m_clock.steady() + time;
    tick();
}

// Runs once for each second that is shown.
void TimedQuestion::tick() {
    m_ticker.end();
    // With 2.3 s left it waits 0.3 s, then whole seconds. At zero no timer is set.
    if (auto rest = left(); rest > Duration(0))
        m_ticker = m_clock.after(rest % 1s == Duration(0) ? 1s : rest % 1s, [this] { tick(); });
    Q_EMIT ticked();
}

int TimedQuestion::secondsLeft() const { return int(std::ceil(seconds(left()))); }

double TimedQuestion::fractionLeft() const {
    return m_total > Duration(0) ? std::min(secondsLeft() / seconds(m_total), 1.0) : 0;
}

QString TimedQuestion::expiresIn() const {
    return L10n::format(L10n::Key::previewExpiresIn, m_language, {secondsLeft()});
}

} // namespace orvane

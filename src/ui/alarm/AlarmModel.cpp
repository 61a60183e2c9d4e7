/*
 * Holds at most one alarm for the window; an empty m_alarm means closed, and the texts are then
 * empty strings.
 */
#include "ui/alarm/AlarmModel.h"

#include "foundation/L10n.h"

namespace orvane {

void AlarmModel::show(AlarmClock::Alarm alarm, AppLanguage language) {
    m_alarm = std::move(alarm);
    m_language = language;
    Q_EMIT changed();
}

void AlarmModel::close() {
    m_alarm.reset();
    Q_EMIT changed();
}

QString AlarmModel::time() const {
    // The alarm's instant is converted to the clock's local zone, so 23:30 UTC reads "06:30" at
    // UTC+7.
    return m_alarm ? m_alarm->at.toTimeZone(m_clock.localNow().timeZone()).toString("HH:mm") : QString();
}

QString AlarmModel::label() const {
    if (!m_alarm) return {};
    return m_alarm->label.isEmpty() ? L10n::text(L10n::Key::alarmTitle, m_language) : m_alarm->label;
}

QString AlarmModel::announcement() const {
    if (!m_alarm) return {};
    auto title = L10n::text(L10n::Key::alarmTitle, m_language);
    return m_alarm->label.isEmpty() ? title : title + ": " + m_alarm->label;
}

} // namespace orvane

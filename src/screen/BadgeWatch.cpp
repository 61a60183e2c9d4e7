/*
 * Compares badge numbers with those last seen and signals each rise while the setting is on.
 * Changes of the setting and of the badges both lead here, and the remembered numbers are the
 * state they share.
 */
#include "screen/BadgeWatch.h"

namespace orvane {

BadgeWatch::BadgeWatch(Badges& badges, Settings& settings) : m_badges(badges), m_settings(settings) {
    m_settingsChanges = settings.observe([this](const QString& key) {
        if (key == setting) follow();
    });
    m_changes = badges.changed.connect([this] { check(); });
    follow();
}

// Numbers that are there when the watch begins are not news.
void BadgeWatch::follow() {
    bool wasOn = std::exchange(m_isOn, m_settings.boolean(setting).value_or(false));
    // Only switching on takes a new baseline; doing so while already on could swallow a rise.
    if (m_isOn && !wasOn) m_seen = m_badges.all();
}

void BadgeWatch::check() {
    if (!m_isOn) return;
    auto before = std::exchange(m_seen, m_badges.all());
    for (const auto& [app, count] : risenBetween(before, m_seen)) risen.send(app, count);
}

std::vector<std::pair<QString, int>> BadgeWatch::risenBetween(const Counts& before, const Counts& now) {
    std::vector<std::pair<QString, int>> risen;
    for (const auto& [app, count] : now) {
        auto known = before.find(app);
        // An app without an earlier number counts from 0.
        if (count > (known == before.end() ? 0 : known->second)) risen.push_back({app, count});
    }
    return risen;
}

} // namespace orvane

// Notices when other apps have something new: when the number on an icon rises. Only while the person wants to be told.
// Main thread.
//
//     auto told = watch.risen.connect([](const QString& app, const int& count) { … });
#pragma once

#include "base/Settings.h"
#include "platform/Badges.h"

namespace orvane {

class BadgeWatch {
public:
    static constexpr auto setting = "orvane.notify.badges";

    BadgeWatch(Badges& badges, Settings& settings);

    // The app, and its new number. Several at once come in the order of their names.
    Signal<QString, int> risen;

    using Counts = std::map<QString, int>;
    static std::vector<std::pair<QString, int>> risenBetween(const Counts& before, const Counts& now);

private:
    void follow();
    void check();

    Badges& m_badges;
    Settings& m_settings;
    bool m_isOn = false;
    Counts m_seen;
    Subscription m_settingsChanges;
    Subscription m_changes;
};

} // namespace orvane

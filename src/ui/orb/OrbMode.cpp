#include "ui/orb/OrbMode.h"

namespace orvane {

QString rawValue(OrbMode mode) {
    switch (mode) {
    case OrbMode::always:
        return "always";
    case OrbMode::autoHide:
        return "autoHide";
    case OrbMode::never:
        return "never";
    }
    return {};
}

OrbMode storedOrbMode(const Settings& settings) {
    auto stored = settings.text(OrbSetting::mode);
    for (auto mode : {OrbMode::always, OrbMode::autoHide, OrbMode::never}) {
        if (stored == rawValue(mode)) return mode;
    }
    // An older setting, which knew only yes and no.
    return settings.boolean("orvane.orb.visible").value_or(true) ? OrbMode::autoHide : OrbMode::never;
}

double orbIdleSeconds(const Settings& settings) {
    double stored = settings.number(OrbSetting::idleSeconds).value_or(0);
    // No more than a day: a settings file can hold anything.
    return stored >= 3 && stored <= 86'400 ? stored : 20;
}

} // namespace orvane

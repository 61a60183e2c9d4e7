/*
 * Turns the stored feel into five values of the pointer filter. configured() begins with the
 * defaults and overwrites just these five, so poses, timing and the active zone are the same for
 * each feel.
 */
#include "phantom/PhantomConfig.h"

namespace orvane {

// storedPhantomFeel() searches only this list, so a feel that is absent here cannot be read back.
static constexpr std::array allFeels{PhantomFeel::steady, PhantomFeel::balanced, PhantomFeel::responsive};

QString rawValue(PhantomFeel feel) {
    switch (feel) {
    case PhantomFeel::steady:
        return "steady";
    case PhantomFeel::balanced:
        return "balanced";
    case PhantomFeel::responsive:
        return "responsive";
    }
    Q_UNREACHABLE();
}

PhantomFeel storedPhantomFeel(const Settings& settings) {
    auto stored = settings.text(PhantomConfig::feelSetting);
    for (auto feel : allFeels) {
        // A missing setting equals none of the names and ends as balanced, like an unknown one.
        if (stored == rawValue(feel)) return feel;
    }
    return PhantomFeel::balanced;
}

void apply(PhantomFeel feel, PhantomConfig& config) {
    auto set = [&](double minCutoff, double lagPoints, double dCutoff, double deadband, double leadSeconds) {
        config.pointerMinCutoff = minCutoff;
        config.pointerTargetLagPoints = lagPoints;
        config.pointerDCutoff = dCutoff;
        config.pointerSpeedDeadband = deadband;
        config.pointerLeadSeconds = leadSeconds;
    };
    switch (feel) {
    case PhantomFeel::steady:
        return set(0.75, 16, 0.9, 0.06, 0.035);
    case PhantomFeel::balanced:
        // Must stay equal to the defaults in PhantomConfig, as its header promises.
        return set(1.0, 12, 1.0, 0.05, 0.045);
    case PhantomFeel::responsive:
        return set(1.5, 9, 1.2, 0.035, 0.05);
    }
}

PhantomConfig PhantomConfig::configured(const Settings& settings) {
    PhantomConfig config;
    apply(storedPhantomFeel(settings), config);
    return config;
}

} // namespace orvane

// How the hand becomes a pointer, and how long a pose must be held.
#pragma once

#include "base/Settings.h"

#include <QRectF>

namespace orvane {

struct PhantomConfig {
    // Whether the hand is followed at all, and how the pointer feels.
    static constexpr auto enabledSetting = "orvane.phantom.enabled", feelSetting = "orvane.phantom.feel";

    // `activeZone`, seen from the top left, reaches the whole screen. A higher `sensitivity` shrinks it further.
    double sensitivity = 1.35;
    QRectF activeZone{0.14, 0.14, 0.72, 0.72};

    // The filter: its smoothing at rest in Hz, how far the pointer may trail a fast hand, the smoothing of the speed, and
    // the highest speed that counts as rest.
    double pointerMinCutoff = 1.0;
    double pointerTargetLagPoints = 12.0;
    double pointerDCutoff = 1.0;
    double pointerSpeedDeadband = 0.05;
    // How far the pointer runs ahead of the hand.
    double pointerLeadSeconds = 0.045;
    double pointerMaxLeadPoints = 24.0;

    int poseSettleMs = 120;
    int clickCooldownMs = 350;
    int dragArmMs = 100;
    int confirmHoldMs = 1000;

    // A raised thumb: how far it must reach beyond the knuckles and stay away from them, in palm sizes.
    double thumbAlongRatio = 1.15;
    double thumbClearanceRatio = 0.5;

    double handLostSeconds = 0.4;

    bool operator==(const PhantomConfig&) const = default;

    // Uses the feel that the person chose.
    static PhantomConfig configured(const Settings& settings);
};

// How the pointer feels. "balanced" has the default values of PhantomConfig.
enum class PhantomFeel { steady, balanced, responsive };

QString rawValue(PhantomFeel feel);
PhantomFeel storedPhantomFeel(const Settings& settings);
void apply(PhantomFeel feel, PhantomConfig& config);

} // namespace orvane

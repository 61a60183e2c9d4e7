// How the hand becomes a pointer, and how long a pose must be held.
#pragma once

#include "base/Settings.h"

#include <QRectF>

namespace orvane {

struct PhantomConfig {
    // Whether the hand is followed at all, and how the pointer feels.
    static constexpr auto enabledSetting = "orvane.phantom.enabled", feelSetting = "orvane.phantom.feel";

    // Beyond the active zone, which is the part of the picture (from its top left) that reaches the whole screen.
    double sensitivity = 1.35;
    QRectF activeZone{0.14, 0.14, 0.72, 0.72};

    // The filter: its smoothing at rest in Hz, how far the pointer may trail a fast hand, the smoothing of the speed, and
    // the speed that still counts as rest.
    double pointerMinCutoff = 1.0;
    double pointerTargetLagPoints = 12.0;
    double pointerDCutoff = 1.0;
    double pointerSpeedDeadband = 0.05;
    // How far ahead of the hand the pointer goes.
    double pointerLeadSeconds = 0.045;
    double pointerMaxLeadPoints = 24.0;

    int poseSettleMs = 120;
    int clickCooldownMs = 350;
    int dragArmMs = 100;
    int confirmHoldMs = 1000;

    // A raised thumb: how far it reaches beyond the knuckles, and stays away from them, in sizes of the palm.
    double thumbAlongRatio = 1.15;
    double thumbClearanceRatio = 0.5;

    double handLostSeconds = 0.4;

    bool operator==(const PhantomConfig&) const = default;

    // With the feel that the person has chosen.
    static PhantomConfig configured(const Settings& settings);
};

// How the pointer feels. "balanced" is that of a PhantomConfig as it stands.
enum class PhantomFeel { steady, balanced, responsive };

QString rawValue(PhantomFeel feel);
PhantomFeel storedPhantomFeel(const Settings& settings);
void apply(PhantomFeel feel, PhantomConfig& config);

} // namespace orvane

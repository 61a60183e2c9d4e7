// One tracked hand at one moment. Positions are in the mirrored picture: 0 to 1, from the left and from below.
#pragma once

#include <QPointF>

#include <array>
#include <cmath>
#include <limits>
#include <optional>

namespace orvane {

struct PhantomLandmark {
    // (0, 0) when it is not valid.
    QPointF position;
    // The confidence in this frame, even if the position is from an earlier one.
    float confidence = 0;
    // The position is usable: measured now, or held from a moment ago.
    bool isValid = false;
    bool isMeasured = false;
    // The time since the position was measured.
    double ageSeconds = std::numeric_limits<double>::infinity();
};

// The wrist is 0; each finger has four joints from the palm to the tip: the thumb 1 to 4, the index finger 5 to 8, and so on
// to the little finger's 17 to 20.
namespace PhantomHandTopology {
inline constexpr size_t jointCount = 21;
inline constexpr std::array<std::pair<int, int>, 20> bones{{
    {0, 1},   {1, 2},   {2, 3},  {3, 4},   {0, 5},   {5, 6},   {6, 7},  {7, 8},   {0, 9},   {9, 10},
    {10, 11}, {11, 12}, {0, 13}, {13, 14}, {14, 15}, {15, 16}, {0, 17}, {17, 18}, {18, 19}, {19, 20},
}};
inline constexpr std::array palm{0, 5, 9, 13, 17};
constexpr bool isFingertip(int joint) { return joint > 0 && joint % 4 == 0; }
constexpr bool isPalm(int joint) { return joint == 0 || (joint >= 5 && joint % 4 == 1); }
} // namespace PhantomHandTopology

inline double distance(QPointF one, QPointF other) {
    return std::hypot(one.x() - other.x(), one.y() - other.y());
}

struct PhantomHandFrame {
    std::array<PhantomLandmark, PhantomHandTopology::jointCount> joints;
    // The distance from the wrist to the middle knuckle, which is the unit for gestures. Absent until it was measured.
    std::optional<double> palmScale;
    float palmConfidence = 0;
    std::optional<QPointF> palmCenter;
    // In seconds of the steady clock.
    double timestamp = 0;
    // The time since the frame before.
    double dt = 1.0 / 30;

    bool isValid(int joint) const { return joints.at(size_t(joint)).isValid; }
    QPointF operator[](int joint) const { return joints.at(size_t(joint)).position; }
    int validPalmJointCount() const {
        int count = 0;
        for (int joint : PhantomHandTopology::palm) count += isValid(joint);
        return count;
    }
    // Gestures need a usable palm.
    bool hasUsablePalm() const { return palmScale && palmCenter && validPalmJointCount() >= 2; }
};

} // namespace orvane

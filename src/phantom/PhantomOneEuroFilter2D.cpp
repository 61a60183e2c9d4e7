/*
 * Low-pass filter whose cutoff rises with the smoothed speed, so a resting point is damped
 * strongly and a fast one trails little. Each step updates both speed estimates from the raw
 * movement first, because the cutoff for the position depends on them. Calls must come in time
 * order, as each one measures its movement from the point before.
 */
#include "phantom/PhantomOneEuroFilter2D.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace orvane {

static constexpr double fullTurn = 2 * std::numbers::pi;

static double alpha(double cutoff, double dt) {
    return 1 / (1 + 1 / (fullTurn * std::max(cutoff, 0.01)) / dt);
}

static double length(QPointF vector) { return std::hypot(vector.x(), vector.y()); }

PhantomOneEuroFilter2D::Result PhantomOneEuroFilter2D::filter(QPointF point, double dt) {
    if (!std::isfinite(point.x()) || !std::isfinite(point.y()) || !std::isfinite(dt) || dt < 0)
        return {m_position, m_velocity};
    if (!m_isInitialized || dt > 0.15) {
        reseed(point);
        return {m_position, m_velocity};
    }
    // A dt of zero passes the checks above and would divide by zero in the next line.
    dt = std::clamp(dt, 1.0 / 240, 0.1);
    auto raw = (point - m_previous) / dt;
    double speed = m_fastSpeed + alpha(5, dt) * (length(raw) - m_fastSpeed);
    m_fastSpeedDelta = (speed - m_fastSpeed) / dt;
    m_fastSpeed = speed;

    m_velocity += alpha(dCutoff, dt) * (raw - m_velocity);
    m_previous = point;
    double cutoff = minCutoff + beta * std::max(length(m_velocity) - speedDeadband, 0.0);
    m_position += alpha(cutoff, dt) * (point - m_position);
    return {m_position, m_velocity};
}

void PhantomOneEuroFilter2D::reseed(QPointF at) {
    if (!std::isfinite(at.x()) || !std::isfinite(at.y())) return;
    reset();
    m_position = m_previous = at;
    m_isInitialized = true;
}

void PhantomOneEuroFilter2D::reset() {
    m_position = m_velocity = m_previous = {};
    m_isInitialized = false;
    m_fastSpeed = m_fastSpeedDelta = 0;
}

void PhantomOneEuroFilter2D::setLag(double points, double pointsPerUnit) {
    // At a steady high speed v the cutoff is about beta * v and the point trails by v / (2π *
    // cutoff), so the speed cancels out. With 2000 points per unit and a lag of 16, beta becomes
    // about 19.9.
    beta = pointsPerUnit / (fullTurn * std::max(points, 1.0));
}

} // namespace orvane

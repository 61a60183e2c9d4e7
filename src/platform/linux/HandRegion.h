// A rotated square of a picture, in which a hand appears upright. Points and lengths are in pixels.
#pragma once

#include "platform/Cameras.h"

#include <QPointF>
#include <QRect>

#include <array>
#include <span>

namespace orvane {

struct HandRegion {
    QPointF center;
    double side = 0;
    // Clockwise, in radians.
    double angle = 0;

    // Covers the whole picture, to search for a hand.
    static HandRegion whole(const CameraPicture& picture);
    // Around a detected palm: its centre, height and longer side, and two points on it, the wrist and the middle knuckle.
    static HandRegion aroundPalm(QPointF center, double height, double side, QPointF wrist, QPointF knuckle);
    // Around the hand whose joints were found in the last picture.
    static HandRegion aroundJoints(const std::array<QPointF, 21>& joints);

    // Converts a point of the region, whose sides are 1, to the picture.
    QPointF inPicture(QPointF point) const;

    // Whether a hand looks the same in both regions.
    bool isNear(const HandRegion& other) const;
    // The upright rectangle around the region.
    QRect bounds() const;

    // Draws the region `size` pixels wide and high, as red, green and blue from 0 to 1. Black beyond the picture's edges.
    void draw(const CameraPicture& picture, int size, std::span<float> into) const;
};

} // namespace orvane

// A turned square of a picture, in which a hand stands upright. Points and lengths are pixels.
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

    // The largest square, for a picture in which a hand is still to be found.
    static HandRegion whole(const CameraPicture& picture);
    // Around a palm that was found: its middle, its larger side, and two points on it, the wrist and the middle knuckle.
    static HandRegion aroundPalm(QPointF center, double height, double side, QPointF wrist, QPointF knuckle);
    // Around the hand whose joints were found in the last picture.
    static HandRegion aroundJoints(const std::array<QPointF, 21>& joints);

    // The place in the picture of a point of the region, whose sides are 1.
    QPointF inPicture(QPointF point) const;

    // Whether a hand looks the same in both.
    bool isNear(const HandRegion& other) const;
    // The pixels of the picture around all of it.
    QRect bounds() const;

    // Draws it `size` pixels wide and high, black where the picture ends, as red, green and blue from 0 to 1.
    void draw(const CameraPicture& picture, int size, std::span<float> into) const;
};

} // namespace orvane

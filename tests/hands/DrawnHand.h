// Draws a hand whose joints are known to the pixel, in the poses that Orvane understands.
//
//     DrawnHand artist;
//     auto [picture, joints] = artist.draw(HandShape::open(), {.center = {0.5, 0.5}});
//     cameras.show(picture);
#pragma once

#include "platform/HandPose.h"

#include <QImage>
#include <QMatrix4x4>
#include <QVector3D>

namespace orvane {

// How far each finger is bent, from the thumb to the little finger: 0 is straight, 1 lies in the palm.
struct HandShape {
    std::array<double, 5> bends{};
    // In degrees: turned away from the camera, forwards, and clockwise as the person sees it.
    double yaw = 0;
    double pitch = 0;
    double turn = 0;

    static HandShape open() { return {}; }
    static HandShape fist() { return {{1, 1, 1, 1, 1}}; }
    static HandShape one() { return {{1, 0, 1, 1, 1}}; }
    static HandShape two() { return {{1, 0, 0, 1, 1}}; }
    static HandShape thumbsUp() { return {{0, 1, 1, 1, 1}, -20, -20, 75}; }
    // So far on the way from one to another.
    static HandShape between(const HandShape& from, const HandShape& to, double part);
};

class DrawnHand {
public:
    struct Place {
        // Of the wrist's and the knuckles' middle, in the mirrored picture: 0 to 1 from the left and from below.
        QPointF center{0.5, 0.5};
        // From the wrist to the middle knuckle of an open hand, in pixels.
        double palm = 90;
    };
    struct Drawing {
        QImage picture;
        HandJoints joints;
    };

    DrawnHand();

    // 640 × 480 pixels, as a camera sees it: not mirrored.
    Drawing draw(const HandShape& shape, const Place& place) const;
    HandJoints joints(const HandShape& shape, const Place& place) const;

private:
    struct Pose {
        // How each joint has turned what follows it, and the way into the picture.
        std::vector<QMatrix4x4> turns;
        QMatrix4x4 view;
    };
    Pose pose(const HandShape& shape, const Place& place) const;
    HandJoints joints(const Pose& pose) const;

    struct Corner {
        QVector3D place, normal;
        std::array<quint8, 4> joints;
        std::array<float, 4> weights;
    };

    std::vector<Corner> m_corners;
    std::vector<quint16> m_triangles;
    std::vector<QVector3D> m_joints;
};

} // namespace orvane

// Finds a hand in the pictures of a camera. Any thread, one call at a time.
#pragma once

#include "platform/Cameras.h"

#include <QPointF>

#include <array>

namespace orvane {

struct HandJoint {
    // In the mirrored picture, as the person sees their hand: 0 to 1 from the left and from below. Joints outside the picture
    // lie beyond that range: without its tip a finger would look bent.
    QPointF position;
    float confidence = 0;
};

// The wrist; then four joints each of thumb, index, middle, ring and little finger, from the palm to the tip. Joints that
// were not found are empty.
using HandJoints = std::array<std::optional<HandJoint>, 21>;

class HandPose {
public:
    virtual ~HandPose() = default;

    // Nothing when there is no hand. The picture is taken to follow the last one: the search starts where the hand was, skips
    // some pictures while no hand is in view, and repeats the last result where nothing moved. Throws an Error where hands
    // cannot be detected at all.
    virtual std::optional<HandJoints> detect(const CameraPicture& picture) = 0;
    // The next picture is unrelated to the last one.
    virtual void forget() = 0;
};

} // namespace orvane

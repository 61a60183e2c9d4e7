// Finds a hand in the pictures of a camera. Any thread, one call at a time.
#pragma once

#include "platform/Cameras.h"

#include <QPointF>

#include <array>

namespace orvane {

struct HandJoint {
    // In the mirrored picture, as the person sees their hand: 0 to 1 from the left and from below. A finger that reaches
    // out of the picture ends beyond: without its tip it would look bent.
    QPointF position;
    float confidence = 0;
};

// The wrist; then of thumb, index, middle, ring and little finger each four, from the palm to the tip. One that was not
// found is missing.
using HandJoints = std::array<std::optional<HandJoint>, 21>;

class HandPose {
public:
    virtual ~HandPose() = default;

    // Nothing when there is no hand. The picture is taken to follow the last one: a hand is sought where it was, with none
    // in view not in every picture, and where nothing moved it is as it was. Throws an Error where no hand can be found at
    // all.
    virtual std::optional<HandJoints> detect(const CameraPicture& picture) = 0;
    // The next picture has nothing to do with the last one.
    virtual void forget() = 0;
};

} // namespace orvane

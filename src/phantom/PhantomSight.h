// What the camera sees and how it was understood, to show to the person.
#pragma once

#include "phantom/PhantomGesture.h"
#include "phantom/PhantomHandFrame.h"

#include <memory>
#include <vector>

namespace orvane {

struct PhantomSight {
    static constexpr int width = 260, height = 195;

    // Mirrored, row by row from the top, as 0xffRRGGBB. Null when nobody looks.
    std::shared_ptr<const std::vector<quint32>> picture;
    // Absent without a hand.
    std::optional<PhantomHandFrame> hand;
    PhantomGesture gesture;
};

} // namespace orvane

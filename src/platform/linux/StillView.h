// Tells whether anything has moved in a part of the camera's view.
#pragma once

#include "platform/Cameras.h"

#include <QRect>

namespace orvane {

class StillView {
public:
    // Later pictures are compared with this one, within `part`.
    void remember(const CameraPicture& picture, const QRect& part);
    // False without a remembered picture.
    bool isSame(const CameraPicture& picture) const;
    void forget() { m_blocks.clear(); }

private:
    // The sum of the brightness in each block of pixels.
    static std::vector<int> blocks(const CameraPicture& picture, const QRect& part);

    QRect m_part;
    std::vector<int> m_blocks;
};

} // namespace orvane

// Whether anything has moved in a part of the camera's view. Where nothing has, there is nothing new to find.
#pragma once

#include "platform/Cameras.h"

#include <QRect>

namespace orvane {

class StillView {
public:
    // From now on pictures are compared with this one, within the part.
    void remember(const CameraPicture& picture, const QRect& part);
    // Never without a picture to compare with.
    bool isSame(const CameraPicture& picture) const;
    void forget() { m_blocks.clear(); }

private:
    // The brightness of each block of pixels, all of them added up.
    static std::vector<int> blocks(const CameraPicture& picture, const QRect& part);

    QRect m_part;
    std::vector<int> m_blocks;
};

} // namespace orvane

// Some cameras only send JPEG. This makes plain pictures of it.
#pragma once

#include "platform/Cameras.h"

#include <span>

namespace orvane {

class JpegDecoder {
public:
    // There until the next call; nothing of a damaged one.
    std::optional<CameraPicture> decode(std::span<const uchar> jpeg);

private:
    std::vector<uchar> m_row, m_pixels;
};

} // namespace orvane

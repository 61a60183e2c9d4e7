// Decodes the pictures of cameras that only send JPEG.
#pragma once

#include "platform/Cameras.h"

#include <span>

namespace orvane {

class JpegDecoder {
public:
    // The picture is valid until the next call; nothing for a damaged one.
    std::optional<CameraPicture> decode(std::span<const uchar> jpeg);

private:
    std::vector<uchar> m_row, m_pixels;
};

} // namespace orvane

/*
 * Reduces part of a picture to sums over blocks of 16 by 8 pixels and compares later pictures with
 * them. remember() stores the clipped part and its sums, and isSame() computes the same blocks
 * anew.
 */
#include "platform/linux/StillView.h"

#include <algorithm>

namespace orvane {

// Single pixels flicker in every camera, but the sum of a block hardly does. It still shows a finger that moves by half a pixel.
static constexpr int blockWidth = 16, blockHeight = 8, flicker = 2 * blockWidth * blockHeight;

std::vector<int> StillView::blocks(const CameraPicture& picture, const QRect& part) {
    std::vector<int> blocks;
    // Only whole blocks count: a part 100 pixels wide has 6, and its last 4 columns are ignored.
    std::vector<int> row(size_t(part.width() / blockWidth));
    for (int top = part.top(); top + blockHeight <= part.top() + part.height(); top += blockHeight) {
        std::ranges::fill(row, 0);
        for (int y = top; y < top + blockHeight; ++y) {
            const auto* pixel = picture.row(y) + part.left() * 2;
            for (int& block : row) {
                int sum = 0;
                // A pixel takes two bytes, of which the first is the brightness.
                for (int i = 0; i < blockWidth; ++i) sum += pixel[i * 2];
                block += sum;
                pixel += blockWidth * 2;
            }
        }
        blocks.insert(blocks.end(), row.begin(), row.end());
    }
    return blocks;
}

void StillView::remember(const CameraPicture& picture, const QRect& part) {
    m_part = part & QRect(0, 0, picture.width, picture.height);
    m_blocks = blocks(picture, m_part);
}

bool StillView::isSame(const CameraPicture& picture) const {
    if (m_blocks.empty() || !QRect(0, 0, picture.width, picture.height).contains(m_part)) return false;
    // A block may differ by 256, which is 2 per pixel on average; 257 in a single block means
    // movement.
    return std::ranges::equal(m_blocks, blocks(picture, m_part),
                              [](int before, int now) { return std::abs(now - before) <= flicker; });
}

} // namespace orvane

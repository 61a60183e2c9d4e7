#include "platform/linux/HandRegion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace orvane {

// By how much a line from the wrist to the fingers is turned away from upright.
static double turn(QPointF wrist, QPointF fingers) {
    auto way = fingers - wrist;
    double angle = std::numbers::pi / 2 - std::atan2(-way.y(), way.x());
    return std::remainder(angle, 2 * std::numbers::pi);
}

static QPointF turned(QPointF point, double angle) {
    double cosine = std::cos(angle), sine = std::sin(angle);
    return {point.x() * cosine - point.y() * sine, point.x() * sine + point.y() * cosine};
}

HandRegion HandRegion::whole(const CameraPicture& picture) {
    return {.center = QPointF(picture.width, picture.height) / 2,
            .side = double(std::max(picture.width, picture.height))};
}

HandRegion HandRegion::aroundPalm(QPointF center, double height, double side, QPointF wrist,
                                  QPointF knuckle) {
    double angle = turn(wrist, knuckle);
    return {.center = center + turned({0, -0.5 * height}, angle), .side = 2.6 * side, .angle = angle};
}

HandRegion HandRegion::aroundJoints(const std::array<QPointF, 21>& joints) {
    auto knuckles = ((joints[5] + joints[13]) / 2 + joints[9]) / 2;
    double angle = turn(joints[0], knuckles);
    // The fingertips move too much to count.
    QPointF least(1e9, 1e9), most(-1e9, -1e9);
    for (size_t joint : {0, 1, 2, 3, 5, 6, 9, 10, 13, 14, 17, 18}) {
        auto upright = turned(joints[joint], -angle);
        least = {std::min(least.x(), upright.x()), std::min(least.y(), upright.y())};
        most = {std::max(most.x(), upright.x()), std::max(most.y(), upright.y())};
    }
    auto size = most - least;
    auto center = (least + most) / 2 - QPointF(0, 0.1 * size.y());
    return {.center = turned(center, angle), .side = 2 * std::max(size.x(), size.y()), .angle = angle};
}

QPointF HandRegion::inPicture(QPointF point) const {
    return center + turned(side * (point - QPointF(0.5, 0.5)), angle);
}

void HandRegion::draw(const CameraPicture& picture, int size, std::span<float> into) const {
    // Places are counted in 65536ths of a pixel.
    constexpr int one = 1 << 16;
    double step = side / size;
    auto first = inPicture(QPointF(0.5, 0.5) / size) - QPointF(0.5, 0.5);
    auto right = turned({step, 0}, angle), down = turned({0, step}, angle);
    auto fixed = [](double value) { return int(std::lround(value * one)); };
    int stepX = fixed(right.x()), stepY = fixed(right.y());
    auto* point = into.data();
    for (int row = 0; row < size; ++row) {
        auto start = first + row * down;
        int x = fixed(start.x()), y = fixed(start.y());
        for (int column = 0; column < size; ++column, x += stepX, y += stepY, point += 3) {
            int left = x >> 16, top = y >> 16;
            if (left < 0 || top < 0 || left >= picture.width - 1 || top >= picture.height - 1) {
                point[0] = point[1] = point[2] = 0;
                continue;
            }
            const auto* upper = picture.row(top) + left * 2;
            const auto* lower = upper + picture.bytesPerRow;
            int across = (x & (one - 1)) >> 8, along = (y & (one - 1)) >> 8;
            int above = upper[0] * (256 - across) + upper[2] * across;
            int below = lower[0] * (256 - across) + lower[2] * across;
            float light = 1.164383f / 255 * (float(above * (256 - along) + below * along) / 65536 - 16);
            // Two pixels share their colour.
            const auto* colour = picture.row(top) + (left & ~1) * 2;
            float blue = float(colour[1] - 128) / 255, red = float(colour[3] - 128) / 255;
            point[0] = std::clamp(light + 1.596027f * red, 0.f, 1.f);
            point[1] = std::clamp(light - 0.391762f * blue - 0.812968f * red, 0.f, 1.f);
            point[2] = std::clamp(light + 2.017232f * blue, 0.f, 1.f);
        }
    }
}

} // namespace orvane

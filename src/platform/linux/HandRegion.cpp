#include "platform/linux/HandRegion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace orvane {

// The angle between upright and the line from the wrist to the fingers.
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
    // Without the fingertips, which move too much.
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

bool HandRegion::isNear(const HandRegion& other) const {
    auto way = center - other.center;
    return std::hypot(way.x(), way.y()) < 0.01 * side && std::abs(side - other.side) < 0.02 * side
           && std::abs(std::remainder(angle - other.angle, 2 * std::numbers::pi)) < 0.02;
}

QRect HandRegion::bounds() const {
    double reach = side / 2 * (std::abs(std::cos(angle)) + std::abs(std::sin(angle)));
    return QRectF(center.x() - reach, center.y() - reach, 2 * reach, 2 * reach).toRect();
}

namespace {

// The share of each byte in a colour. Looking it up is faster than calculating it.
struct Tables {
    std::array<float, 256> light, redOfRed, greenOfRed, greenOfBlue, blueOfBlue;
    Tables() {
        for (size_t byte = 0; byte < 256; ++byte) {
            float value = float(byte) / 255, colour = (float(byte) - 128) / 255;
            light[byte] = 1.164383f * (value - 16.f / 255);
            redOfRed[byte] = 1.596027f * colour;
            greenOfRed[byte] = -0.812968f * colour;
            greenOfBlue[byte] = -0.391762f * colour;
            blueOfBlue[byte] = 2.017232f * colour;
        }
    }
};

} // namespace

void HandRegion::draw(const CameraPicture& picture, int size, std::span<float> into) const {
    static const Tables tables;
    // Positions are in 65536ths of a pixel.
    constexpr int one = 1 << 16;
    double step = side / size;
    auto first = inPicture(QPointF(0.5, 0.5) / size) - QPointF(0.5, 0.5);
    auto right = turned({step, 0}, angle), down = turned({0, step}, angle);
    auto fixed = [](double value) { return int(std::lround(value * one)); };
    int stepX = fixed(right.x()), stepY = fixed(right.y());
    // The last pixels have no neighbour to mix with.
    auto lastLeft = unsigned(picture.width - 1), lastTop = unsigned(picture.height - 1);
    auto bounded = [](float value) { return std::min(std::max(value, 0.f), 1.f); };
    auto* point = into.data();
    for (int row = 0; row < size; ++row) {
        auto start = first + row * down;
        int x = fixed(start.x()), y = fixed(start.y());
        for (int column = 0; column < size; ++column, x += stepX, y += stepY, point += 3) {
            int left = x >> 16, top = y >> 16;
            if (unsigned(left) >= lastLeft || unsigned(top) >= lastTop) {
                point[0] = point[1] = point[2] = 0;
                continue;
            }
            const auto* upper = picture.row(top) + left * 2;
            const auto* lower = upper + picture.bytesPerRow;
            int across = (x & (one - 1)) >> 8, along = (y & (one - 1)) >> 8;
            int above = upper[0] * (256 - across) + upper[2] * across;
            int below = lower[0] * (256 - across) + lower[2] * across;
            float light = tables.light[size_t((above * (256 - along) + below * along + one / 2) >> 16)];
            // Two pixels share their colour.
            const auto* colour = upper - (left & 1) * 2;
            uchar blue = colour[1], red = colour[3];
            point[0] = bounded(light + tables.redOfRed[red]);
            point[1] = bounded(light + tables.greenOfBlue[blue] + tables.greenOfRed[red]);
            point[2] = bounded(light + tables.blueOfBlue[blue]);
        }
    }
}

} // namespace orvane

/*
 * Cuts a sheet of 43 small pictures into single ones, and loads photographs by name.
 */
#include "hands/FilmedHand.h"

namespace orvane {

std::vector<QImage> FilmedHand::film() {
    constexpr int count = 43, across = 9, width = 320, height = 240;
    QImage sheet(HANDS "/film.jpg");
    std::vector<QImage> pictures;
    // Row by row, nine in each: picture 10 is the second of the second row, with its corner at
    // 320, 240.
    for (int i = 0; i < count; ++i)
        pictures.push_back(sheet.copy(i % across * width, i / across * height, width, height));
    return pictures;
}

QImage FilmedHand::photograph(const QString& name) { return QImage(HANDS "/" + name + ".jpg"); }

} // namespace orvane

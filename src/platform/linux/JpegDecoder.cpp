/*
 * Turns a JPEG into packed rows in which two neighbouring pixels share one pair of colour values.
 * libjpeg writes each row into the same small buffer, and it is packed into the picture before the
 * next row overwrites it. Both buffers outlive the call, so the result merely points into them. An
 * error jumps back to the cleanup, while a warning discards the finished picture.
 */
#include "platform/linux/JpegDecoder.h"

#include <array>
#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

namespace orvane {

namespace {

// `manager` must stay the first member: the error handler gets only its address and casts that to
// the whole Failure.
struct Failure {
    jpeg_error_mgr manager;
    std::jmp_buf back;
};

// JPEG uses the full range of a byte, cameras only a part of it.
template <int least, int most>
constexpr std::array<uchar, 256> narrowed() {
    std::array<uchar, 256> levels{};
    // Adding 127 rounds to the nearest level: from 16 to 235, 128 becomes 16 + 28159 / 255 = 126.
    for (int i = 0; i < 256; ++i) levels[size_t(i)] = uchar(least + ((most - least) * i + 127) / 255);
    return levels;
}
constexpr auto light = narrowed<16, 235>(), colour = narrowed<16, 240>();

// Writes Y, Cb, Y, Cr for two pixels, with the colour of the first.
void pack(const uchar* row, int width, uchar* out) {
    for (int x = 0; x + 1 < width; x += 2, row += 6) {
        *out++ = light[row[0]];
        *out++ = colour[row[1]];
        *out++ = light[row[3]];
        *out++ = colour[row[2]];
    }
}

} // namespace

std::optional<CameraPicture> JpegDecoder::decode(std::span<const uchar> jpeg) {
    jpeg_decompress_struct picture{};
    Failure failure{};
    picture.err = jpeg_std_error(&failure.manager);
    // The library must not continue after a failure, and by default ends the program. The jump skips no destructors.
    failure.manager.error_exit = [](j_common_ptr picture) {
        std::longjmp(reinterpret_cast<Failure*>(picture->err)->back, 1);
    };
    failure.manager.output_message = [](j_common_ptr) {};
    if (setjmp(failure.back)) {
        jpeg_destroy_decompress(&picture);
        return {};
    }
    jpeg_create_decompress(&picture);
    jpeg_mem_src(&picture, jpeg.data(), jpeg.size());
    jpeg_read_header(&picture, true);
    picture.out_color_space = JCS_YCbCr;
    picture.dct_method = JDCT_IFAST;
    picture.do_fancy_upsampling = false;
    jpeg_start_decompress(&picture);
    int width = int(picture.output_width), height = int(picture.output_height),
        bytesPerRow = (width + 1) / 2 * 4;
    m_row.resize(size_t(width) * 3);
    m_pixels.resize(size_t(bytesPerRow) * size_t(height));
    for (int y = 0; y < height; ++y) {
        auto* row = m_row.data();
        jpeg_read_scanlines(&picture, &row, 1);
        pack(row, width, m_pixels.data() + size_t(y) * size_t(bytesPerRow));
    }
    // A truncated picture is grey at its end.
    bool isWhole = failure.manager.num_warnings == 0;
    jpeg_finish_decompress(&picture);
    jpeg_destroy_decompress(&picture);
    if (!isWhole) return {};
    return CameraPicture{
        .pixels = m_pixels.data(), .width = width, .height = height, .bytesPerRow = bytesPerRow, .age = {}};
}

} // namespace orvane

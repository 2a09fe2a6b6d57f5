/*
 * Writes a picture to a PNG file: it gathers all pixels, row by row from y = 0, as packed red,
 * green and blue bytes, and hands them to libpng's simplified interface in one call.
 */
#include "platform/drawing/png_file.h"

#include <png.h>

#include <vector>

namespace platform {

bool WritePng(const Surface& picture, const std::string& hostPath) {
    std::vector<uint8_t> rgb;
    rgb.reserve(static_cast<size_t>(picture.width()) * static_cast<size_t>(picture.height()) * 3);
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            Color color = picture.ColorAt(x, y);
            for (int part : {Red(color), Green(color), Blue(color)})
                rgb.push_back(static_cast<uint8_t>(part));
        }
    }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(picture.width());
    image.height = static_cast<png_uint_32>(picture.height());
    image.format = PNG_FORMAT_RGB;
    // A row stride of 0 means rows without gaps, as gathered above. libpng answers 0 on failure,
    // which becomes false.
    return png_image_write_to_file(&image, hostPath.c_str(), 0, rgb.data(), 0, nullptr) != 0;
}

}  // namespace platform

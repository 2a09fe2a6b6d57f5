/*
 * Scales a 32-bit picture in two passes by weights worked out beforehand. The constructor makes
 * one Mix for each shown column and row; Draw turns the changed area into shown pixels, mixes
 * picture rows into one row, then mixes that row's columns into the target. A Magnifier therefore
 * fits just the two sizes it was made for, and one made without sizes draws nothing.
 */
#include "platform/desktops/magnifier.h"

#include <cstring>
#include <span>

namespace platform {

namespace {

constexpr uint32_t kOpaque = 0xFF000000;
constexpr uint32_t kRedAndBlue = 0xFF00FF, kGreen = 0xFF00;

// Of pixels that lie `step` apart. Red and blue are worked out side by side in one word.
uint32_t Mean(const uint32_t* pixel, ptrdiff_t step, std::span<const uint32_t> shares) {
    // A lone share is the full 256, so the pixel is taken as it is.
    if (shares.size() == 1) return *pixel;
    uint32_t redAndBlue = 0;
    uint32_t green = 0;
    for (size_t i = 0; i < shares.size(); ++i) {
        const uint32_t value = pixel[static_cast<ptrdiff_t>(i) * step];
        // The shares add up to 256, so blue reaches at most 0xFF00 and stays below red's bits, and
        // red's sum still fits in 32 bits.
        redAndBlue += (value & kRedAndBlue) * shares[i];
        green += (value & kGreen) * shares[i];
    }
    return (redAndBlue >> 8 & kRedAndBlue) | (green >> 8 & kGreen);
}

}  // namespace

Magnifier::Magnifier(Size picture, Size shown)
    : columns_(MixesOf(picture.width, shown.width)), rows_(MixesOf(picture.height, shown.height)) {}

// Places are counted in parts of which a shown pixel has `whole` and one of the picture `shown`.
std::vector<Magnifier::Mix> Magnifier::MixesOf(int whole, int shown) {
    std::vector<Mix> mixes;
    // For 2 pixels shown as 3, begin is 0, 2 and 4, and the shares are {256}, {128, 128} and
    // {256}: the middle one is half of each.
    for (int begin = 0; begin < whole * shown; begin += whole) {
        Mix mix{begin / shown, {}};
        for (int given = 0, next = mix.first + 1; given < 256; ++next) {
            // Rounds the running total, not each share, so the shares always end at exactly 256.
            const int upToNext = std::min(next * shown - begin, whole) * 256 / whole;
            mix.shares.push_back(static_cast<uint32_t>(upToNext - given));
            given = upToNext;
        }
        mixes.push_back(std::move(mix));
    }
    return mixes;
}

Rect Magnifier::Draw(const Surface& picture, const Rect& area, uint8_t* firstRow, int pitch) const {
    const int width = static_cast<int>(columns_.size());
    const int height = static_cast<int>(rows_.size());
    // Rounds up, as a picture pixel may cover part of a shown one: at 640 to 960, pixel 0 reaches
    // into shown pixel 1, so the end is 2.
    auto end = [](int at, int whole, int shown) { return (at * shown + whole - 1) / whole; };
    const Rect shown(area.left * width / picture.width(), area.top * height / picture.height(),
                     end(area.right, picture.width(), width), end(area.bottom, picture.height(), height));
    if (shown.empty()) return {};
    const std::span<const Mix> columns(&columns_[static_cast<size_t>(shown.left)],
                                       static_cast<size_t>(shown.width()));
    const int from = columns.front().first;
    const int to = columns.back().first + static_cast<int>(columns.back().shares.size());

    std::vector<uint32_t> mixedRow(static_cast<size_t>(picture.width()));
    for (int y = shown.top; y < shown.bottom; ++y) {
        const Mix& mix = rows_[static_cast<size_t>(y)];
        uint8_t* row = firstRow + y * pitch + shown.left * 4;
        // Equal mixes give equal rows, so the row above is copied. It must have been drawn in this
        // call, hence not for the first row.
        if (y > shown.top && mix == rows_[static_cast<size_t>(y - 1)]) {
            std::memcpy(row, row - pitch, columns.size() * 4);
            continue;
        }
        const auto* pixels = reinterpret_cast<const uint32_t*>(picture.Row(mix.first));
        // The pixel below is taken to lie picture.width() further on, so the picture's rows must
        // follow each other without gaps.
        for (int x = from; x < to; ++x)
            mixedRow[static_cast<size_t>(x)] = Mean(pixels + x, picture.width(), mix.shares);
        auto* target = reinterpret_cast<uint32_t*>(row);
        // Mean clears the top byte when it mixes, so it is set again here.
        for (const Mix& column : columns)
            *target++ = Mean(mixedRow.data() + column.first, 1, column.shares) | kOpaque;
    }
    return shown;
}

}  // namespace platform

/*
 * Turns rows of pixels into the layout agreed with a receptor. AgreeOnType settles the type, then
 * a RowConverter made for that pair of types converts row by row, through a colour table or by
 * picking out channels with SpreadSamples. IsPossible has to be asked beforehand, because Convert
 * itself refuses no pair.
 */
#include "modlets/framework/pixel_rows.h"

#include <algorithm>
#include <bit>
#include <cstring>

using enum ZelPixelType;

namespace {

bool HasIndices(ZelPixelType type) { return type == kIndexed || type == kIndexAndAlpha; }
size_t BytesOf(ZelPixelType type) { return static_cast<size_t>(ChannelsOf(type)); }

// Black is taken from each colour along with its own ink: 55 with black 20 gives 180, while 200
// with black 100 would give -45 and stops at 0.
void MixInks(const uint8_t* from, size_t width, uint8_t* to) {
    for (; width > 0; --width, from += 4)
        for (int ink = 0; ink < 3; ++ink)
            *to++ = static_cast<uint8_t>(std::max(0, 255 - from[ink] - from[3]));
}

}  // namespace

// Spreads count levels evenly from 0 to 65535: four give 0, 21845, 43690 and 65535. Entries past
// the last repeat it. The count must be at least 2, since count - 1 is the divisor.
Palette GreyPalette(size_t count, bool beginsWhite) {
    Palette palette;
    for (size_t i = 0; i < palette.size(); ++i) {
        const size_t last = count - 1, place = std::min(i, last);
        const auto level = static_cast<uint16_t>((beginsWhite ? last - place : place) * 65535 / last);
        palette[i] = {0, level, level, level};
    }
    return palette;
}

int16_t ChannelsOf(ZelPixelType type) {
    switch (type) {
        case kRgb: return 3;
        case kRgba:
        case kCmyk: return 4;
        case kIndexAndAlpha: return 2;
        default: return 1;
    }
}

// The offer must not be empty, and height and width must already be set. The list is this
// function's own copy, and whatever stands first in it after the call is taken, even when an error
// is returned.
ZelError AgreeOnType(IZelReceptorPixels& receptor, std::vector<ZelPixelType> offer, ZelRowOrder order,
                     ZelPixelFormat& format) {
    ZelImageSize size = {format.height, format.width};
    const ZelError error =
        receptor.InquireFormat(static_cast<int32_t>(offer.size()), offer.data(), 1, &size, 0, 1, &order);
    format.type = offer[0];
    format.channels = ChannelsOf(format.type);
    return error;
}

RowConverter::RowConverter(ZelPixelType from, ZelPixelType to, size_t width, const Palette& palette,
                           int transparentIndex)
    : from_(from), to_(to), width_(width), made_(from == to ? 0 : width * BytesOf(to) + 1) {
    for (size_t i = 0; i < palette.size(); ++i) {
        // An index outside the palette, such as -1, makes no colour transparent.
        const uint8_t alpha = static_cast<int>(i) == transparentIndex ? 0 : 255;
        colors_[i] = {HighByte(palette[i].red), HighByte(palette[i].green), HighByte(palette[i].blue), alpha};
    }
}

bool RowConverter::IsPossible(ZelPixelType from, ZelPixelType to) {
    return to == from || to == kRgb || (HasIndices(from) && (to == kRgba || to == kIndexed));
}

// Always copies four bytes, which is faster than three; the row has one to spare.
template <size_t kChannels>
void RowConverter::LookUp(const uint8_t* row) {
    // With alpha beside each index the step is 2, which skips the alpha bytes. For three channels,
    // each copy's fourth byte is overwritten by the next pixel; two pixels touch 7 bytes, hence
    // the extra one in made_.
    const size_t step = BytesOf(from_);
    uint8_t* const to = made_.data();
    for (size_t x = 0, width = width_; x < width; ++x)
        std::memcpy(to + x * kChannels, colors_[row[x * step]].data(), 4);
}

// The result points either into the caller's row or into made_, which the next call overwrites, so
// it must be used before then.
std::span<const uint8_t> RowConverter::Convert(const uint8_t* row) {
    const size_t channels = BytesOf(to_);
    if (from_ == to_ || width_ == 0) return {row, width_ * channels};
    if (from_ == kCmyk) {
        MixInks(row, width_, made_.data());
    } else if (HasIndices(from_) && to_ == kRgb) {
        LookUp<3>(row);
    } else if (HasIndices(from_) && to_ == kRgba) {
        LookUp<4>(row);
        // Replaces the alpha from the table with the row's own, written to every fourth byte from
        // the third offset on.
        if (from_ == kIndexAndAlpha) SpreadSamples({row, 8, 1, 2}, width_, made_.data() + 3, 4);
    } else {  // only the alpha goes
        for (size_t channel = 0; channel < channels; ++channel)
            SpreadSamples({row, 8, channel, BytesOf(from_)}, width_, made_.data() + channel, channels);
    }
    return {made_.data(), width_ * channels};
}

void SpreadSamples(const StoredSamples& from, size_t count, uint8_t* to, size_t toStep) {
    const auto [row, bits, first, step] = from;
    if (bits >= 8) {
        // Only the high byte of a wider sample is kept; in 16 bits on a little-endian machine that
        // is the second.
        const size_t size = bits / 8, highByte = std::endian::native == std::endian::little ? size - 1 : 0;
        const uint8_t* const samples = row + first * size + highByte;
        for (size_t i = 0; i < count; ++i) to[i * toStep] = samples[i * step * size];
        return;
    }
    const unsigned mask = (1u << bits) - 1;
    // Samples lie from the high bits down and aren't scaled. With 2 bits, sample 1 of 0x1B is
    // shifted right by 4 and masked to 1. The width must divide 8, as no sample is joined across
    // bytes.
    for (size_t i = 0, bit = first * bits; i < count; ++i, bit += step * bits)
        to[i * toStep] = static_cast<uint8_t>(row[bit / 8] >> (8 - bits - bit % 8) & mask);
}

// Zeroed memory, with at least one byte even for size 0, so that null always means too large or
// out of memory.
PixelBlock NewPixelBlock(uint64_t size) {
    if (size > kLargestPixelBlock) return nullptr;
    return PixelBlock(static_cast<uint8_t*>(std::calloc(std::max<uint64_t>(size, 1), 1)));
}

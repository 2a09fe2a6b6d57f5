// A Targa file: this header of 18 bytes, an id text, a colour map, and the rows from the bottom one up. Numbers are
// little-endian, colours are blue, green, red and perhaps alpha; those of 16 bits have five bits each, red highest.
//
// Packed files have packets in place of pixels: a byte n below 0x80 and n + 1 pixels, or 0x80 + n and one pixel
// that stands n + 1 times.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "modlets/framework/little_endian.h"

constexpr uint8_t kTargaRun = 0x80;
constexpr size_t kTargaLongestPacket = 128;

struct TargaHeader {
    enum Kind : uint8_t { kMapped = 1, kTrueColor = 2, kGrey = 3 };
    static constexpr uint8_t kPacked = 8;       // added to the kind
    static constexpr uint8_t kTopFirst = 0x20;  // in the descriptor
    using Bytes = std::array<uint8_t, 18>;

    uint8_t idLength = 0;
    uint8_t hasMap = 0;
    uint8_t imageType = 0;
    uint16_t mapFirst = 0, mapLength = 0;
    uint8_t mapBits = 0;
    uint16_t width = 0, height = 0;  // behind 4 bytes for a place on the screen
    uint8_t depth = 0;
    uint8_t descriptor = 0;

    int kind() const { return imageType & ~kPacked; }
    bool hasKnownKind() const { return kind() >= kMapped && kind() <= kGrey; }
    bool isPacked() const { return (imageType & kPacked) != 0; }
    size_t pixelBytes() const { return depth / 8u; }
    size_t rowBytes() const { return width * pixelBytes(); }
    size_t mapEntryBytes() const { return (mapBits + 7u) / 8; }
    // The descriptor that says no more than how many bits of a pixel are no colour.
    uint8_t usualDescriptor() const { return depth == 16 ? 1 : depth == 32 ? 8 : 0; }

    static TargaHeader From(const Bytes& bytes) {
        return {bytes[0],
                bytes[1],
                bytes[2],
                Little16(&bytes[3]),
                Little16(&bytes[5]),
                bytes[7],
                Little16(&bytes[12]),
                Little16(&bytes[14]),
                bytes[16],
                bytes[17]};
    }
    Bytes ToBytes() const {
        const auto low = [](uint16_t word) { return static_cast<uint8_t>(word); };
        const auto high = [](uint16_t word) { return static_cast<uint8_t>(word >> 8); };
        return {idLength,
                hasMap,
                imageType,
                low(mapFirst),
                high(mapFirst),
                low(mapLength),
                high(mapLength),
                mapBits,
                0,
                0,
                0,
                0,
                low(width),
                high(width),
                low(height),
                high(height),
                depth,
                descriptor};
    }
};

// Between the file's order of colours and that of receptors, either way. A fourth byte stays what it is.
template <size_t kPixelBytes>
void SwapRedAndBlue(const uint8_t* from, size_t count, uint8_t* to) {
    for (; count > 0; --count, from += kPixelBytes, to += kPixelBytes) {
        to[0] = from[2];
        to[1] = from[1];
        to[2] = from[0];
        if constexpr (kPixelBytes == 4) to[3] = from[3];
    }
}

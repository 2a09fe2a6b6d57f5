// One image on its way from a reader's rows into a Targa file.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "modlets/framework/pixel_rows.h"
#include "modlets/image/targa/targa_dither.h"
#include "modlets/image/targa/targa_format.h"
#include "zel/stream.h"

struct TargaOptions {
    int32_t depth = 24;  // 8, 16, 24 or 32
    bool isPacked = false;
};

class TargaEncoder {
 public:
    // RGB, RGBA or indexed, and not too large for the header.
    static bool Takes(const ZelPixelFormat& format);
    // The stream is open for writing, and must outlive the encoder.
    TargaEncoder(IZelStream& stream, const ZelPixelFormat& format, TargaOptions options);

    // Each answers whether all was written.
    bool WriteHeader();
    // Rows count from the top; those of a packed file must come from the bottom up. What a row lacks is 0.
    bool WriteRow(int32_t y, std::span<const uint8_t> given);

 private:
    const uint8_t* WholeRow(std::span<const uint8_t> given);
    void EncodePixels(int32_t y, const uint8_t* row);
    void PackRow();
    bool Write(std::span<const uint8_t> bytes);

    IZelStream& stream_;
    TargaHeader header_;
    const ZelPixelType rowType_;  // that the file's pixels are made from
    const size_t givenBits_;      // of a pixel
    const Palette colorMap_;
    RowConverter converter_;
    Dither dither_;
    std::vector<uint8_t> given_, samples_, stored_, packed_;
};

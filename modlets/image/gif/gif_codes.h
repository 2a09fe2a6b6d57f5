// The pixels of one GIF image: LZW codes of growing size, in blocks of up to 255 bytes. It never fails: a code
// that can't be is read as a near one that can, and behind the end of the data all pixels are 0. (giflib gives up
// on such files, and on first code sizes above 8, which is why it is not used.)
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "zel/stream.h"

// A run of blocks, each behind its length, up to one of length 0. Extensions have this form too.
class GifBlocks {
 public:
    explicit GifBlocks(IZelStream& stream) : stream_(stream) {}

    int NextByte() { return next_ < size_ || Refill() ? block_[next_++] : -1; }  // -1 at the end
    void SkipRest();

 private:
    bool Refill();

    IZelStream& stream_;
    std::array<uint8_t, 255> block_;
    size_t next_ = 0, size_ = 0;
    bool isOver_ = false;
};

class GifCodes {
 public:
    static constexpr int kLeastPixelBits = 2, kMostPixelBits = 11;

    GifCodes(IZelStream& stream, int pixelBits, size_t width);

    const uint8_t* NextRow();                // an index for each pixel; valid until the next call
    void SkipRest() { blocks_.SkipRest(); }  // the stream then stands behind the image

 private:
    static constexpr size_t kCodeCount = 4096;
    static constexpr size_t kChunk = 8;

    // The pixels that a code stands for: those of `head`, which are whole chunks, and then up to a chunk more.
    struct Entry {
        std::array<uint8_t, kChunk> tail;
        uint16_t head;
        uint16_t length;
    };

    void ResetTable();
    size_t NextCode();  // the end code when the data is used up
    void DecodeOne();
    void Put(size_t code);
    void Learn(size_t code, uint8_t pixel);

    GifBlocks blocks_;
    const size_t width_;
    const int pixelBits_;
    const size_t clearCode_, endCode_;

    uint32_t bits_ = 0;  // read but not used, the next one lowest
    int bitCount_ = 0;
    int codeSize_ = 0;
    size_t freeCode_ = 0;
    bool isCleared_ = true;  // no pixel since the table was reset
    bool isOver_ = false;
    size_t lastCode_ = 0;
    uint8_t lastFirstPixel_ = 0;
    std::array<Entry, kCodeCount> table_ = {};

    std::vector<uint8_t> pixels_;  // a row, and what its last code gives beyond it
    size_t taken_ = 0, made_ = 0;
};

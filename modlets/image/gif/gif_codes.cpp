/*
 * Turns the data blocks of one image into rows of colour indices. NextRow runs DecodeOne until a
 * row is there; each run takes a code from the blocks, appends its pixels at made_ and may add a
 * table entry. What a code gives beyond the row waits in pixels_ for the next call, so rows come
 * only in stored order.
 */
#include "modlets/image/gif/gif_codes.h"

#include <algorithm>
#include <cstring>

#include "modlets/framework/stream_bytes.h"

bool GifBlocks::Refill() {
    uint8_t length = 0;
    next_ = size_ = 0;
    if (!isOver_ && ReadSome(stream_, {&length, 1}) == 1) size_ = ReadSome(stream_, {block_.data(), length});
    // Once set, this stays set and nothing more is read, so SkipRest after a finished run can't
    // eat what stands behind it.
    isOver_ = size_ == 0;
    return !isOver_;
}

void GifBlocks::SkipRest() {
    while (Refill()) continue;
}

// Decoding goes on only while less than a row is there, so the buffer has to hold a row, the
// longest code and the bytes that Put writes too many.
GifCodes::GifCodes(IZelStream& stream, int pixelBits, size_t width)
    : blocks_(stream),
      width_(width),
      pixelBits_(pixelBits),
      clearCode_(size_t{1} << pixelBits),
      endCode_(clearCode_ + 1),
      pixels_(width + kCodeCount + kChunk) {
    for (size_t code = 0; code < clearCode_; ++code) table_[code] = {{static_cast<uint8_t>(code)}, 0, 1};
    ResetTable();
}

void GifCodes::ResetTable() {
    codeSize_ = pixelBits_ + 1;
    freeCode_ = endCode_ + 1;
    isCleared_ = true;
}

inline size_t GifCodes::NextCode() {
    for (; bitCount_ < codeSize_; bitCount_ += 8) {
        const int byte = blocks_.NextByte();
        if (byte < 0) return endCode_;
        bits_ |= static_cast<uint32_t>(byte) << bitCount_;
    }
    const size_t code = bits_ & ((1u << codeSize_) - 1);
    bits_ >>= codeSize_;
    bitCount_ -= codeSize_;
    return code;
}

// From the last chunk to the first. The last may write beyond the code's pixels, where the next ones go.
inline void GifCodes::Put(size_t code) {
    const Entry* entry = &table_[code];
    uint8_t* const start = &pixels_[made_];
    made_ += entry->length;
    // A code of 20 pixels is written at 16, 8 and 0; the chunk at 16 has 4 bytes too many, which
    // made_ doesn't count.
    for (uint8_t* at = start + (entry->length - 1u) / kChunk * kChunk;; at -= kChunk) {
        std::memcpy(at, entry->tail.data(), kChunk);
        if (at == start) break;
        entry = &table_[entry->head];
    }
}

// The next free code becomes that code's pixels and one more.
inline void GifCodes::Learn(size_t code, uint8_t pixel) {
    if (freeCode_ == kCodeCount) return;
    Entry& entry = table_[freeCode_++];
    entry = table_[code];
    const size_t place = entry.length++ % kChunk;
    // A full tail can't grow: 8 pixels and one more become the old code as head and a tail of 1.
    if (place == 0) entry.head = static_cast<uint16_t>(code);
    entry.tail[place] = pixel;
    if (freeCode_ == size_t{1} << codeSize_ && freeCode_ < kCodeCount) ++codeSize_;
}

inline void GifCodes::DecodeOne() {
    size_t code = NextCode();
    if (code == clearCode_) return ResetTable();
    if (isCleared_) {
        isCleared_ = false;
        // The first code after a reset must be a single pixel; any other, even the end code, is
        // read as 0.
        lastCode_ = code < clearCode_ ? code : 0;
        pixels_[made_++] = lastFirstPixel_ = static_cast<uint8_t>(lastCode_);
        return;
    }
    if (code == endCode_) {
        isOver_ = true;
        return;
    }
    const size_t start = made_;
    const bool isKnown = code < freeCode_;
    Put(isKnown ? code : lastCode_);
    // A code that is not in the table yet can only be the one learned below: the last code's
    // pixels and then their first again.
    if (!isKnown) pixels_[made_++] = lastFirstPixel_;
    // Codes beyond that one get no valid entry here, and the next Learn copies the entry of
    // lastCode_.
    if (code > freeCode_) code = 0;
    lastFirstPixel_ = pixels_[start];
    Learn(lastCode_, lastFirstPixel_);
    lastCode_ = code;
}

const uint8_t* GifCodes::NextRow() {
    if (made_ - taken_ < width_) {
        std::memmove(pixels_.data(), &pixels_[taken_], made_ - taken_);
        made_ -= taken_;
        taken_ = 0;
        while (made_ < width_ && !isOver_) DecodeOne();
        if (made_ < width_) std::fill_n(&pixels_[made_], width_ - made_, 0);
        made_ = std::max(made_, width_);
    }
    taken_ += width_;
    return &pixels_[taken_ - width_];
}

// The first image of a TIFF file on its way from a stream to rows of pixels. The decoding is libtiff's; here are
// its input from a stream and the gathering of rows from strips or tiles, with samples side by side or in planes.
//
// Only one band is held: the strips or tiles that have a row in common, as libtiff gives them.
#pragma once

#include <tiffio.h>

#include <cstdint>
#include <memory>
#include <vector>

#include "modlets/framework/pixel_rows.h"
#include "zel/stream.h"

class TiffDecoder {
 public:
    // The stream stands at its start and must outlive the decoder.
    explicit TiffDecoder(IZelStream& stream);
    bool isOpen() const { return file_ != nullptr; }  // libtiff takes it for a TIFF file

    // Describes the image in the file's own type. Grey and bilevel images are indices into a palette of greys.
    ZelError ReadHeader(ZelPixelFormat& format);
    bool isBilevel() const { return isGrey() && bits_ == 1; }
    bool isBlackZero() const { return photometric_ == PHOTOMETRIC_MINISBLACK; }

    // One byte for each sample, valid until the next call; null when the data is damaged. Rows are asked for one
    // after another, from the top.
    const uint8_t* ReadRow(uint32_t y);

 private:
    bool isGrey() const { return photometric_ == PHOTOMETRIC_MINISWHITE || isBlackZero(); }
    template <typename Value>
    Value Tag(uint32_t tag, Value whenMissing) const;
    int32_t Resolution(uint32_t tag) const;
    bool DescribeColors(ZelPixelFormat& format) const;
    bool ReadColorMap(ZelPixelFormat& format) const;
    ZelError PrepareBand();
    bool IsDecodedRowByRow() const;
    bool ReadBand(uint32_t top);
    uint8_t* Piece(size_t plane, size_t column) const;

    std::unique_ptr<TIFF, void (*)(TIFF*)> file_ = {nullptr, TIFFClose};
    uint32_t width_ = 0, height_ = 0;
    uint16_t photometric_ = 0, samples_ = 1, bits_ = 1;
    size_t channels_ = 0;  // samples that are wanted; a file may have more, or fewer

    // A piece is a strip or a tile.
    size_t pieceWidth_ = 0, pieceHeight_ = 0, pieceRowBytes_ = 0;
    size_t piecesAcross_ = 0;
    size_t planes_ = 1, samplesInPlane_ = 1;
    bool readsSingleRows_ = false;  // out of strips that are too large to hold; each row is then a piece
    PixelBlock band_;
    std::vector<uint8_t> row_;
};

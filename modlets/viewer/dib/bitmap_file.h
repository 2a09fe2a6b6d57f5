// Bitmap files: 1, 4, 8 or 24 bits a pixel, rows from bottom to top, plain or run-length packed. Little-endian:
//
//   14 bytes, optional   "BM", file size, 4 reserved, u32 position of the bits
//   header               u32 its size; 12: four 16-bit fields, colours of 3 bytes; else a ZelBitmapHeader and more
//   colour table         up to 8 bits a pixel
//   bits
#pragma once

#include "modlets/viewer/geometry.h"
#include "zel/stream.h"

// Safe to draw: there are as many bits as the header's image size says, and that is enough for plain rows. Colours
// and pixels that the file lacks are zeros.
struct DibImage {
    ZelBitmapInfo info;
    BitmapBits bits;
};

// From an open stream of that size, at its start.
ZelError ReadBitmapFile(IZelStream& stream, int32_t size, DibImage& image);

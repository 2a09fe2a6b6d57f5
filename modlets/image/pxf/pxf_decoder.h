// A PXF file on its way from a stream to a receptor. The file holds its image at seven sizes (levels), each half
// the one before and cut into tiles of 128 x 128 pixels. Numbers are little-endian.
//
//     0      header: 18 bytes of text, then 4 each: version, width, height, unit, resolution, samples, colour model
//     512    where each tile is: 4 bytes, level after level and row after row
//     tile   one block for each sample; a block is its kind and then: 0 all bytes, 1 a length of 4 and so many
//            packed bytes, 2 the one value of all
//
// One row of tiles is held at a time.
#pragma once

#include "zel/pixels.h"
#include "zel/stream.h"

// The stream stands at its start. Once BeginPixels was called EndPixels is too, and the first failure is the result.
ZelError DeliverPxf(IZelStream& stream, IZelReceptorPixels& receptor);

// The header of a WAVE file, which VOX files have too. The file is a row of chunks, each a name of four
// characters, a 32-bit size and so many bytes; numbers have their lowest byte first.
//
//     "RIFF"  "WAVE", and within it the others, in any order
//     "fmt "  tag 2, channels 2, frames a second 4, bytes a second 4, block 2, bits 2, [size of the tail 2, tail]
//     "data"  the samples
#pragma once

#include "zel/sound.h"

// From the start of an open file. Every coding but plain samples is named Microsoft ADPCM; whoever plays it looks
// at the tail. `whenChunksEnd` is the answer for a file that ends before all three were met; one that ends within
// a chunk gives kEndOfData.
ZelError ReadWaveHeader(IZelStream& file, ZelError whenChunksEnd, ZelSoundFormat& format);

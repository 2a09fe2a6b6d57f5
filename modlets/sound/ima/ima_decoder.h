// IMA ADPCM into signed samples of 16 bits. A packet is 64 samples of one channel: a header of 16 bits, highest
// byte first, with the upper 9 bits of the sample before and the index of the step; then codes of 4 bits, the low
// one of a byte first. Two channels take turns.
#pragma once

#include "modlets/sound/common/decompressor.h"

// One pass over the whole packets among the next iSize bytes. kPassDone when the input has ended.
ZelError InflateIma(const InflateParameters& run, IZelStream& in, IZelStream& out);

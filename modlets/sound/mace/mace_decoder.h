// MACE 3:1 and 6:1 into unsigned samples of 8 bits. A byte holds three codes of 3, 2 and 3 bits. At 3:1 each is a
// sample and the channels take turns of two bytes; at 6:1 each is two samples and a turn is one byte.
#pragma once

#include "modlets/sound/common/decompressor.h"

enum class MaceRatio { k3To1 = 3, k6To1 = 6 };
constexpr int32_t kMostMaceChannels = 16;

// One pass, in chunks that each start from silence.
ZelError InflateMace(MaceRatio ratio, const InflateParameters& run, IZelStream& in, IZelStream& out);

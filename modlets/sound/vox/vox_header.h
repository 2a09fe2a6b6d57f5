// A VOX file is a WAVE file whose samples a voice codec has coded; the codec tells from its start which of its
// classes that was.
#pragma once

#include "modlets/sound/common/sound_stream.h"
#include "modlets/sound/common/voice_codec.h"

struct VoxFile : SoundFile {
    int32_t voxCodecClass = 0;
    int32_t expansionRatio = 1;  // decoded bytes for a coded one, rounded up
};

ZelError ParseVoxStream(IZelStream& file, VoxFile& found);

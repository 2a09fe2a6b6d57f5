// A TDL file: a header of 36 bytes, highest byte first, and coded sound for which somebody else has the decoder.
//
//     0 start of the data   4 unused   8 frames a second   12 unused   16 leading frames   20 frames
//     24, 28 handed on as they are   32 bytes of a decoded sample (16 bits)   34 channels (16 bits)
#pragma once

#include "modlets/sound/common/sound_stream.h"
#include "modlets/sound/common/staging_block.h"

ZelError ParseTdlStream(IZelStream& file, SoundFile& found);

// Drives the decoder over a file. A decoding run begins with the first Read, wherever the file stands, and loses
// its leading frames; it lasts until the data ends or Stop.
class TdlExpansion {
 public:
    TdlExpansion(ZelRef<IZelTdlDecoder> decoder, IZelStream& file, const ZelSoundFormat& format);
    ~TdlExpansion() { Stop(); }

    // Gives nothing at the end. Where more waits than fits, it gives a multiple of 8 bytes.
    ZelError Read(std::span<uint8_t> into, int32_t& done);
    void Stop();  // drops what waits

 private:
    ZelError Step();
    void EndRun();

    StagingBlock block_;
    const ZelRef<IZelTdlDecoder> decoder_;
    IZelStream& file_;
    const int64_t leadingBytes_;
    int64_t toDrop_ = 0;
    bool isRunning_ = false;
};

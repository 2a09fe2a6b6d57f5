// Reads any bytes as a WAVE, a VOX and a TDL file, and as MACE and IMA data: nothing may crash or hang, and the
// places that a header names fit together.
#include <cstdlib>

#include "modlets/sound/common/wave_header.h"
#include "modlets/sound/ima/ima_decoder.h"
#include "modlets/sound/mace/mace_decoder.h"
#include "modlets/sound/tdl/tdl_file.h"
#include "modlets/sound/vox/vox_header.h"
#include "modlets/sound/vox_decompressor/vox_decoder.h"
#include "tests/modlets/sound/codecs/tdl_coding.h"
#include "tests/modlets/text_stream.h"

// The tests' codec, linked and not loaded.
const VoiceCodec* StartedVoiceCodec() {
    // Static, so that the pointer returned stays valid after the call. VCTSYSTEMINIT runs again at
    // each call and is given the same two fields to fill.
    static VoiceCodec codec = {VCTSYSTEMCLEANUP, VCTUTILITYGETINPUTINFO, VCTCODECGETCLASSINFO,
                               DCMPVOXINIT,      DCMPVOXCONVERT,         DCMPVOXFREE};
    VCTSYSTEMINIT(&codec.system, &codec.classCount);
    return &codec;
}

namespace {

struct TdlDecoder final : TdlCoding<player::PlainObject<IZelTdlDecoder>> {};

// Lets a reader be given its starting position within the call itself. The result of the move is
// dropped, so the reader runs even if the position was refused.
IZelStream& At(IZelStream& file, int32_t position) {
    (void)file.SetPosition(position);
    return file;
}

void Check(const ZelSoundFormat& format) {
    // The least of the four is below zero as soon as one of them is. The sum is made in 64 bits:
    // an offset and a size of 2,000,000,000 each give 4,000,000,000, which 32 bits would not hold.
    if (std::min({format.dataOffset, format.dataSize, format.frameCount, format.blockAlign}) < 0 ||
        int64_t{format.dataOffset} + format.dataSize != format.endPosition)
        std::abort();
}

void TryVox(IZelStream& file, int32_t size) {
    VoxFile vox;
    if (ParseVoxStream(file, vox) != ZelError::kOk) return;
    Check(vox.soundFormat);
    StagingBlock out;
    VoxDecoder decoder(*StartedVoiceCodec());
    if (decoder.Start(static_cast<uint32_t>(vox.voxCodecClass), vox.soundFormat.channels) == ZelError::kOk)
        (void)decoder.Decode(At(file, vox.soundFormat.dataOffset), size, out);
}

void TryTdl(IZelStream& file, int32_t size) {
    SoundFile tdl;
    if (ParseTdlStream(At(file, 0), tdl) != ZelError::kOk) return;
    Check(tdl.soundFormat);
    TdlExpansion expansion(ZelRef<IZelTdlDecoder>(new TdlDecoder), file, tdl.soundFormat);
    std::vector<uint8_t> buffer(static_cast<size_t>(size));
    // The 1 only lets the loop begin; after that, done is what the last Read reported. The loop
    // ends at an error or at a Read that gives nothing, and a count above the buffer's size ends
    // the program.
    for (int32_t done = 1; done > 0 && expansion.Read(buffer, done) == ZelError::kOk;)
        if (done > size) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size == 0) return 0;
    TextStream file({data, data + size});
    // The last byte gives 0 to 255 * 37 = 9435, the middle one a channel count from 1 to
    // kMostMaceChannels. Both indexes need at least one byte, hence the return above.
    const InflateParameters run = {data[size - 1] * 37, data[size / 2] % kMostMaceChannels + 1};
    ZelSoundFormat format;
    if (ReadWaveHeader(file, ZelError::kUnsupportedFormat, format) == ZelError::kOk) Check(format);
    TryVox(file, run.iSize);
    TryTdl(file, run.iSize);
    // Shared by both decoders below. An even input length picks the 3:1 ratio for MACE, an odd one
    // 6:1.
    StagingBlock out;
    (void)InflateMace(size % 2 == 0 ? MaceRatio::k3To1 : MaceRatio::k6To1, run, At(file, 0), out);
    (void)InflateIma(run, At(file, 0), out);
    return 0;
}

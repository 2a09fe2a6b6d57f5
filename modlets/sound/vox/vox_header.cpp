/*
 * Fills in a VoxFile in two steps: the WAVE header gives the sound format, then the voice codec is
 * shown the start of the file and tells the class. From the numbers of that class ParseVoxStream
 * works out the expansion ratio by which the stream sizes its passes.
 */
#include "modlets/sound/vox/vox_header.h"

#include "modlets/framework/stream_bytes.h"
#include "modlets/sound/common/wave_header.h"

namespace {

ZelError FindCodecClass(IZelStream& file, VctClassInfo& found) {
    // Zeroed, because a short file fills only part of it and the codec is told no length.
    std::array<uint8_t, kVctFileStartSize> start = {};
    ZelError error = file.SetPosition(0);
    if (error == ZelError::kOk) error = ReadAll(file, start, ZelError::kOk);  // a file may be shorter
    if (error != ZelError::kOk) return error;
    const VoiceCodec* const codec = StartedVoiceCodec();
    if (codec == nullptr) return kNoVoiceCodec;
    VctBlock request = {.system = codec->system, .input = {kVctCoded, kVctFileStart, start.data()}};
    VctInputInfo input;
    if (codec->getInputInfo(&request, &input) != 0) return ZelError::kUnsupportedFormat;
    return codec->FindClass(input.codecClass, found);
}

}  // namespace

ZelError ParseVoxStream(IZelStream& file, VoxFile& found) {
    ZelSoundFormat& format = found.soundFormat;
    VctClassInfo info;
    ZelError error = ReadWaveHeader(file, ZelError::kEndOfData, format);
    if (error == ZelError::kOk) error = FindCodecClass(file, info);
    if (error != ZelError::kOk) return error;
    // The divisor is divided by below.
    if (info.isUsable == 0 || info.divisor == 0) return ZelError::kUnsupportedFormat;
    const auto product = static_cast<uint16_t>(uint64_t{info.factors[0]} * info.factors[1] * info.factors[2]);
    found.voxCodecClass = static_cast<int32_t>(info.codecClass);
    // Even an exact quotient goes up by one: a product of 2560 and a divisor of 320 give 9.
    found.expansionRatio = static_cast<int32_t>(product / info.divisor + 1);
    format.compressionId = kZelCodingVox;
    format.blockAlign = static_cast<int32_t>(int64_t{format.channels} * format.bitsPerSample / 8);
    format.totalFrames = format.frameCount;
    return ZelError::kOk;
}

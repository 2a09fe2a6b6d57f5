/*
 * Decodes voice frames through the codec's functions, with two fixed buffers that decoderBlock_
 * points to. Start must succeed before Decode, as it fills that block and sets unitBytes_. Decode
 * reads the input in pieces, and Convert runs the codec over each piece and writes what comes out.
 */
#include "modlets/sound/vox_decompressor/vox_decoder.h"

#include <algorithm>
#include <numeric>

VoxDecoder::~VoxDecoder() {
    // Start sets unitBytes_ just before initDecoder, so a positive value marks a decoder to be
    // freed.
    if (unitBytes_ > 0) codec_.freeDecoder(&decoderBlock_);
}

ZelError VoxDecoder::Start(uint32_t codecClass, int32_t channels) {
    constexpr int32_t kRate = 8000;
    VctClassInfo info;
    const ZelError error = codec_.FindClass(codecClass, info);
    if (error != ZelError::kOk) return error;
    // A frame of zero bits would make unitBytes_ zero, and Decode divides by it.
    if (info.frameBits == 0 || info.frameBits > kCapacity) return ZelError::kUnsupportedFormat;
    const auto channelCount = static_cast<uint16_t>(channels);
    decoderBlock_ = {
        .system = codec_.system,
        .input = {kVctCoded, kVctFrames, input_.data(), 0, 0, kRate, 0, channelCount},
        .output = {kVctSamples, kVctFrames, output_.data(), kCapacity, 0, kRate, 16, channelCount},
        .codecClass = codecClass};
    // The fewest bytes that hold whole frames: for 54 bits the common multiple is 216, so 27 bytes
    // with four frames.
    unitBytes_ = static_cast<int32_t>(std::lcm(info.frameBits, 8u) / 8);
    codec_.initDecoder(&decoderBlock_);
    return ZelError::kOk;
}

ZelError VoxDecoder::Decode(IZelStream& in, int32_t most, IZelStream& out) {
    int32_t position = 0, end = 0;
    ZelError error = in.GetPosition(&position);
    if (error == ZelError::kOk) error = in.GetEnd(&end);
    int32_t toRead = std::min(most, end - position);
    // With units of 27 bytes, 100 become 81; less than one unit is tried as it is.
    if (toRead > unitBytes_) toRead -= toRead % unitBytes_;
    while (error == ZelError::kOk && toRead > 1) {
        int32_t count = 0;
        error = in.Read(input_.data(), std::min(toRead, kCapacity), &count);
        if (error == ZelError::kOk) error = Convert(count, out);
        if (error != ZelError::kOk) break;
        const int32_t consumed = decoderBlock_.input.offset;
        position += consumed;
        // If the codec took nothing, reading the same bytes again would never end, so the loop
        // stops.
        toRead = consumed == 0 ? 0 : toRead - consumed;
        if (consumed < count) error = in.SetPosition(position);  // a broken frame is read again, whole
    }
    return error;
}

// Until the codec neither takes nor gives anything.
ZelError VoxDecoder::Convert(int32_t count, IZelStream& out) {
    VctData &input = decoderBlock_.input, &output = decoderBlock_.output;
    for (input.offset = 0; input.offset < count;) {
        const int32_t before = input.offset;
        // The input offset runs on through the piece, while the output starts at 0 each time
        // because it has just been written out.
        input.size = count - before;
        output.offset = 0;
        codec_.convert(&decoderBlock_);
        // The offsets come from the codec and are tested before they serve as a length for Write
        // or as a file position.
        if (input.offset < before || input.offset > count || output.offset < 0 || output.offset > kCapacity)
            return ZelError::kDamagedMedia;
        if (input.offset == before && output.offset == 0) break;
        const ZelError error = out.Write(output_.data(), output.offset, nullptr);
        if (error != ZelError::kOk) return error;
    }
    return ZelError::kOk;
}

// One decoding run of the voice codec, from Start to the decoder's destruction.
#pragma once

#include <vector>

#include "modlets/sound/common/voice_codec.h"
#include "zel/stream.h"

class VoxDecoder {
 public:
    explicit VoxDecoder(const VoiceCodec& codec) : codec_(codec) {}
    ~VoxDecoder();
    VoxDecoder(const VoxDecoder&) = delete;
    VoxDecoder& operator=(const VoxDecoder&) = delete;

    ZelError Start(uint32_t codecClass, int32_t channels);
    // Takes whole frames among the next `most` bytes and leaves `in` behind them.
    ZelError Decode(IZelStream& in, int32_t most, IZelStream& out);

 private:
    ZelError Convert(int32_t count, IZelStream& out);

    static constexpr int32_t kCapacity = 65536;
    const VoiceCodec& codec_;
    std::vector<uint8_t> input_ = std::vector<uint8_t>(kCapacity), output_ = input_;
    VctBlock decoderBlock_;
    int32_t unitBytes_ = 0;  // of the fewest frames that fill whole bytes; 0 until started
};

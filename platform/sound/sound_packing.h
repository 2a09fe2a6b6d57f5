// The four-bit differential packing of sound (wave format tag 2). Data comes in blocks of fixed size, each
// with a start of its own, so decoding can begin at any block.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/sound/sound.h"

namespace platform {

class PackedSound {
 public:
    // Null when the format makes no sense.
    static std::unique_ptr<PackedSound> FromFormat(const WaveFormat& format);

    int framesPerBlock() const { return framesPerBlock_; }

    // Whole blocks become signed 16-bit samples. A damaged block becomes silence of the same length.
    std::vector<uint8_t> Decode(std::span<const uint8_t> blocks) const;

 private:
    struct Coefficients {
        int16_t last;
        int16_t beforeLast;
    };

    bool DecodeBlock(std::span<const uint8_t> block, std::vector<int16_t>& samples) const;

    size_t channels_ = 1;
    size_t blockSize_ = 0;
    int framesPerBlock_ = 0;
    std::vector<Coefficients> coefficients_;
};

}  // namespace platform

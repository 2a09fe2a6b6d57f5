// A block:
//
//   for each channel   u8   number of a coefficient pair
//   for each channel   i16  first step size
//   for each channel   i16  second sample
//   for each channel   i16  first sample
//   then               4-bit differences, the high half of a byte first, the channels in turn
//
// The format's additional bytes: u16 frames in a block, u16 number of pairs, the pairs (i16, i16) in 1/256.
#include "platform/sound/sound_packing.h"

#include <algorithm>

namespace platform {
namespace {

constexpr size_t kBlockStartPerChannel = 7;
constexpr int kSmallestStep = 16;

// How the step size changes with each difference, in 1/256.
constexpr std::array<int, 16> kStepChange = {230, 230, 230, 230, 307, 409, 512, 614,
                                             768, 614, 512, 409, 307, 230, 230, 230};

int16_t ReadI16(std::span<const uint8_t> bytes, size_t at) {
    return static_cast<int16_t>(static_cast<uint16_t>(bytes[at] | bytes[at + 1] << 8));
}

int16_t CutTo16(int value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); }

}  // namespace

std::unique_ptr<PackedSound> PackedSound::FromFormat(const WaveFormat& format) {
    if (format.bitsPerSample != 4 || format.channels < 1 || format.channels > 2) return nullptr;
    PackedSound sound;
    sound.channels_ = static_cast<size_t>(format.channels);
    size_t start = kBlockStartPerChannel * sound.channels_;
    if (format.blockAlign <= static_cast<int>(start) || format.extra.size() < 8) return nullptr;
    sound.blockSize_ = static_cast<size_t>(format.blockAlign);
    // A block holds as many frames as fit, unless the format says fewer.
    int room = static_cast<int>((sound.blockSize_ - start) * 2 / sound.channels_) + 2;
    int told = static_cast<uint16_t>(ReadI16(format.extra, 0));
    sound.framesPerBlock_ = told >= 2 && told < room ? told : room;
    size_t pairs = static_cast<uint16_t>(ReadI16(format.extra, 2));
    pairs = std::min(pairs, (format.extra.size() - 4) / 4);
    for (size_t i = 0; i < pairs; ++i) {
        sound.coefficients_.push_back({ReadI16(format.extra, 4 + 4 * i), ReadI16(format.extra, 6 + 4 * i)});
    }
    bool allZero =
        std::all_of(sound.coefficients_.begin(), sound.coefficients_.end(),
                    [](const Coefficients& pair) { return pair.last == 0 && pair.beforeLast == 0; });
    if (allZero) return nullptr;
    return std::make_unique<PackedSound>(std::move(sound));
}

std::vector<uint8_t> PackedSound::Decode(std::span<const uint8_t> blocks) const {
    std::vector<uint8_t> bytes;
    std::vector<int16_t> samples;
    size_t samplesPerBlock = static_cast<size_t>(framesPerBlock_) * channels_;
    bytes.reserve(blocks.size() / blockSize_ * samplesPerBlock * 2);
    for (; blocks.size() >= blockSize_; blocks = blocks.subspan(blockSize_)) {
        samples.clear();
        if (!DecodeBlock(blocks.first(blockSize_), samples)) samples.assign(samplesPerBlock, 0);
        for (int16_t sample : samples) {
            bytes.push_back(static_cast<uint8_t>(sample));
            bytes.push_back(static_cast<uint8_t>(sample >> 8));
        }
    }
    return bytes;
}

bool PackedSound::DecodeBlock(std::span<const uint8_t> block, std::vector<int16_t>& samples) const {
    struct Channel {
        Coefficients pair{};
        int step = 0;
        int last = 0;
        int beforeLast = 0;
    };
    std::array<Channel, 2> channels;
    for (size_t i = 0; i < channels_; ++i) {
        if (block[i] >= coefficients_.size()) return false;
        size_t words = channels_ + 2 * i;
        channels[i] = {coefficients_[block[i]], ReadI16(block, words), ReadI16(block, words + 2 * channels_),
                       ReadI16(block, words + 4 * channels_)};
    }
    for (size_t i = 0; i < channels_; ++i) samples.push_back(static_cast<int16_t>(channels[i].beforeLast));
    for (size_t i = 0; i < channels_; ++i) samples.push_back(static_cast<int16_t>(channels[i].last));

    size_t count = (static_cast<size_t>(framesPerBlock_) - 2) * channels_;
    std::span<const uint8_t> packed = block.subspan(kBlockStartPerChannel * channels_);
    for (size_t i = 0; i < count; ++i) {
        unsigned bits = i % 2 == 0 ? packed[i / 2] >> 4 : packed[i / 2] & 15U;
        int difference = bits < 8 ? static_cast<int>(bits) : static_cast<int>(bits) - 16;
        Channel& channel = channels[i % channels_];
        int64_t expected = (int64_t{channel.last} * channel.pair.last +
                            int64_t{channel.beforeLast} * channel.pair.beforeLast) >>
                           8;
        int sample = CutTo16(static_cast<int>(expected) + difference * channel.step);
        channel.beforeLast = channel.last;
        channel.last = sample;
        // A damaged block may grow its step without end; beyond this every difference reaches the limit.
        channel.step = std::clamp(kStepChange[bits] * channel.step / 256, kSmallestStep, 0x7FFF * 16);
        samples.push_back(static_cast<int16_t>(sample));
    }
    return true;
}

}  // namespace platform

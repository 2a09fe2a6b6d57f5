/*
 * Expands MACE codes into 8-bit samples by moving a level up and down in steps that adapt.
 * InflateMace reads the input in chunks, and DecodeChunk runs one Channel for each sound channel
 * over a chunk, picking that channel's bytes and filling its places in the shared buffer. A
 * Channel carries its state from byte to byte, so the bytes must reach it in order.
 */
#include "modlets/sound/mace/mace_decoder.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "modlets/sound/mace/mace_steps.h"

namespace {

struct CodeKind {
    int mask;
    int firstStep;        // in a row of kMaceSteps
    int indexChanges[4];  // mirrored like the steps
};
// The two-bit codes use places 4 and 5 of a row, behind the four of the three-bit codes.
constexpr CodeKind kThreeBits = {7, 0, {-13, 8, 76, 222}}, kTwoBits = {3, 4, {-18, 140}};

// Too low a value does not become the lowest one.
int Clip(int value) { return value < -32768 ? -32767 : std::min(value, 32767); }

class Channel {
 public:
    Channel(uint8_t* samples, size_t stride) : samples_(samples), stride_(stride) {}

    // Takes the codes from the low bits upwards, whereas Decode6To1 starts at the high ones.
    void Decode3To1(int byte) {
        for (const int step :
             {Step(byte, kThreeBits), Step(byte >> 3, kTwoBits), Step(byte >> 5, kThreeBits)}) {
            const int current = Clip(step + level_);
            Put(current);
            // An eighth leaks away after each sample, so the level sinks back towards silence: 800
            // becomes 700.
            level_ = current - (current >> 3);
        }
    }
    void Decode6To1(int byte) {
        for (const int step :
             {Step(byte >> 5, kThreeBits), Step(byte >> 3, kTwoBits), Step(byte, kThreeBits)}) {
            // The exclusive or is non-negative just when both signs agree; steps that keep the
            // direction of the last value raise the factor.
            factor_ = Clip((previous_ ^ step) >= 0 ? factor_ + 506 : factor_ - 314);
            const int sum = Clip(step + level_), current = sum >> 1;
            // Both numbers are within 16 bits, so the product fits an int.
            level_ = static_cast<int16_t>(sum * factor_ >> 15);
            // Two samples are drawn from the last three values. With 0, 800 and 1600 the slope is
            // -400, and the samples are 1200 and 2000.
            const int slope = (beforePrevious_ - current) >> 2;
            Put(beforePrevious_ + previous_ - slope);
            Put(previous_ + current + slope);
            beforePrevious_ = std::exchange(previous_, current);
        }
    }

 private:
    int Step(int bits, const CodeKind& kind) {
        // The upper half of the codes mirrors the lower: three-bit code 6 reads the entry of code
        // 1, and a step of 10 there becomes -11.
        const int code = bits & kind.mask, size = std::min(code, kind.mask - code);
        const int step = kMaceSteps[index_ >> 4 & 127][kind.firstStep + size];
        // The index moves after the step was read, and loses a thirty-second of itself: 320 with
        // size 3 becomes 320 + 222 - 10 = 532, which is row 33.
        index_ = std::max(index_ + kind.indexChanges[size] - (index_ >> 5), 0);
        return size == code ? step : -step - 1;
    }
    // Keeps the high byte and makes it unsigned, so that 0 is stored as 128.
    void Put(int value) { samples_[stride_ * count_++] = static_cast<uint8_t>(value >> 8 ^ 0x80); }

    uint8_t* const samples_;
    const size_t stride_;
    size_t count_ = 0;
    int index_ = 0, level_ = 0, factor_ = 0, previous_ = 0, beforePrevious_ = 0;
};

std::vector<uint8_t> DecodeChunk(MaceRatio ratio, size_t channels, std::span<const uint8_t> coded) {
    std::vector<uint8_t> samples(coded.size() * static_cast<size_t>(ratio));
    const size_t turn = ratio == MaceRatio::k3To1 ? 2 : 1, round = turn * channels;
    // With less than one round there may be no sample c to point at, so no channel is made.
    for (size_t c = 0; c < channels && round <= coded.size(); ++c) {
        Channel channel(&samples[c], channels);
        for (size_t start = 0; start + round <= coded.size(); start += round)
            for (const uint8_t byte : coded.subspan(start + c * turn, turn))
                ratio == MaceRatio::k3To1 ? channel.Decode3To1(byte) : channel.Decode6To1(byte);
    }
    return samples;
}

}  // namespace

ZelError InflateMace(MaceRatio ratio, const InflateParameters& run, IZelStream& in, IZelStream& out) {
    // Decoded chunks stay within 65536 bytes, and the multiple of 4 holds whole stereo rounds:
    // 21844 coded bytes at 3:1, 10920 at 6:1.
    const int32_t chunk = 65536 / static_cast<int32_t>(ratio) / 4 * 4;
    std::vector<uint8_t> coded(static_cast<size_t>(chunk));
    for (int32_t left = run.iSize, count = 0; left > 0; left -= count) {
        const ZelError reading = in.Read(coded.data(), std::min(left, chunk), &count);
        if (reading != ZelError::kOk && reading != ZelError::kEndOfData) return reading;
        if (count == 0) break;
        const std::vector<uint8_t> samples = DecodeChunk(ratio, static_cast<size_t>(run.numChannels),
                                                         std::span(coded).first(static_cast<size_t>(count)));
        const ZelError error = out.Write(samples.data(), static_cast<int32_t>(samples.size()), nullptr);
        if (error != ZelError::kOk) return error;
        if (reading != ZelError::kOk) break;
    }
    return ZelError::kPassDone;
}

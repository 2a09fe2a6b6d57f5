/*
 * Turns coded packets of 34 bytes into 64 samples each by adding or subtracting steps whose size
 * adapts to the codes. InflateIma reads up to 16 packets at a time and hands them to WritePackets,
 * which decodes them one after another into one array, weaves two channels together and writes the
 * result. No state passes from packet to packet, as each header sets the sample and the step index
 * anew.
 */
#include "modlets/sound/ima/ima_decoder.h"

#include <algorithm>
#include <bit>
#include <span>

namespace {

constexpr size_t kHeaderSize = 2, kPacketSize = 34, kPacketSamples = 64;
// Even, so that a full batch does not part the two packets of a stereo pair.
constexpr size_t kPacketsAtOnce = 16;

constexpr std::array<int, 8> kIndexChanges = {-1, -1, -1, -1, 2, 4, 6, 8};
constexpr std::array<int, 89> kSteps = {
    7,    8,     9,     10,    11,    12,    13,    14,    16,    17,    19,    21,    23,    25,   28,
    31,   34,    37,    41,    45,    50,    55,    60,    66,    73,    80,    88,    97,    107,  118,
    130,  143,   157,   173,   190,   209,   230,   253,   279,   307,   337,   371,   408,   449,  494,
    544,  598,   658,   724,   796,   876,   963,   1060,  1166,  1282,  1411,  1552,  1707,  1878, 2066,
    2272, 2499,  2749,  3024,  3327,  3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845, 8630,
    9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
constexpr int kLastIndex = kSteps.size() - 1;

// The packet may be cut off. Answers the end of its samples.
int16_t* DecodePacket(std::span<const uint8_t> packet, int16_t* samples) {
    // The low 7 bits belong to the index and count as zero here: bytes 0x12 0x85 give the sample
    // 0x1280 and index 5.
    int sample = static_cast<int16_t>(packet[0] << 8 | (packet[1] & 0x80));
    // Seven bits reach 127 but the table ends at 88.
    int index = std::min(packet[1] & 0x7F, kLastIndex);
    for (const uint8_t byte : packet.subspan(kHeaderSize)) {
        for (const int code : {byte & 15, byte >> 4}) {
            const int step = kSteps[static_cast<size_t>(index)];
            // At index 8 the step is 16; code 5 then changes the sample by 2 + 16 + 4 = 22 and
            // moves the index to 12.
            const int change =
                (step >> 3) + (code & 4 ? step : 0) + (code & 2 ? step >> 1 : 0) + (code & 1 ? step >> 2 : 0);
            sample = std::clamp(code & 8 ? sample - change : sample + change, -32768, 32767);
            index = std::clamp(index + kIndexChanges[code & 7], 0, kLastIndex);
            *samples++ = static_cast<int16_t>(sample);
        }
    }
    return samples;
}

void InterleavePair(int16_t* samples) {
    std::array<int16_t, 2 * kPacketSamples> pair;
    std::copy_n(samples, pair.size(), pair.begin());
    // Place 0 takes pair[0], place 1 pair[64], place 2 pair[1], place 3 pair[65].
    for (size_t i = 0; i < pair.size(); ++i) samples[i] = pair[i % 2 * kPacketSamples + i / 2];
}

ZelError WritePackets(std::span<const uint8_t> coded, int32_t channels, IZelStream& out) {
    // The samples are written as they lie in memory, so the low byte comes first only on such a
    // machine.
    static_assert(std::endian::native == std::endian::little);
    std::array<int16_t, kPacketsAtOnce * kPacketSamples> samples;
    int16_t* end = samples.data();
    // A remainder of no more than a header holds no codes and is skipped.
    for (size_t start = 0; start + kHeaderSize < coded.size(); start += kPacketSize)
        end = DecodePacket(coded.subspan(start, std::min(kPacketSize, coded.size() - start)), end);
    const auto count = static_cast<size_t>(end - samples.data());
    // InterleavePair touches 128 samples, so only complete pairs are counted: 1024 stereo samples
    // make 8.
    const size_t pairs = channels > 1 ? count / (static_cast<size_t>(channels) * kPacketSamples) : 0;
    for (size_t i = 0; i < pairs; ++i) InterleavePair(&samples[i * 2 * kPacketSamples]);
    return count == 0 ? ZelError::kOk : out.Write(samples.data(), static_cast<int32_t>(2 * count), nullptr);
}

}  // namespace

ZelError InflateIma(const InflateParameters& run, IZelStream& in, IZelStream& out) {
    std::array<uint8_t, kPacketsAtOnce * kPacketSize> coded;
    // A tail shorter than a packet is left unread: an iSize of 100 means 68 bytes.
    for (int32_t left = run.iSize - run.iSize % int32_t{kPacketSize}, count = 0; left > 0; left -= count) {
        const int32_t wanted = std::min<int32_t>(left, coded.size());
        ZelError error = in.Read(coded.data(), wanted, &count);
        // Bytes that arrive together with the end are still decoded; the short count then gives
        // kPassDone below.
        if (error == ZelError::kOk || error == ZelError::kEndOfData)
            error = WritePackets(std::span(coded).first(static_cast<size_t>(count)), run.numChannels, out);
        if (error != ZelError::kOk) return error;
        if (count < wanted) return ZelError::kPassDone;
    }
    return ZelError::kOk;
}

#include "player/media/import/old_sound.h"

#include <array>

#include "player/media/import/media_streams.h"

namespace player {

namespace {

constexpr size_t kOldHeaderSize = 48;

bool BeginsAsWave(std::span<const uint8_t> start) {
    ByteReader in(start);
    const std::string container = in.Text(4);
    in.Skip(4);
    return container == "RIFF" && in.Text(4) == "WAVE";
}

// Packed sounds have the same header with a lower data rate. Two of the usual rates are no whole numbers.
bool HoldsPlainSamples(const SoundInfo& info) {
    if (info.sampleRate <= 0 || info.channelCount == 0 || (info.sampleSize != 8 && info.sampleSize != 16))
        return false;
    return info.dataRate / (info.channelCount * info.sampleSize / 8) == info.sampleRate;
}

Bytes WaveFileOf(const SoundInfo& info, std::span<const uint8_t> samples) {
    constexpr uint32_t kFormatSize = 16, kHeadsSize = 36;
    constexpr uint16_t kPlainSamples = 1;
    const auto frameSize = static_cast<uint16_t>(info.channelCount * info.sampleSize / 8);
    ByteWriter out;
    out.Text("RIFF");
    out.U32(static_cast<uint32_t>(kHeadsSize + samples.size()));
    out.Text("WAVEfmt ");
    out.U32(kFormatSize);
    out.U16(kPlainSamples);
    out.U16(static_cast<uint16_t>(info.channelCount));
    out.I32(info.sampleRate);
    out.I32(info.sampleRate * frameSize);
    out.U16(frameSize);
    out.U16(static_cast<uint16_t>(info.sampleSize));
    out.Text("data");
    out.U32(static_cast<uint32_t>(samples.size()));
    out.Raw(samples);
    return out.Take();
}

double SoundRateFromCode(int code, double otherwise) {
    constexpr std::array kRates = {5563.6363525390625, 7418.18180847168, 11025.0, 22050.0, 11025.0, 22050.0};
    return code >= 1 && code <= std::ssize(kRates) ? kRates[static_cast<size_t>(code - 1)] : otherwise;
}

}  // namespace

SoundInfo ReadOldSoundHeader(std::span<const uint8_t> data) {
    ByteReader in(data);
    SoundInfo info;
    in.Skip(6);
    info.size = in.I32();
    in.Skip(14);
    info.channelCount = in.U8();
    in.Skip(1);
    info.sampleSize = in.U8();
    const int code = in.U8();
    const double rate = SoundRateFromCode(code, in.F64());
    info.sampleRate = rate > 0 && rate < INT32_MAX ? static_cast<int32_t>(rate) : 0;
    in.Skip(2);
    info.dataRate = in.I32();
    return info;
}

ZelError OldSoundAsWave(ZelRef<IZelStream>& stream) {
    Bytes bytes;
    ZelError error = ReadStreamStart(*stream, kOldHeaderSize, bytes);
    if (error != ZelError::kOk || BeginsAsWave(bytes)) return error;
    const SoundInfo info = ReadOldSoundHeader(bytes);
    if (bytes.size() < kOldHeaderSize || !HoldsPlainSamples(info)) return ZelError::kUnsupportedFormat;
    error = ReadStreamStart(*stream, SIZE_MAX, bytes);
    if (error != ZelError::kOk) return error;
    stream =
        NewBytesStream(std::make_shared<Bytes>(WaveFileOf(info, std::span(bytes).subspan(kOldHeaderSize))));
    return error;
}

}  // namespace player

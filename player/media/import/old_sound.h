// Sounds of older pieces and of buttons, for which no plug-in has a reader. They are WAVE files, or plain samples
// behind a header of 48 bytes:
//
//    6 u32 length     24 u8 channels     26 u8 bits of a sample     27 u8 code of the rate
//   28 the rate as a real, for other codes     38 u32 bytes a second
#pragma once

#include <span>

#include "player/store/records/media_record.h"
#include "zel/stream.h"

namespace player {

inline constexpr char kOldSoundFormat[] = "kZelCfFormat_Q3Snd";
inline constexpr char kWaveFormat[] = "kZelCfFormat_WAV";

struct SoundInfo {
    int32_t size = 0;  // bytes of sound
    int32_t channelCount = 0;
    int32_t sampleSize = 0;  // bits
    int32_t sampleRate = 0;
    int32_t dataRate = 0;  // bytes a second
};

SoundInfo ReadOldSoundHeader(std::span<const uint8_t> data);  // what is missing reads 0

// Puts a WAVE file in the place of a closed stream; kUnsupportedFormat when it holds neither form.
ZelError OldSoundAsWave(ZelRef<IZelStream>& stream);

}  // namespace player

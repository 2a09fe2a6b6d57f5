// Where sound goes once it is plain samples: to the sound card, or to a sink that only takes its time. A line
// plays what it is given in order and tells how far it is. Card lines are played by the card's own thread,
// which touches nothing but their samples.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <vector>

namespace platform {

struct SampleFormat {
    int channels = 1;  // 1 or 2
    int bits = 8;      // 8 unsigned, 16 signed
    int rate = 11025;  // frames a second; a frame is one sample of each channel

    size_t frameSize() const { return static_cast<size_t>(channels * bits / 8); }
};

class SoundLine {
 public:
    virtual ~SoundLine() = default;
    virtual void Add(std::vector<uint8_t> samples) = 0;  // whole frames
    virtual uint64_t FramesPlayed() = 0;                 // since the start or Clear
    virtual void SetPaused(bool paused) = 0;
    virtual void Clear() = 0;
};

// The sound card is opened by the first line, never earlier. Null without one.
std::unique_ptr<SoundLine> OpenCardLine(const SampleFormat& format);
// Even a silent card keeps its thread at work. Closing it takes a moment, so this is for whoever has nothing to do.
void CloseUnusedCard(std::chrono::milliseconds unusedFor);
bool HasSoundCard();

}  // namespace platform

// Sound output: a queue of buffers that the device plays in order and that the caller polls. Any sample rate
// opens. Without a device, and in a rehearsal, a sink consumes the buffers at real speed by the clock, so
// that waiting for a sound takes as long as the sound.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace platform {

struct WaveFormat {
    int tag = 1;  // 1 plain samples, 2 the four-bit differential packing
    int channels = 1;
    int samplesPerSecond = 11025;
    int bitsPerSample = 8;  // 8 unsigned, 16 signed
    int blockAlign = 1;
    std::vector<uint8_t> extra;  // of tag 2: samples per block and coefficients
};

struct WaveBuffer {
    std::vector<uint8_t> data;
    bool done = false;  // set when played or reset
};

class WaveOut {
 public:
    static std::unique_ptr<WaveOut> Open(const WaveFormat& format);  // null when it cannot be played
    virtual ~WaveOut() = default;
    virtual void Write(std::shared_ptr<WaveBuffer> buffer) = 0;
    virtual void Poll() = 0;  // brings the `done` marks up to date
    virtual void Pause() = 0;
    virtual void Restart() = 0;
    virtual void Reset() = 0;                // stops and marks all buffers done
    virtual uint32_t PositionInBytes() = 0;  // of the data written, since opening or Reset
};

int WaveOutDeviceCount();  // 1 with a device or a rehearsal, else 0

}  // namespace platform

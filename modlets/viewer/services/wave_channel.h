// One sound on its way from a stream to the device. Nothing moves by itself: each Service takes back the buffers
// that have been played and reads more. Positions count bytes of sound from the start of the data.
#pragma once

#include <deque>
#include <memory>

#include "platform/sound/sound.h"
#include "zel/sound.h"

class WaveOutChannel {
 public:
    // Ready to play; null when the stream fails or the device cannot play such a sound. `control` may be null.
    // A rate of 65536 is the sound's own speed; 0 loops go on for ever.
    static std::unique_ptr<WaveOutChannel> Cue(const ZelSoundFormat& format, IZelStream& stream,
                                               IZelStreamControl* control, int32_t rate, int32_t loops);

    bool Play();     // at once, or as soon as the control's data has arrived; also after Pause and Seek
    bool Service();  // whether a start that waited has begun
    bool StillPlaying();
    bool Pause();
    bool GetPosition(int32_t& position);  // goes on counting when the sound repeats
    bool Seek(int32_t position);          // leaves it paused
    bool ChangeRate(int32_t rate);

 private:
    // A pass through the data.
    struct Pass {
        int32_t loopsLeft = 0;  // behind this one
        int64_t start = 0;      // the position at which it begins
    };
    struct Queued {
        std::shared_ptr<platform::WaveBuffer> buffer;
        Pass pass;
    };

    WaveOutChannel(const ZelSoundFormat& format, IZelStream& stream, IZelStreamControl* control);

    bool Open();
    bool Reopen(int64_t position);
    void Start();
    void Reclaim();
    void TopUp();
    bool FillBuffer();
    int64_t SoundToStreamRatio() const;
    const Pass& HeardPass() const { return queue_.empty() ? pass_ : queue_.front().pass; }

    const ZelSoundFormat format_;
    const ZelRef<IZelStream> stream_;
    const ZelRef<IZelStreamControl> control_;
    platform::WaveFormat wave_;  // at the sound's own speed
    int64_t bytesPerSecond_ = 0;
    int32_t rate_ = 0;
    int32_t streamEnd_ = 0;
    int64_t consumed_ = 0;  // bytes of the stream, and those of sound that they gave
    int64_t produced_ = 0;

    std::unique_ptr<platform::WaveOut> device_;  // null when it refused a new rate
    std::deque<Queued> queue_;
    size_t bufferCount_ = 0;  // to be kept queued; 0 before the start
    int64_t base_ = 0;        // the position at which the device was opened
    int64_t written_ = 0;     // since then
    Pass pass_;               // that is being read
    bool loopsForEver_ = false;
    bool hasEnded_ = true;  // nothing more is to be read
    bool isPending_ = false;
};

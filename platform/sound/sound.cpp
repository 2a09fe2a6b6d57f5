#include "platform/sound/sound.h"

#include <algorithm>
#include <deque>

#include "platform/sound/heard_sound.h"
#include "platform/sound/sound_line.h"
#include "platform/sound/sound_packing.h"
#include "platform/system/clock.h"

namespace platform {
namespace {

constexpr int kLowestRate = 100;
constexpr int kHighestRate = 384'000;

// A line that plays nothing, but takes as long as the sound would.
class SilentLine final : public SoundLine {
 public:
    explicit SilentLine(const SampleFormat& format) : format_(format), last_(ClockMs()) {}
    ~SilentLine() override { Clear(); }

    void Add(std::vector<uint8_t> samples) override {
        // Settles the time gone by against the old queue first. Otherwise a line that had been
        // idle for a second would count a second of the new samples as played at once.
        Advance();
        if (!heard_) heard_ = std::make_unique<HeardSound>(format_);
        heard_->Add(samples);
        queued_ += samples.size() / format_.frameSize() * 1000;
    }
    uint64_t FramesPlayed() override {
        Advance();
        return played_ / 1000;
    }
    void SetPaused(bool paused) override {
        Advance();
        paused_ = paused;
    }
    void Clear() override {
        Advance();
        // Must come before the counters are reset, as it cuts the recording to what was played.
        // The next Add begins a new recording.
        if (heard_) heard_->End(played_ / 1000);
        heard_.reset();
        queued_ = played_ = 0;
    }

 private:
    void Advance() {
        uint32_t now = ClockMs();
        // The 32-bit subtraction stays right when the clock wraps: from 4294967290 to 4 is 10 ms.
        uint64_t elapsed = now - last_;
        last_ = now;
        // Milliseconds times frames a second are thousandths of a frame: 10 ms at 11025 Hz add
        // 110250, or 110.25 frames. A pause discards its time, since last_ has moved on already.
        if (!paused_) played_ = std::min(queued_, played_ + elapsed * static_cast<uint64_t>(format_.rate));
    }

    SampleFormat format_;
    uint32_t last_;
    bool paused_ = false;
    uint64_t queued_ = 0;  // in thousandths of a frame, so that no reading loses a part
    uint64_t played_ = 0;
    std::unique_ptr<HeardSound> heard_;
};

class QueuedWaveOut final : public WaveOut {
 public:
    QueuedWaveOut(const WaveFormat& format, std::unique_ptr<PackedSound> packing)
        : packing_(std::move(packing)),
          samples_{format.channels, format.bitsPerSample, format.samplesPerSecond} {
        if (packing_) {
            samples_.bits = 16;
            blockSize_ = static_cast<size_t>(format.blockAlign);
            framesPerBlock_ = static_cast<size_t>(packing_->framesPerBlock());
        } else {
            blockSize_ = samples_.frameSize();
        }
    }
    // No buffer is left waiting: the highest number lies behind every end.
    ~QueuedWaveOut() override { MarkDone(UINT64_MAX); }

    void Write(std::shared_ptr<WaveBuffer> buffer) override {
        if (buffer == nullptr) return;
        // Buffers may end inside a block; the rest of it comes with the next one.
        rest_.insert(rest_.end(), buffer->data.begin(), buffer->data.end());
        // With blocks of 256 bytes, 100 left over and 500 new ones make 512 to play and 88 to
        // keep.
        size_t whole = rest_.size() / blockSize_ * blockSize_;
        std::vector<uint8_t> blocks(rest_.begin(), rest_.begin() + static_cast<ptrdiff_t>(whole));
        rest_.erase(rest_.begin(), rest_.begin() + static_cast<ptrdiff_t>(whole));
        written_ += buffer->data.size();
        framesWritten_ += whole / blockSize_ * framesPerBlock_;
        buffer->done = false;
        // The end counts whole blocks only. A buffer that completes none shares the end of the one
        // before it and is done together with it.
        buffers_.push_back({std::move(buffer), framesWritten_});
        if (!blocks.empty()) Line().Add(packing_ ? packing_->Decode(blocks) : std::move(blocks));
    }

    void Poll() override { MarkDone(line_ == nullptr ? 0 : line_->FramesPlayed()); }

    void Pause() override { SetPaused(true); }
    void Restart() override { SetPaused(false); }

    void Reset() override {
        // The line's count and framesWritten_ must return to 0 together, or later ends would not
        // match what the line reports.
        if (line_ != nullptr) line_->Clear();
        MarkDone(UINT64_MAX);
        rest_.clear();
        written_ = framesWritten_ = 0;
    }

    uint32_t PositionInBytes() override {
        if (line_ == nullptr) return 0;
        uint64_t played = line_->FramesPlayed();
        // Once all frames are played, the bytes of an unfinished block count too, which the
        // proportion would leave out. Before that, 250 frames of a 256-byte block of 500 give 128.
        uint64_t bytes = played == framesWritten_ ? written_ : played * blockSize_ / framesPerBlock_;
        return static_cast<uint32_t>(bytes);
    }

 private:
    struct Waiting {
        std::shared_ptr<WaveBuffer> buffer;
        uint64_t end;  // the frame behind its last one
    };

    // Made for the first samples: before them, nothing needs the sound card.
    SoundLine& Line() {
        if (line_ == nullptr) {
            if (!IsRehearsalClock()) line_ = OpenCardLine(samples_);
            if (line_ == nullptr) line_ = std::make_unique<SilentLine>(samples_);
            // Hands on a pause that was requested before there was a line.
            line_->SetPaused(paused_);
        }
        return *line_;
    }

    void SetPaused(bool paused) {
        paused_ = paused;
        if (line_ != nullptr) line_->SetPaused(paused);
    }

    void MarkDone(uint64_t framesPlayed) {
        // Ends never decrease along the queue, so the first unfinished buffer stops the search.
        while (!buffers_.empty() && buffers_.front().end <= framesPlayed) {
            buffers_.front().buffer->done = true;
            buffers_.pop_front();
        }
    }

    std::unique_ptr<PackedSound> packing_;
    SampleFormat samples_;
    size_t blockSize_ = 1;  // bytes as written that make framesPerBlock_ frames
    size_t framesPerBlock_ = 1;
    std::unique_ptr<SoundLine> line_;
    std::deque<Waiting> buffers_;
    std::vector<uint8_t> rest_;
    uint64_t written_ = 0;
    uint64_t framesWritten_ = 0;
    bool paused_ = false;
};

}  // namespace

std::unique_ptr<WaveOut> WaveOut::Open(const WaveFormat& format) {
    constexpr int kPlain = 1, kPacked = 2;
    if (format.samplesPerSecond < kLowestRate || format.samplesPerSecond > kHighestRate) return nullptr;
    if (format.tag == kPacked) {
        std::unique_ptr<PackedSound> packing = PackedSound::FromFormat(format);
        if (!packing) return nullptr;
        return std::make_unique<QueuedWaveOut>(format, std::move(packing));
    }
    bool plain = format.tag == kPlain && (format.channels == 1 || format.channels == 2) &&
                 (format.bitsPerSample == 8 || format.bitsPerSample == 16);
    if (!plain) return nullptr;
    return std::make_unique<QueuedWaveOut>(format, nullptr);
}

int WaveOutDeviceCount() { return IsRehearsalClock() || HasSoundCard() ? 1 : 0; }

}  // namespace platform

/*
 * Plays a sound by reading a stream piece by piece into buffers queued on a wave-out device. Cue
 * prepares the stream and opens the device but reads no sound yet; Play leads to Start, at once or
 * later through Service, and Start fills a first stock while the device is paused. After that
 * Reclaim and TopUp keep the queue going, so Service or StillPlaying must be called again and
 * again. Each queued buffer carries the pass it was read in, which lets a position be told within
 * the pass being heard. Seek and ChangeRate go through Reopen, which empties the queue and sets
 * the counting anew.
 */
#include "modlets/viewer/services/wave_channel.h"

#include <algorithm>
#include <array>

#include "modlets/framework/little_endian.h"

namespace {

constexpr int32_t kBufferSize = 20480;
constexpr int64_t kFewestBuffers = 2, kMostBuffers = 130;
constexpr int64_t kSecondsAtStart = 15, kSecondsInHand = 2;
constexpr int32_t kLeastCodedBytes = 8192;
constexpr int64_t kOwnSpeed = 0x10000;

// Readers give this coding's name to everything that is not plain. Behind the frames of a block and the number of
// pairs, its format lists these coefficients.
constexpr int kPackedTag = 2;
constexpr size_t kPackedTailSize = 32, kFirstCoefficient = 4;
constexpr std::array<int16_t, 14> kCoefficients = {256, 0,   512, -256, 0,    0,   192,
                                                   64,  240, 0,   460,  -208, 392, -232};

// Fourteen values of two bytes from byte 4 on end at byte 32, the size of the tail that the
// constructor hands to the device. The cast brings back the sign: a stored FF00 is -256.
bool HasCoefficients(const ZelSoundFormat& format) {
    const uint8_t* stored = format.formatTailBytes.data() + kFirstCoefficient;
    for (const int16_t coefficient : kCoefficients) {
        if (static_cast<int16_t>(Little16(stored)) != coefficient) return false;
        stored += 2;
    }
    return true;
}

}  // namespace

WaveOutChannel::WaveOutChannel(const ZelSoundFormat& format, IZelStream& stream, IZelStreamControl* control)
    : format_(format),
      stream_(ZelRef<IZelStream>::Share(&stream)),
      control_(ZelRef<IZelStreamControl>::Share(control)),
      bytesPerSecond_(format.bytesPerSecond) {
    wave_.channels = format.channels;
    wave_.samplesPerSecond = format.sampleRate;
    wave_.bitsPerSample = format.bitsPerSample;
    wave_.blockAlign = std::max(format.blockAlign, 1);
    if (format.compressionId == kZelCodingMsAdpcm) {
        wave_.tag = kPackedTag;
        wave_.extra.assign(format.formatTailBytes.begin(), format.formatTailBytes.begin() + kPackedTailSize);
    } else if (format.channels == 1 || format.channels == 2) {
        // The device goes by whole frames, whatever the file says.
        wave_.blockAlign = format.channels * (format.bitsPerSample == 16 ? 2 : 1);
        // Stereo at 16 bits has frames of 4 bytes, so 44100 samples a second make 176400 bytes.
        // Start and TopUp reckon their stock from this.
        bytesPerSecond_ = int64_t{format.sampleRate} * wave_.blockAlign;
    }
}

std::unique_ptr<WaveOutChannel> WaveOutChannel::Cue(const ZelSoundFormat& format, IZelStream& stream,
                                                    IZelStreamControl* control, int32_t rate, int32_t loops) {
    if (format.compressionId == kZelCodingMsAdpcm && !HasCoefficients(format)) return nullptr;
    std::unique_ptr<WaveOutChannel> channel(new WaveOutChannel(format, stream, control));
    channel->rate_ = rate;
    channel->loopsForEver_ = loops == 0;
    // Counts the passes that follow the first: 3 loops leave 2. With 0 loops this is 0 as well,
    // and `loopsForEver_` alone keeps the sound going.
    channel->pass_.loopsLeft = std::max(loops, 1) - 1;
    const bool isReady = stream.SetPosition(format.dataOffset) == ZelError::kOk &&
                         stream.GetEnd(&channel->streamEnd_) == ZelError::kOk && channel->Open();
    return isReady ? std::move(channel) : nullptr;
}

// The device has no speeds: it is told another sample rate.
bool WaveOutChannel::Open() {
    platform::WaveFormat wave = wave_;
    wave.samplesPerSecond = static_cast<int>(
        std::clamp<int64_t>(int64_t{wave_.samplesPerSecond} * rate_ / kOwnSpeed, 0, INT32_MAX));
    device_ = platform::WaveOut::Open(wave);
    return device_ != nullptr;
}

// Drops what is queued and goes on, paused, from a position within the pass that is being heard.
bool WaveOutChannel::Reopen(int64_t position) {
    // Has to come before the queue is cleared, since HeardPass looks at its front buffer. The
    // start is 0 because `base_` will count from the start of the data again.
    pass_ = {HeardPass().loopsLeft, 0};
    queue_.clear();
    device_.reset();
    if (!Open()) return false;
    device_->Pause();
    position = std::max<int64_t>(position - position % wave_.blockAlign, 0);
    const int64_t ratio = format_.compressionId == kZelNullID ? 1 : SoundToStreamRatio();
    const int64_t place = std::min<int64_t>(format_.dataOffset + position / ratio, streamEnd_);
    // Worked out back from `place`, so that it names the spot where reading goes on. With blocks
    // of 4, position 10006 becomes 10004; at a ratio of 4 and a data offset of 44 the stream goes
    // to 2545 and `base_` is 10004.
    base_ = (place - format_.dataOffset) * ratio;
    written_ = 0;
    // Before the first Start the channel stays closed to reading; after it, reading opens again
    // even if the data had run out.
    hasEnded_ = bufferCount_ == 0;
    return stream_->SetPosition(static_cast<int32_t>(place)) == ZelError::kOk;
}

// Bytes of sound for one of a stream that expands its data.
int64_t WaveOutChannel::SoundToStreamRatio() const {
    const int64_t told =
        streamEnd_ > 0 ? (int64_t{format_.endPosition} - format_.startPosition) / streamEnd_ : 1;
    const int64_t seen = consumed_ > 0 ? produced_ / consumed_ : 1;
    // Both quotients are cut to whole numbers and may be 0; the 1 keeps Reopen and TopUp from
    // dividing by zero.
    return std::max<int64_t>({told, seen, 1});
}

// Whether there was anything to read.
bool WaveOutChannel::FillBuffer() {
    const auto buffer = std::make_shared<platform::WaveBuffer>();
    buffer->data.resize(kBufferSize);
    int32_t before = 0, after = 0, count = 0;
    (void)stream_->GetPosition(&before);
    const ZelError error = stream_->Read(buffer->data.data(), kBufferSize, &count);
    if (error != ZelError::kOk && error != ZelError::kEndOfData) count = 0;
    (void)stream_->GetPosition(&after);
    consumed_ += after - before;
    produced_ += count;

    const bool isLast = error != ZelError::kOk || count == 0 || after >= streamEnd_;
    const bool repeats = isLast && (loopsForEver_ || pass_.loopsLeft > 0);
    // A broken block at the end would shift all blocks of the next pass.
    if (repeats)
        count -= static_cast<int32_t>(std::min<int64_t>((written_ + count) % wave_.blockAlign, count));
    if (count > 0) {
        buffer->data.resize(static_cast<size_t>(count));
        written_ += count;
        queue_.push_back({buffer, pass_});
        device_->Write(buffer);
    }
    // Comes after the buffer is queued, which still belongs to the old pass. The new one starts
    // where the written sound ends: with `base_` 0 and 100000 bytes written, at 100000.
    if (repeats) pass_ = {std::max(pass_.loopsLeft - 1, 0), base_ + written_};
    if (isLast) hasEnded_ = !repeats || stream_->SetPosition(format_.dataOffset) != ZelError::kOk;
    // TopUp stops on false. Without that, a sound that repeats for ever but gives no data would
    // keep its loop running, as `hasEnded_` stays false.
    return count > 0;
}

void WaveOutChannel::Reclaim() {
    device_->Poll();
    while (!queue_.empty() && queue_.front().buffer->done) queue_.pop_front();
}

// Adds one buffer when there is room, and more while the device might run dry before the next service.
void WaveOutChannel::TopUp() {
    // Two seconds at the present rate: 176400 bytes a second at 65536 give 352800, or 18 full
    // buffers; at twice the rate it is twice as much.
    const int64_t inHand = kSecondsInHand * (bytesPerSecond_ * (rate_ >> 8) >> 8);
    const auto bytesQueued = [this] {
        int64_t bytes = 0;
        for (const Queued& each : queue_) bytes += std::ssize(each.buffer->data);
        return bytes;
    };
    const auto addBuffer = [this] {  // false when there is nothing to read now
        if (hasEnded_) return false;
        // The control is asked for bytes of the stream, not of sound: a ratio of 1 asks for 20480,
        // a ratio of 4 would ask for 5120 and is raised to 8192.
        const auto needed =
            std::max(static_cast<int32_t>(kBufferSize / SoundToStreamRatio()), kLeastCodedBytes);
        if (control_ && control_->IsDataReady(needed) == 0) return false;
        return FillBuffer();
    };
    if (queue_.size() < bufferCount_ && !addBuffer()) return;
    while (bytesQueued() < inHand && std::ssize(queue_) < kMostBuffers) {
        if (!addBuffer()) return;
    }
}

void WaveOutChannel::Start() {
    if (bufferCount_ == 0) hasEnded_ = false;
    isPending_ = false;
    const int64_t ahead =
        std::min(kSecondsAtStart * bytesPerSecond_, int64_t{format_.endPosition} - format_.startPosition);
    // At 176400 bytes a second, 15 seconds are 2646000 bytes, which makes 129 + 1 buffers. A sound
    // of 30000 bytes gets 2.
    bufferCount_ = static_cast<size_t>(std::clamp(ahead / kBufferSize + 1, kFewestBuffers, kMostBuffers));
    device_->Pause();
    Reclaim();
    // Reads without asking the control. `i` counts attempts, so the loop ends even when reads
    // bring nothing.
    for (size_t i = queue_.size(); i < bufferCount_ && !hasEnded_; ++i) FillBuffer();
    TopUp();
    device_->Restart();
}

bool WaveOutChannel::Play() {
    if (!device_) return false;
    isPending_ = control_ && control_->GetReadAhead() != 0;
    if (!isPending_) Start();
    return true;
}

bool WaveOutChannel::Service() {
    if (!device_) return false;
    if (control_) (void)control_->ServiceReadAhead();
    if (isPending_) {
        if (control_->IsDataReady(control_->GetReadAhead()) == 0) return false;
        Start();
        return true;
    }
    Reclaim();
    TopUp();
    return false;
}

bool WaveOutChannel::StillPlaying() {
    Service();
    // While a start is waiting, `hasEnded_` may still be true and the queue empty, so `isPending_`
    // has to count as playing.
    return device_ && (isPending_ || !hasEnded_ || !queue_.empty());
}

bool WaveOutChannel::Pause() {
    if (device_) device_->Pause();
    return device_ != nullptr;
}

bool WaveOutChannel::GetPosition(int32_t& position) {
    if (device_) position = static_cast<int32_t>(base_ + device_->PositionInBytes());
    return device_ != nullptr;
}

bool WaveOutChannel::Seek(int32_t position) {
    // Reclaim needs a device, but Reopen is tried without one too, so a seek can bring back a
    // channel whose device was refused.
    if (Pause()) Reclaim();
    return Reopen(position);
}

bool WaveOutChannel::ChangeRate(int32_t rate) {
    // Kept even when there is no device, so that a later Seek opens with this rate.
    rate_ = rate;
    if (!Pause()) return false;
    Reclaim();
    // Reopen wants a position within the pass. If the heard pass began at 100000 and the device
    // has come to 130000, it gets 30000. Reclaim has to run first, or HeardPass could still name a
    // pass that is over.
    return Reopen(base_ + device_->PositionInBytes() - HeardPass().start) && Play();
}

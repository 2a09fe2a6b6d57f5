// Sound lines on the sound card. One card serves all lines, opened by the first of them and kept as long as sounds
// follow each other; its thread mixes them under the card's lock, which is also held for every change of a line.
#include <SDL.h>
#include <dlfcn.h>
#include <samplerate.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <deque>
#include <memory>
#include <new>

#include "platform/sound/sound_line.h"

namespace platform {
namespace {

constexpr int kCardRate = 44100;
constexpr int kFramesPerCall = 2048;  // 46 ms
constexpr size_t kCardFrameSize = 4;  // 16 bits, left and right
// What the card has in hand after a call: so long may a busy machine keep the card's thread waiting. A sound server
// must be asked for as much, in milliseconds.
constexpr int64_t kFramesInHand = 2 * kFramesPerCall;
constexpr char kServerLatency[] = "80";

class CardLine;

class Card {
 public:
    // Null without a sound card; then every later call tries again, since one may be plugged in.
    static std::shared_ptr<Card> Open();
    static void CloseUnused(std::chrono::milliseconds unusedFor);

    explicit Card(SDL_AudioDeviceID device) : device_(device) {}
    ~Card() { SDL_CloseAudioDevice(device_); }
    Card(const Card&) = delete;
    Card& operator=(const Card&) = delete;

    void Attach(CardLine* line);
    void Detach(CardLine* line);

    class Lock {
     public:
        explicit Lock(const Card& card) : device_(card.device_) { SDL_LockAudioDevice(device_); }
        ~Lock() { SDL_UnlockAudioDevice(device_); }
        Lock(const Lock&) = delete;
        Lock& operator=(const Lock&) = delete;

     private:
        SDL_AudioDeviceID device_;
    };

 private:
    using Clock = std::chrono::steady_clock;

    static void Play(void* lines, Uint8* output, int size);

    static std::shared_ptr<Card> card_;

    SDL_AudioDeviceID device_;
    std::vector<CardLine*> lines_;
    Clock::time_point unusedSince_;  // when the last line left
};
std::shared_ptr<Card> Card::card_;

class CardLine final : public SoundLine {
 public:
    CardLine(std::shared_ptr<Card> card, const SampleFormat& format)
        : card_(std::move(card)),
          format_(format),
          converter_(src_callback_new(TakeNext, ConverterFor(format.rate), 2, &error_, this), src_delete) {
        if (converter_ == nullptr) throw std::bad_alloc();
        card_->Attach(this);
    }
    ~CardLine() override { card_->Detach(this); }

    void Add(std::vector<uint8_t> samples) override {
        Card::Lock lock(*card_);
        queue_.push_back(std::move(samples));
    }
    uint64_t FramesPlayed() override {
        Card::Lock lock(*card_);
        const uint64_t mixed = std::min(taken_, restartedAt_ + OwnFrames(mixed_));
        played_ = std::max(played_, mixed - std::min(mixed, OwnFrames(HeldByCard())));
        return played_;
    }
    void SetPaused(bool paused) override {
        Card::Lock lock(*card_);
        paused_ = paused;
    }
    void Clear() override {
        Card::Lock lock(*card_);
        queue_.clear();
        src_reset(converter_.get());
        taken_ = restartedAt_ = mixed_ = played_ = 0;
    }

    // The card's thread: adds the next samples to what other lines have put there.
    void Mix(Sint16* output, int frames) {
        if (paused_) return;
        converted_.resize(static_cast<size_t>(frames) * 2);
        const double ratio = static_cast<double>(kCardRate) / format_.rate;
        const long got = src_callback_read(converter_.get(), ratio, frames, converted_.data());
        for (size_t i = 0; i < 2 * static_cast<size_t>(std::max(got, 0L)); ++i) {
            const long louder = output[i] + std::lround(converted_[i] * 32768);
            output[i] = static_cast<Sint16>(std::clamp<long>(louder, -32768, 32767));
        }
        if (got > 0) {
            mixed_ += static_cast<uint64_t>(got);
            mixedAt_ = Clock::now();
        }
        if (got < frames) {  // all that has come is converted to its end; what comes later begins anew
            src_reset(converter_.get());
            restartedAt_ = taken_;
            mixed_ = 0;
        }
    }

 private:
    using Clock = std::chrono::steady_clock;

    // At the card's own rate there is nothing to work out: each sample is held for one frame.
    static int ConverterFor(int rate) { return rate == kCardRate ? SRC_ZERO_ORDER_HOLD : SRC_SINC_FASTEST; }

    // The converter asks for the next samples, as left and right from -1 to 1.
    static long TakeNext(void* self, float** samples) {
        CardLine& line = *static_cast<CardLine*>(self);
        if (line.queue_.empty()) return 0;
        const std::vector<uint8_t> next = std::move(line.queue_.front());
        line.queue_.pop_front();
        const size_t frames = next.size() / line.format_.frameSize();
        const auto sampleAt = [&](size_t i) {
            if (line.format_.bits == 8) return static_cast<float>(next[i] - 128) / 128;
            return static_cast<float>(static_cast<int16_t>(next[2 * i] | next[2 * i + 1] << 8)) / 32768;
        };
        const size_t channels = static_cast<size_t>(line.format_.channels);
        line.next_.resize(frames * 2);
        for (size_t i = 0; i < frames; ++i) {
            line.next_[2 * i] = sampleAt(i * channels);
            line.next_[2 * i + 1] = sampleAt(i * channels + channels - 1);
        }
        line.taken_ += frames;
        *samples = line.next_.data();
        return static_cast<long>(frames);
    }

    uint64_t OwnFrames(uint64_t cardFrames) const {
        return cardFrames * static_cast<uint64_t>(format_.rate) / kCardRate;
    }
    // Told by the clock, so that positions do not go in steps. What a line has there when it is paused or runs dry is
    // still heard, so it counts as played: whoever goes on from the position must not repeat it, and the next sound
    // should follow at once.
    uint64_t HeldByCard() const {
        if (paused_ || mixed_ == 0) return 0;
        const std::chrono::duration<double> since = Clock::now() - mixedAt_;
        const auto heard = static_cast<int64_t>(std::min(since.count(), 1.0) * kCardRate);
        return static_cast<uint64_t>(std::max<int64_t>(kFramesInHand - heard, 0));
    }

    std::shared_ptr<Card> card_;
    SampleFormat format_;
    int error_ = 0;
    std::unique_ptr<SRC_STATE, decltype(&src_delete)> converter_;
    std::deque<std::vector<uint8_t>> queue_;
    std::vector<float> next_;       // what the converter has taken last
    std::vector<float> converted_;  // what it has made of it
    uint64_t taken_ = 0;
    uint64_t restartedAt_ = 0;  // so many were taken when the converter began anew
    uint64_t mixed_ = 0;        // since then, in frames of the card
    Clock::time_point mixedAt_;
    uint64_t played_ = 0;  // as told last: it never goes back
    bool paused_ = false;
};

void IgnoreComplaint(const char*, int, const char*, int, const char*, ...) {}

// The system's sound library tells the terminal at length that it has found no card. To us that is no error.
void SilenceSoundLibrary() {
    using Handler = void (*)(const char*, int, const char*, int, const char*, ...);
    static void* library = dlopen("libasound.so.2", RTLD_LAZY);
    if (library == nullptr) return;
    auto setHandler = reinterpret_cast<int (*)(Handler)>(dlsym(library, "snd_lib_error_set_handler"));
    if (setHandler != nullptr) setHandler(IgnoreComplaint);
}

bool StartSound() {
    if (SDL_WasInit(SDL_INIT_AUDIO) != 0) return true;
    SilenceSoundLibrary();
    setenv("PULSE_LATENCY_MSEC", kServerLatency, 0);
    return SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
}

std::shared_ptr<Card> Card::Open() {
    if (card_ != nullptr || !StartSound()) return card_;
    auto opened = std::make_shared<Card>(0);
    SDL_AudioSpec wanted{};
    wanted.freq = kCardRate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 2;
    wanted.samples = kFramesPerCall;
    wanted.callback = Play;
    wanted.userdata = &opened->lines_;
    opened->device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (opened->device_ != 0) card_ = std::move(opened);
    return card_;
}

void Card::CloseUnused(std::chrono::milliseconds unusedFor) {
    if (card_ != nullptr && card_->lines_.empty() && Clock::now() - card_->unusedSince_ >= unusedFor)
        card_.reset();
}

void Card::Attach(CardLine* line) {
    {
        Lock lock(*this);
        lines_.push_back(line);
    }
    SDL_PauseAudioDevice(device_, 0);
}

void Card::Detach(CardLine* line) {
    Lock lock(*this);
    std::erase(lines_, line);
    if (!lines_.empty()) return;
    SDL_PauseAudioDevice(device_, 1);
    unusedSince_ = Clock::now();
}

void Card::Play(void* lines, Uint8* output, int size) {
    std::fill(output, output + size, Uint8{0});
    for (CardLine* line : *static_cast<std::vector<CardLine*>*>(lines)) {
        line->Mix(reinterpret_cast<Sint16*>(output), size / static_cast<int>(kCardFrameSize));
    }
}

}  // namespace

std::unique_ptr<SoundLine> OpenCardLine(const SampleFormat& format) {
    // Only rates at which nothing could be heard have no valid ratio.
    if (src_is_valid_ratio(static_cast<double>(kCardRate) / format.rate) == 0) return nullptr;
    std::shared_ptr<Card> card = Card::Open();
    if (card == nullptr) return nullptr;
    return std::make_unique<CardLine>(std::move(card), format);
}

void CloseUnusedCard(std::chrono::milliseconds unusedFor) { Card::CloseUnused(unusedFor); }

bool HasSoundCard() { return StartSound() && SDL_GetNumAudioDevices(0) != 0; }

}  // namespace platform
